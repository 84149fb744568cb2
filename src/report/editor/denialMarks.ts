/** The template's sentences that contradict the doctor, as the panel shows them: struck out or marked, each with its way back. */
import { T } from '../../i18n/language.ts';
import { el } from '../../kit/dom.ts';
import { panelDocument, ui } from '../elements/elements.ts';
import type { TemplateSentence } from './denials.ts';
import { reportEvents } from './extensions.ts';
import { judgedTemplate } from './leaving.ts';
import { htmlOf } from './markup.ts';
import { changed } from './saving.ts';
import { sectionAt, sectionView } from './sections.ts';
import { shownReport } from './state.ts';
import { snapshot } from './undo.ts';

const MARKS = {
  struck: {
    className: 'rep-struck',
    why: 'Не войдёт в описание, потому что противоречит вашим словам',
    undo: 'вернуть',
  },
  doubtful: { className: 'rep-doubtful', why: 'Возможно, противоречит вашим словам', undo: 'убрать' },
};
const MARKED = '.rep-struck, .rep-doubtful';

const UNSAID = 'Не измерено или не выбрано, поэтому не войдёт в описание';

function shownParts({ shown }: TemplateSentence): string {
  const quiet = (html: string) => el('span', { className: 'rep-unsaid', title: T(UNSAID), innerHTML: html }).outerHTML;
  return shown.map(({ pieces, leaves }) => (leaves ? htmlOf(pieces) : quiet(htmlOf(pieces)))).join('');
}

function markedSentence(sentence: TemplateSentence): string {
  const { notation, state, because } = sentence;
  const html = state === 'struck' ? htmlOf(sentence.pieces) : shownParts(sentence);
  if (!state) return html;
  const { className, why, undo } = MARKS[state];
  const [, text = '', gap = ''] = /^(.*?)((?:\s|<br>)*)$/s.exec(html) ?? [];
  const mark = el('span', { className, title: because ? `${T(why)}: «${because}»` : T(why), innerHTML: text });
  Object.assign(mark.dataset, { undo: T(undo), sentence: notation });
  return mark.outerHTML + gap;
}

/** The text that the doctor is typing in stays as it is until the caret leaves it. */
function draw(): void {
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
