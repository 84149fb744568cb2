// no-i18n-file: spoken Russian
/**
 * «Посчитай объём» says in the report what follows from the sizes that were told. The order stands in the dictation until the
 * report is written, so that the answer follows its sizes.
 */
import { low, WORD_START, wholeWord } from '../../base/wordEdges.ts';
import { decimals } from '../../kit/wording/numbers.ts';
import { isFormOf } from '../language/nearWords.ts';

const AXIS = '(?:дли|шири|толщи|высо|передне|попереч|вертик|продол|размер)[а-яё-]* ';
const BETWEEN = `(?:\\s?[мс]м)?,?\\s(?:на |[×хx] |и |(?:и )?(?:${AXIS})+)`;
const NUMBER = '\\d+(?:[.,]\\d+)?';
const SIZES = new RegExp(`${WORD_START}${NUMBER}${BETWEEN}${NUMBER}${BETWEEN}${NUMBER}(?:\\s?[мс]м)?`, 'gi');

/** Stands for a size that the doctor asked for before he measured it: «выпот ___ мм». */
export const gapFor = (unit: ' мм' | '°'): string => `___${unit}`;
/** Not «врач ______», which is filled in by hand. */
export const lacksSize = (text: string): boolean => /(?<!_)___(?:\sмм|°)/.test(text);

/** All numbers of a text. One without a unit has that of the next, or else of the last. */
function millimetresIn(text: string): number[] {
  const sizes = Array.from(text.matchAll(/(\d+(?:[.,]\d+)?)(?:\s?([мс])м)?/gi), ([, number, unit]) => ({
    number,
    unit,
  }));
  return sizes.map(({ number }, i) => {
    const { unit } = sizes.slice(i).find((one) => one.unit) ?? sizes.findLast((one) => one.unit) ?? {};
    return Number(number!.replace(',', '.')) * (/с/i.test(unit ?? '') ? 10 : 1);
  });
}

/** The share of an ellipsoid in the box around it. */
const ELLIPSOID = 0.52;

/** In cubic centimetres, of what was measured last in three directions. */
function volume(said: string): string | undefined {
  const sizes = millimetresIn(said.match(SIZES)?.at(-1) ?? '');
  const product = sizes.reduce((all, one) => (all * one) / 10, ELLIPSOID);
  return sizes.length && product > 0 ? `объём ${decimals(product, product < 10 ? 1 : 0)} см³` : undefined;
}

/** The size that was said last of something, right behind its name: «правый желудочек 48 мм». */
function sizeOf(name: string, said: string): string | undefined {
  const named = Array.from(low(said).matchAll(/[а-я]{3,}/g)).filter(([word]) => isFormOf(word, name));
  const sizes = named.map(({ 0: word, index }) =>
    /^(?:,? [^\d\s.]+){0,3},? (\d+(?:[.,]\d+)?(?:\s?[мс]м)?)/i.exec(said.slice(index + word.length)),
  );
  return sizes.findLast(Boolean)?.[1];
}

/** «Отношение правого к левому» */
function ratio(said: string, asked: string): string | undefined {
  const sizes = low(asked)
    .split(' к ')
    .map((names) =>
      names
        .split(' ')
        .map((name) => sizeOf(name, said))
        .find(Boolean),
    );
  const [one, other] = sizes.every(Boolean) ? millimetresIn(sizes.join(' ')) : [];
  return one && other ? `${asked} ${decimals(one / other, one < other ? 2 : 1)}` : undefined;
}

const SIZE =
  /(?<![\d.,a-zа-яё])\d+(?:[.,]\d+)?(?:\s?(?:на|[×хx])\s?\d+(?:[.,]\d+)?)*(?:\s?[мс]м|(?=\s?(?:[.,\n]|$)))/gi;
const BEFORE = wholeWord('был[аои]?|раньше|ранее|прошл[а-я]+|прежн[а-я]+|предыдущ[а-я]+|до лечения|исходно', 'i');

/** «На сколько процентов уменьшился больший размер»: of the last two sizes, one of which is said to be the former. */
function change(said: string, asked: string): string | undefined {
  const sizes = [...said.matchAll(SIZE)].slice(-2);
  const isFormer = sizes.map(({ index }, i) => {
    const last = sizes[i - 1];
    const from = last ? last.index + last[0].length : Math.max(said.lastIndexOf('\n', index), 0);
    return BEFORE.test(said.slice(from, index));
  });
  const all = millimetresIn(sizes.join(' '));
  const ofFirst = millimetresIn(sizes[0]?.[0] ?? '').length;
  const largest = [all.slice(0, ofFirst), all.slice(ofFirst)].map((own) => Math.max(...own));
  const former = largest[isFormer.indexOf(true)];
  const now = largest[isFormer.indexOf(false)];
  const words = asked.replace(/^на сколько процентов /i, '');
  if (!former || !now || /объ[её]м|площад/i.test(words)) return undefined;
  const grew = /увелич|вырос|прирос/i.test(words);
  return grew === now > former ? `${words} на ${decimals((100 * Math.abs(now - former)) / former, 0)} %` : undefined;
}

const ANSWERS: [question: string, answer: (said: string, asked: string) => string | undefined][] = [
  ['объ[её]ме?', volume],
  [
    '(?:со)?отношение (?:[а-яё]+ ){1,4}?к (?:[а-яё]+[ое]му(?: [а-яё]{3,}[ую])?|[а-яё]+[ое]й(?: [а-яё]{3,}[еи])?|[а-яё]+)',
    ratio,
  ],
  [
    'на сколько процентов (?:[а-яё]+ )??(?:умен|увел|вы?р|прир|сокр)[а-яё]+(?: [а-яё]+(?:[иы]й|ая))*(?: (?:размер|диаметр))?(?: [а-яё]{3,})?(?: с прошл[а-яё]+ [а-яё]+)?',
    change,
  ],
];
const ASKED = `(${ANSWERS.map(([question]) => question).join('|')})`;
const ORDERS = wholeWord(`посчитай ${ASKED}`, 'gi');

const answerTo = (asked: string, said: string): string | undefined =>
  ANSWERS.find(([question]) => wholeWord(question, 'i').test(asked))?.[1](said, asked);

/** What an order asks for, with all its words: «отношение правого желудочка к левому». */
export const askedIn = (order: string): RegExpExecArray | null => wholeWord(ASKED, 'i').exec(order);

/** The order as it stands in the dictation; undefined where the sizes that were told don't answer it. */
export function calculation(order: string, told: string): string | undefined {
  const asked = askedIn(order)?.[0].trim();
  return asked && answerTo(asked, told) ? `посчитай ${asked}` : undefined;
}

/** With the answers. What the sizes don't answer is left out, or left as it is where they may stand elsewhere. */
export const withAnswers = (said: string, isPart = false): string =>
  said.replace(
    ORDERS,
    (order, asked: string, at: number) => answerTo(asked, said.slice(0, at)) ?? (isPart ? order : ''),
  );
