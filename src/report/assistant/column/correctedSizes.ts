/** The sizes that a correction of the open finding takes the place of. */
import type { Said } from '../../../base/records/assistant.ts';
import type { AssistChoices } from '../choices.ts';

type SaidSizes = Pick<Said, 'size' | 'sizeAt'>;

/** «140 на 60 на 50» · «нет, 145». But 55 may stand for each of the last two. */
function likeSize({ size }: AssistChoices, now: number): number[] {
  const [best, next] = size
    .flatMap((was, slot) => (was ? { slot, off: Math.abs(Math.log(now / was)) } : []))
    .sort((one, other) => one.off - other.off);
  return best && (!next || next.off > 3 * best.off) ? [best.slot] : [];
}

/** «14 мм» said after «нет» takes the place of a size. */
export function inPlace(choices: AssistChoices, { size, sizeAt }: SaidSizes): SaidSizes {
  const given = choices.size.flatMap((value, slot) => (value === null ? [] : slot));
  if (!size || size.length > given.length) return { size, sizeAt };
  const slots = size.length === 1 ? likeSize(choices, size[0]!) : given.slice(-size.length);
  const corrected = Object.fromEntries(slots.map((slot, i) => [slot, size[i]!]));
  return { size: null, sizeAt: slots.length ? { ...sizeAt, ...corrected } : sizeAt };
}

/** «30 на 12» · «нет, 35» · «нет, 33» corrects the same size once more. */
export function inSlotsOf(was: SaidSizes, now: SaidSizes): SaidSizes {
  const slots = was.size ? [] : Object.keys(was.sizeAt ?? {});
  return now.size && now.size.length === slots.length
    ? { size: null, sizeAt: Object.fromEntries(slots.map((slot, i) => [slot, now.size![i]!])) }
    : now;
}
