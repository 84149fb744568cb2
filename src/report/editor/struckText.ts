/** The template's sentences that stay out of the report, as the panel shows them: struck out, with their way back. */
import { T } from '../../i18n/language.ts';
import { el } from '../../kit/dom.ts';
import { panelDocument, ui } from '../elements/elements.ts';
import { reportEvents } from './extensions.ts';
import { isTemplateOut, judgedTemplate } from './leaving.ts';
import { htmlOf } from './markup.ts';
import type { TemplateSentence } from './readyText.ts';
import { changed } from './saving.ts';
import { nameSwitch, sectionAt, sectionView } from './sections.ts';
import { shownReport } from './state.ts';
import { snapshot } from './undo.ts';

const STRUCK = 'Не войдёт в описание: вместо этого стоят ваши слова';
const UNSAID = 'Не измерено или не выбрано, поэтому не войдёт в описание';

const shownMarkup = new WeakMap<TemplateSentence['shown'], string>();

function shownParts({ shown }: TemplateSentence): string {
  const known = shownMarkup.get(shown);
  if (known !== undefined) return known;
  const quiet = (html: string) => el('span', { className: 'rep-unsaid', title: T(UNSAID), innerHTML: html }).outerHTML;
  const markup = shown.map(({ pieces, leaves }) => (leaves ? htmlOf(pieces) : quiet(htmlOf(pieces)))).join('');
  shownMarkup.set(shown, markup);
  return markup;
}

function markedSentence(sentence: TemplateSentence): string {
  const { notation, struck, pieces } = sentence;
  if (!struck) return shownParts(sentence);
  const [, text = '', gap = ''] = /^(.*?)((?:\s|<br>)*)$/s.exec(htmlOf(pieces)) ?? [];
  const mark = el('span', { className: 'rep-struck', title: T(STRUCK), innerHTML: text });
  Object.assign(mark.dataset, { undo: T('вернуть'), sentence: notation });
  return mark.outerHTML + gap;
}

/** What a template part was last drawn from, and what it then held. */
const drawn = new WeakMap<HTMLElement, { markup: string; html: string }>();

function drawPart(part: HTMLElement, markup: string): void {
  const last = drawn.get(part);
  if (last?.markup === markup && last.html === part.innerHTML) return;
  const marked = part.cloneNode() as HTMLElement;
  marked.innerHTML = markup;
  if (marked.innerHTML !== part.innerHTML) part.replaceChildren(...marked.childNodes);
  drawn.set(part, { markup, html: part.innerHTML });
}

/** The text that the doctor is typing in stays as it is until the caret leaves it. */
function draw(): void {
  judgedTemplate().forEach((sentences, i) => {
    const view = sectionView(i);
    const part = view?.tpl;
    const isOut = isTemplateOut(i, sentences);
    if (view) nameSwitch(view, isOut);
    view?.block.classList.toggle('replaced', isOut);
    if (!part || !sentences.length || part === panelDocument().activeElement) return;
    const isPlain = sentences.every(({ struck, shown }) => !struck && shown.every(({ leaves }) => leaves));
    if (isPlain && !part.querySelector('.rep-struck, .rep-unsaid')) return;
    drawPart(part, sentences.map(markedSentence).join(''));
  });
}

const markOf = ({ target }: Event) => (target as Element).closest<HTMLElement>('.rep-struck');

/** What stands in its place changes with every letter, and is read only under the pointer. */
function tellWhy(event: Event): void {
  const mark = markOf(event);
  const sentences = mark && judgedTemplate()[sectionAt(mark)];
  const because = sentences?.find(({ notation }) => notation === mark!.dataset.sentence)?.because;
  if (because) mark!.title = `${T(STRUCK)}: «${because}»`;
}

/** One click brings a struck sentence back. */
function bringBack(click: MouseEvent): void {
  const mark = markOf(click);
  const section = mark && shownReport()?.sections[sectionAt(mark)];
  if (!section) return;
  click.preventDefault();
  snapshot();
  section.stays = { ...section.stays, [mark.dataset.sentence!]: true };
  changed();
}

export function startStruckText(): void {
  for (const event of ['sectionsDrawn', 'changed', 'refresh'] as const) reportEvents.on(event, draw);
  reportEvents.on('sectionClick', bringBack);
  ui.sections.addEventListener('focusout', () => queueMicrotask(draw));
  ui.sections.addEventListener('pointerover', tellWhy);
  // A press on a mark is no place for the caret.
  ui.sections.addEventListener('mousedown', (event) => markOf(event) && event.preventDefault());
}
