/** What follows from the doctor's choices: the conclusion, the reminders, and what still waits. */
import type { KbConditional, KbPathology } from '../../base/records/knowledgeBase.ts';
import { type AssistChoices, givenSizes, SIZE } from './choices.ts';
import { optionInForce, sizeFull } from './compose.ts';
import { type Comparison, comparisonsOf } from './notation.ts';

function holds(comparison: Comparison | null, pathology: KbPathology, choices: AssistChoices): boolean {
  if (!comparison) return false;
  const { name, operator, value } = comparison;
  // The older way to write "always".
  if (operator === '>=' && value === 0) return true;
  const sizes = givenSizes(choices);
  const own = name !== SIZE ? optionInForce(pathology, choices, name) : sizes.length ? Math.max(...sizes) : undefined;
  if (own === undefined) return false;
  return own === value
    ? ['==', '>=', '<='].includes(operator)
    : operator === '!=' || operator[0] === (own < value ? '<' : '>');
}

const applying = (texts: KbConditional[] | undefined, pathology: KbPathology, choices: AssistChoices) =>
  (texts ?? [])
    .filter((one) => comparisonsOf(one.if).every((part) => holds(part, pathology, choices)))
    .map(({ t }) => t);

export function conclusion(pathology: KbPathology, choices: AssistChoices): { text: string; rec: string } {
  const { base = '', add, rec = [], recIf } = pathology.conclusion ?? {};
  const added = applying(add, pathology, choices).map((t, i) => (/^[,.;]/.test(t) ? t : `${i ? ',' : ''} ${t}`));
  const text = [base, ...added].join('').trim();
  return {
    text: !text || /[.!?]$/.test(text) ? text : `${text}.`,
    rec: [...rec, ...applying(recIf, pathology, choices)].join(' '),
  };
}

export const reminders = (pathology: KbPathology, choices: AssistChoices): string[] =>
  applying(pathology.remind, pathology, choices);

/** `offered` counts what one click can confirm; `all` also what needs a choice or a number. */
export function waiting({ signs }: KbPathology, choices: AssistChoices): { offered: number; all: number } {
  const open = signs.filter(({ id }) => !(id in choices.sel));
  const phrases = choices.free.filter(({ ok }) => !ok).length;
  const sizes = choices.sel[SIZE] === 'skip' || sizeFull(choices) ? 0 : 1;
  return {
    offered: open.filter(({ def }) => typeof def === 'number').length + phrases,
    all: open.length + phrases + sizes,
  };
}
