/** The template's sentences that stay out of the report, as the panel shows them: struck out, with their way back. */
import type { Decoration } from 'prosemirror-view';
import { T } from '../../i18n/language.ts';
import { change } from '../document/changes.ts';
import { drawMarks, mark, placeOf } from '../document/view.ts';
import { ui } from '../elements/elements.ts';
import { judgedTemplate } from './leaving.ts';
import type { TemplateSentence } from './readyText.ts';
import { sectionAt } from './sections.ts';
import { panel } from './state.ts';
import { lettersOf } from './unfilled.ts';

const STRUCK = 'Не войдёт в описание: вместо этого стоят ваши слова';
const UNSAID = 'Не измерено или не выбрано, поэтому не войдёт в описание';

/** Without the white space at its end. */
function struckMark({ pieces, notation }: TemplateSentence, at: number): Decoration[] {
  const to = at + lettersOf(pieces).trimEnd().length;
  const attributes = { class: 'rep-struck', 'data-sentence': notation };
  if (at >= to) return [];
  // A field in the sentence divides the mark, and the way back stands once, behind the last letter.
  const end = mark('template', to - 1, to, { ...attributes, 'data-undo': T('вернуть') });
  return to - at > 1 ? [mark('template', at, to - 1, attributes), end] : [end];
}

const unsaidMarks = ({ cuts }: TemplateSentence, at: number): Decoration[] =>
  cuts.map(([from, to]) => mark('template', at + from, at + to, { class: 'rep-unsaid', title: T(UNSAID) }));

export function drawStruck(judged: readonly TemplateSentence[][]): void {
  const marks = judged.flatMap((sentences, i) => {
    const start = placeOf(i, 'ready')?.from ?? 0;
    return sentences.flatMap((one) => (one.struck ? struckMark : unsaidMarks)(one, start + one.at));
  });
  drawMarks('template', marks);
}

/** Whether the sentence around a place stays out of the report. */
export const isStruck = (section: number, place: number): boolean =>
  judgedTemplate()[section]?.findLast(({ at }) => placeOf(section, 'ready')!.from + at <= place)?.struck ?? false;

const markAt = ({ target }: Event) => (target as Element).closest<HTMLElement>('.rep-struck');

/** What stands in its place changes with every letter, and is read only under the pointer. The marks belong to the editor. */
export function tellWhy(event: Event): void {
  const struck = markAt(event);
  const sentences = struck ? judgedTemplate()[sectionAt(struck)] : undefined;
  const because = sentences?.find(({ notation }) => notation === struck!.dataset.sentence)?.because;
  ui.sections.title = struck ? T(STRUCK) + (because ? `: «${because}»` : '') : '';
}

/** One click brings a struck sentence back. False for a click elsewhere. */
export function bringBack(click: MouseEvent): boolean {
  const struck = markAt(click);
  if (!struck) return false;
  const { sentence } = struck.dataset;
  const index = sectionAt(struck);
  change(panel.shown!, ({ sections }) => {
    sections[index]!.stays = { ...sections[index]!.stays, [sentence!]: true };
  });
  return true;
}
