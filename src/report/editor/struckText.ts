/** The template's sentences that stay out of the report, as the panel shows them: struck out, each with its way back. */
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

function shownParts({ shown }: TemplateSentence): string {
  const quiet = (html: string) => el('span', { className: 'rep-unsaid', title: T(UNSAID), innerHTML: html }).outerHTML;
  return shown.map(({ pieces, leaves }) => (leaves ? htmlOf(pieces) : quiet(htmlOf(pieces)))).join('');
}

function markedSentence(sentence: TemplateSentence): string {
  const { notation, struck, because, pieces } = sentence;
  if (!struck) return shownParts(sentence);
  const [, text = '', gap = ''] = /^(.*?)((?:\s|<br>)*)$/s.exec(htmlOf(pieces)) ?? [];
  const title = because ? `${T(STRUCK)}: «${because}»` : T(STRUCK);
  const mark = el('span', { className: 'rep-struck', title, innerHTML: text });
  Object.assign(mark.dataset, { undo: T('вернуть'), sentence: notation });
  return mark.outerHTML + gap;
}

/** The text that the doctor is typing in stays as it is until the caret leaves it. */
function draw(): void {
  judgedTemplate().forEach((sentences, i) => {
    const view = sectionView(i);
    const part = view?.tpl;
    if (view) nameSwitch(view, isTemplateOut(i, sentences));
    if (!part || !sentences.length || part === panelDocument().activeElement) return;
    const isPlain = sentences.every(({ struck, shown }) => !struck && shown.every(({ leaves }) => leaves));
    if (isPlain && !part.querySelector('.rep-struck, .rep-unsaid')) return;
    const marked = part.cloneNode() as HTMLElement;
    marked.innerHTML = sentences.map(markedSentence).join('');
    if (marked.innerHTML !== part.innerHTML) part.replaceChildren(...marked.childNodes);
  });
}

const markOf = ({ target }: Event) => (target as Element).closest<HTMLElement>('.rep-struck');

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
  // A press on a mark is no place for the caret.
  ui.sections.addEventListener('mousedown', (event) => markOf(event) && event.preventDefault());
}
