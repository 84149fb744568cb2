// no-i18n-file: the report is in Russian
/** What follows from the doctor's choices: the conclusion, the reminders, and what still waits. */
import type { KbConditional, KbPathology } from '../../base/records/knowledgeBase.ts';
import { low } from '../../base/wordEdges.ts';
import { facts } from '../drafting/pieces/facts.ts';
import { allMatches, distinct, sentencesOf } from '../language/forms.ts';
import { tellsOfFinding } from '../placing/normal.ts';
import type { AssistChoices } from './choices.ts';
import { fmt, sizeFull, withUnit } from './compose.ts';
import { applies, givenSizes, SIZE, typicalOption } from './conditions.ts';
import { textSoFar } from './textSoFar.ts';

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

/** «Справа», said of the finding itself: what follows its first sentence may be of its neighbours. */
function sideOf(pathology: KbPathology, choices: AssistChoices): string {
  const [first = '', ...others] = sentencesOf(textSoFar(pathology, choices));
  const said = [first, ...others.filter((one) => !one.includes(' '))].join(' ');
  const sides = allMatches(low(said), /справа|слева|(?:право|лево)сторонн/g).map((side) =>
    /прав/.test(side) ? 'справа' : 'слева',
  );
  return distinct(sides).length === 1 ? ` ${sides[0]}` : '';
}

/** Its place and size, where the conclusion has no words of its own for them: «(стенка: передняя, 28 мм)». */
function detailsOf({ measure, signs, conclusion: worded }: KbPathology, choices: AssistChoices): string {
  const conditions = JSON.stringify(worded);
  const places = signs.flatMap(({ id, label, options, place }) => {
    const { c = '' } = options[Number(choices.sel[id])] ?? {};
    const isTold = !place || !c || conditions?.includes(`${id}=`) || /справа|слева/.test(c);
    return isTold ? [] : `${label.charAt(0).toLowerCase()}${label.slice(1)}: ${c}`;
  });
  const sizes = givenSizes(choices);
  if (measure && sizes.length) {
    const { say = 'размер', unit } = measure;
    const text = withUnit(sizes.map(fmt).join(' × '), unit);
    places.push(say === 'размер' ? text : `${say} ${text}`);
  }
  return places.length ? ` (${places.join(', ')})` : '';
}

/** «Рядом гемангиома 13 мм» is another finding, though the card has taken it. */
const saidBeside = ({ free }: AssistChoices): string[] =>
  free.flatMap(({ t, ok }) => (ok && /^рядом/i.test(t) && tellsOfFinding(t) ? t : []));

/** The same, with the finding's own side and size where that leaves them out. */
export function concluded(pathology: KbPathology, choices: AssistChoices): { text: string; rec: string } {
  const { text, rec } = conclusion(pathology, choices);
  const side = facts(text).side.length ? '' : sideOf(pathology, choices);
  const own = text.replace(/(?=, |[.!?]$)/, side).replace(/(?=[.!?]$)/, detailsOf(pathology, choices));
  return { text: [own, ...saidBeside(choices)].join(' ').trim(), rec };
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
