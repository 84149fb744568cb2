/** The template's sentences that contradict the doctor, as the panel shows them: struck out or marked, each with its way back. */
import { escapePattern } from '../../base/wordEdges.ts';
import { T } from '../../i18n/language.ts';
import { el } from '../../kit/dom.ts';
import { panelDocument, panelWindow, ui } from '../elements/elements.ts';
import { saysNormal } from '../language/denials/ordinary.ts';
import { laterDenied, type TemplateSentence } from './denials.ts';
import { reportEvents } from './extensions.ts';
import { judgedTemplate } from './leaving.ts';
import { cleanMarkup, htmlOf } from './markup.ts';
import { changed } from './saving.ts';
import { sectionAt, sectionView } from './sections.ts';
import { activeSection, shownReport } from './state.ts';
import { snapshot } from './undo.ts';

const MARKS = {
  struck: {
    className: 'rep-struck',
    why: 'Не войдёт в описание, потому что противоречит вашим словам',
    undo: 'вернуть',
  },
  doubtful: { className: 'rep-doubtful', why: 'Возможно, противоречит вашим словам', undo: 'убрать' },
};
const REPEATS = 'Не войдёт в описание, потому что повторяет ваши слова';
const MARKED = '.rep-struck, .rep-doubtful';

const UNSAID = 'Не измерено или не выбрано, поэтому не войдёт в описание';

function shownParts({ shown }: TemplateSentence): string {
  const quiet = (html: string) => el('span', { className: 'rep-unsaid', title: T(UNSAID), innerHTML: html }).outerHTML;
  return shown.map(({ pieces, leaves }) => (leaves ? htmlOf(pieces) : quiet(htmlOf(pieces)))).join('');
}

function markedSentence(sentence: TemplateSentence): string {
  const { notation, state, because, repeats, shown } = sentence;
  const html = state === 'struck' ? htmlOf(sentence.pieces) : shownParts(sentence);
  if (!state) return html;
  const look = state === 'doubtful' ? MARKS.doubtful : MARKS.struck;
  const why = repeats ? REPEATS : look.why;
  const marked = (part: string) => {
    const [, text = '', gap = ''] = /^(.*?)((?:\s|<br>)*)$/s.exec(part) ?? [];
    const title = because ? `${T(why)}: «${because}»` : T(why);
    const mark = el('span', { className: look.className, title, innerHTML: text });
    Object.assign(mark.dataset, { undo: T(look.undo), sentence: notation });
    return mark.outerHTML + gap;
  };
  if (state !== 'cut') return marked(html);
  return shown.map(({ pieces, leaves }) => (leaves ? htmlOf(pieces) : marked(htmlOf(pieces)))).join('');
}

/** The place of a text inside an element, also where it runs through several nodes. */
export function rangeOf(part: HTMLElement, text: string, start = part.textContent!.indexOf(text)): Range | undefined {
  if (start < 0) return undefined;
  const range = panelDocument().createRange();
  const walker = panelDocument().createTreeWalker(part, NodeFilter.SHOW_TEXT);
  let at = 0;
  while (walker.nextNode()) {
    const { data } = walker.currentNode as Text;
    const [from, to] = [start - at, start + text.length - at];
    if (from >= 0 && from < data.length) range.setStart(walker.currentNode, from);
    if (to > 0 && to <= data.length) range.setEnd(walker.currentNode, to);
    at += data.length;
  }
  return range;
}

/** The doctor's own words are only painted over: the caret may stand in them, and the history looks for them. */
function markOwnWords(): void {
  const { CSS, Highlight } = panelWindow();
  const ranges = (shownReport()?.sections ?? []).flatMap((section, i) => {
    const part = sectionView(i)?.said;
    return part ? laterDenied(section).flatMap((text) => rangeOf(part, text) ?? []) : [];
  });
  CSS.highlights.set('rep-doubtful', new Highlight(...ranges));
}

/** The text that the doctor is typing in stays as it is until the caret leaves it. */
function draw(): void {
  markOwnWords();
  judgedTemplate().forEach((sentences, i) => {
    const part = sectionView(i)?.tpl;
    if (!part || !sentences.length || part === panelDocument().activeElement) return;
    const isPlain = sentences.every(({ state, shown }) => !state && shown.every(({ leaves }) => leaves));
    if (isPlain && !part.querySelector(`${MARKED}, .rep-unsaid`)) return;
    const marked = part.cloneNode() as HTMLElement;
    marked.innerHTML = sentences.map(markedSentence).join('');
    if (marked.innerHTML !== part.innerHTML) part.replaceChildren(...marked.childNodes);
  });
}

/**
 * After a phrase was added to the active section: takes out the norm that it contradicts, and gives what was taken out.
 * An earlier finding is only marked, since the phrase may speak of another one.
 */
export function replaceDeniedNorm(): string[] {
  const [part, section] = [sectionView()?.said, activeSection()];
  if (!part || !section) return [];
  const denied = laterDenied({ ...section, said: cleanMarkup(part) }).filter(saysNormal);
  for (const text of denied) {
    const [whole] = new RegExp(`${escapePattern(text)}\\s*`).exec(part.textContent!) ?? [];
    if (whole) rangeOf(part, whole)?.deleteContents();
  }
  return denied;
}

const markOf = ({ target }: Event) => (target as Element).closest<HTMLElement>(MARKED);

/** One click brings a struck sentence back, or strikes a doubtful one. */
function decide(click: MouseEvent): void {
  const mark = markOf(click);
  const section = mark && shownReport()?.sections[sectionAt(mark)];
  if (!section) return;
  click.preventDefault();
  snapshot();
  section.stays = { ...section.stays, [mark.dataset.sentence!]: mark.matches('.rep-struck') };
  changed();
}

export function startDenialMarks(): void {
  for (const event of ['sectionsDrawn', 'changed', 'refresh'] as const) reportEvents.on(event, draw);
  reportEvents.on('sectionClick', decide);
  ui.sections.addEventListener('focusout', () => queueMicrotask(draw));
  // A press on a mark is no place for the caret.
  ui.sections.addEventListener('mousedown', (event) => markOf(event) && event.preventDefault());
}
