/** The size of the open finding goes on following its lines once it is ordinary text. */
import type { LiveAction } from '../../../base/records/assistant.ts';
import type { Slot } from '../../editor/slot.ts';
import { sameLists } from '../../language/forms.ts';
import { fmt, withUnit } from '../compose.ts';
import { givenSizes } from '../conditions.ts';
import type { Finding } from './liveDraft.ts';

type Measuring = Extract<LiveAction, { k: 'meas' }>;

export interface MeasuredSize {
  /** As the finding's texts have it. */
  written: string;
  slot: Slot;
}

/** Undefined where some of it was only said. */
export function measuredSize({ pathology, choices, draft }: Finding): MeasuredSize | undefined {
  const unit = pathology.measure?.unit;
  const measured = draft.entries.filter((entry): entry is Measuring & typeof entry => entry.k === 'meas');
  const sizes = measured.flatMap(({ vals }) => vals);
  const marks = measured.flatMap(({ ref }) => ref?.marks ?? []);
  const isWhole = marks.reduce((sum, { count }) => sum + count, 0) === sizes.length;
  const ref = measured.at(-1)?.ref;
  if (!unit || !ref || !isWhole || !sameLists(sizes, givenSizes(choices))) return undefined;
  return {
    written: withUnit(sizes.map(fmt).join(' × '), unit),
    slot: {
      tpl: `${sizes.map(() => ' ').join('×')}${unit}`,
      vals: sizes.map((value) => (unit === /* no-i18n */ 'см' ? value * 10 : value)),
      ref: { ...ref, marks },
    },
  };
}
