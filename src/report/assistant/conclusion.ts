/** What follows from the doctor's choices: the conclusion, the reminders, and what still waits. */
import type { KbConditional, KbPathology } from '../../base/records/knowledgeBase.ts';
import type { AssistChoices } from './choices.ts';
import { sizeFull } from './compose.ts';
import { applies, SIZE, typicalOption } from './conditions.ts';

const applying = (texts: KbConditional[] | undefined, pathology: KbPathology, choices: AssistChoices) =>
  (texts ?? []).filter((one) => applies(one.if, pathology, choices)).map(({ t }) => t);

export function conclusion(pathology: KbPathology, choices: AssistChoices): { text: string; rec: string } {
  const { base = '', add, rec = [], recIf } = pathology.conclusion ?? {};
  const [first = '', ...added] = [base, ...applying(add, pathology, choices)].filter(Boolean);
  const text = [first, ...added.map((t, i) => (/^[,.;]/.test(t) ? t : `${i ? ',' : ''} ${t}`))].join('').trim();
  return {
    text: !text || /[.!?]$/.test(text) ? text : `${text}.`,
    rec: [...rec, ...applying(recIf, pathology, choices)].join(' '),
  };
}

export interface Reminder {
  t: string;
  /** What the doctor has not given: a sign, or the sizes. */
  sign?: string;
  /** It follows from what the doctor has given. */
  done?: true;
}

export function hints(pathology: KbPathology, choices: AssistChoices): Reminder[] {
  const { measure, signs, remind } = pathology;
  const missing: Reminder[] = signs.flatMap(({ id, key }) =>
    key && !(id in choices.sel) ? { t: `Не указано: ${key}.`, sign: id } : [],
  );
  if (measure && choices.sel[SIZE] !== 'skip' && !sizeFull(choices)) {
    const { say = 'размеры', slots, unit } = measure;
    missing.unshift({ t: `Не указано: ${say} (${slots.join(' × ')}, ${unit}).`, sign: SIZE });
  }
  return [...missing, ...applying(remind, pathology, choices).map((t): Reminder => ({ t, done: true }))];
}

/** `offered` counts what one click can confirm; `all` also what needs a choice or a number. */
export function waiting(pathology: KbPathology, choices: AssistChoices): { offered: number; all: number } {
  const open = pathology.signs.filter(({ id }) => !(id in choices.sel));
  const phrases = choices.free.filter(({ ok }) => !ok).length;
  const sizes = choices.sel[SIZE] === 'skip' || sizeFull(choices) ? 0 : 1;
  return {
    offered: open.filter((sign) => typicalOption(sign, pathology, choices) !== undefined).length + phrases,
    all: open.length + phrases + sizes,
  };
}
