/** When the texts and typical options of a pathology apply. */
import type { KbPathology, KbSign } from '../../base/records/knowledgeBase.ts';
import { low } from '../../base/wordEdges.ts';
import { deniesSame } from '../placing/words.ts';
import type { AssistChoices } from './choices.ts';
import { padded } from './denial.ts';
import { canBeAbsent } from './kwParse.ts';
import { hasKw } from './lookups.ts';
import { type Comparison, comparisonsOf } from './notation.ts';

/** Stands for the sizes wherever a sign's id may stand. */
export const SIZE = 'size';

type Choices = Pick<AssistChoices, 'sel' | 'size' | 'free'>;

export const givenSizes = ({ size }: Pick<Choices, 'size'>): number[] => size.filter((value) => value !== null);

/** Whether words for which the card has no option are of what the sign asks for: «смещается вниз» is of a migration. */
export function tellsOf(sign: KbSign, words: string): boolean {
  const ways = sign.options.filter(({ kw = [] }) => !kw.some((keyword) => / (?:нет|есть) /.test(keyword)));
  return [sign, ...(canBeAbsent(sign) ? ways : [])].some(({ kw }) => hasKw(padded(low(words)), kw));
}

/** The typical option, unless a choice contradicts it, or the doctor has told of that in his own words. */
export function typicalOption(sign: KbSign, pathology: KbPathology, choices: Choices): number | undefined {
  const { def, unless, options } = sign;
  if (typeof def !== 'number' || (unless && applies(unless, pathology, choices))) return undefined;
  const isTold = choices.free.some(({ t }) => tellsOf(sign, t) || deniesSame(t, options[def]?.t ?? ''));
  return isTold ? undefined : def;
}

/** The chosen option, else the typical one. */
export function optionInForce(pathology: KbPathology, choices: Choices, id: string): number | undefined {
  const sign = pathology.signs.find((one) => one.id === id);
  const value = choices.sel[id] ?? (sign && typicalOption(sign, pathology, choices));
  return typeof value === 'number' ? value : undefined;
}

function holds(comparison: Comparison | null, pathology: KbPathology, choices: Choices): boolean {
  if (!comparison) return false;
  const { name, operator, value } = comparison;
  // The older way to write "always".
  if (operator === '>=' && value === 0) return true;
  const sizes = givenSizes(choices);
  const own = name !== SIZE ? optionInForce(pathology, choices, name) : sizes.length ? Math.max(...sizes) : undefined;
  if (value === 'none') return (own === undefined) === (operator === '==');
  if (own === undefined) return false;
  return own === value
    ? ['==', '>=', '<='].includes(operator)
    : operator === '!=' || operator[0] === (own < value ? '<' : '>');
}

export const applies = (condition: string | undefined, pathology: KbPathology, choices: Choices): boolean =>
  comparisonsOf(condition).every((part) => holds(part, pathology, choices));
