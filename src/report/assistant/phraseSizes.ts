// no-i18n-file: spoken Russian
import type { KbMeasure, KbPathology } from '../../base/records/knowledgeBase.ts';
import { escapePattern, low, WORD_END, WORD_START, wholeWord } from '../../base/wordEdges.ts';
import { normalize, withWholeNumbers } from '../language/numbers.ts';
import { NUMBER_WORDS } from '../language/numberWords.ts';

const NUMBER = '(\\d+(?:[.,]\\d+)?)';
// Without the word's end, «12 смещение» would be read as centimetres.
const UNIT = `\\s*((?:мм|см)${WORD_END}|миллиметр[а-я]*|сантиметр[а-я]*)`;
const SIZE = `${NUMBER}(?:${UNIT})?`;
const BY = '\\s*(?:на|[xх×])\\s*';
/** «Антелистез L4 на 5 мм» has one size. */
const DIMENSIONS = new RegExp(`(?<![a-z\\d.,])${SIZE}${BY}${SIZE}(?:${BY}${SIZE})?`);
/** The 8 of «12 8 мм» is no size of its own. */
const WITH_UNIT = `(?<![\\d.,]|(?:^|[^a-zа-я\\d])\\d\\d )${NUMBER}`;

const VALUE = `(?:${SIZE}${BY})*${SIZE}`.replace(/\((?!\?)/g, '(?:');
const THEN = wholeWord('ранее|раньше|прежде|до этого|исходно|был[аои]?|(?:предыдущ|прошл|прежн)[а-я]+', 'g');
const NOW = wholeWord(
  'сейчас|теперь|ныне|стал[аои]?|в настоящее время|точнее|вернее|поправка|простите|извините|то есть|оговорил[а-я]+|ой',
  'g',
);
/** «увеличилась с 10 до 12 мм», «была 10, сейчас 12 мм», «12 мм, нет, 15 мм», «12 мм, ранее 10 мм» */
const EARLIER = [
  `${WORD_START}со? ${VALUE}(?= до \\d)`,
  `${VALUE}(?=[^\\d]*${NOW.source}[^\\d]*\\d)`,
  `${VALUE}(?=,? нет,? \\d)`,
  `${THEN.source}[^\\d,;]*${VALUE}`,
].map((pattern) => new RegExp(pattern, 'g'));

const ANY_NUMBER = `(?:(?<![a-z\\d.,])\\d+(?:[.,]\\d+)?|${NUMBER_WORDS})`;
const ANY_SIZE = `${ANY_NUMBER}(?:${UNIT})?`;
const ANY_SIZES = new RegExp(`${ANY_SIZE}(?:${BY}${ANY_SIZE})+|${ANY_NUMBER}${UNIT}`, 'g');
/** The 15 of «седьмой сегмент 15 мм» and «шестой сегмент 15 на 10» names no segment, nor «шесть» of «пятый сегмент шесть мм». */
export const withoutSizes = (phrase: string): string => phrase.replace(ANY_SIZES, ' ');

/** With each number as one word, and without those that no longer hold. */
const presentNumbers = (normalised: string): string =>
  EARLIER.reduce((text, earlier) => text.replace(earlier, ' '), withWholeNumbers(normalised.replace(/[.!?]+$/, '')))
    .replace(THEN, ' ')
    .replace(NOW, ' ')
    .replace(/^[\s,;]+|[\s,;]+$/g, '');

/** Units that need no conversion. */
const OWN_UNITS: Record<string, RegExp> = { '%': /\s*(%|процент[а-я]*)/g, '°': /\s*(°|градус[а-я]*)/g };

export interface PhraseSizes {
  /** In slot order, from the first slot. */
  size: number[] | null;
  /** Sizes that were said by the name of their slot. */
  sizeAt?: Record<number, number>;
}

function inUnitOf({ unit }: KbMeasure, number: string, saidUnit = ''): number {
  let value = Number(number.replace(',', '.'));
  if (unit === 'мм' && saidUnit.startsWith('с')) value *= 10;
  if (unit === 'см' && saidUnit.startsWith('м')) value /= 10;
  // Binary fractions would round some halves down.
  return Math.round(Number((value * 10).toFixed(6))) / 10;
}

const rootOf = (slot: string, length: number): string => low(slot).split(/[\s(]/)[0]!.slice(0, length);

function takeNamedSizes(measure: KbMeasure, phrase: string): { sizeAt: Record<number, number>; rest: string } {
  const sizeAt: Record<number, number> = {};
  let rest = phrase;
  if (measure.slots.length > 1)
    measure.slots.forEach((slot, i) => {
      const root = rootOf(slot, 6);
      if (root.length < 4) return;
      const found = new RegExp(`${escapePattern(root)}[а-я-]*(?:\\s+размер[а-я]*)?\\s*[:—-]?\\s*${SIZE}`).exec(rest);
      if (!found) return;
      sizeAt[i] = inUnitOf(measure, found[1]!, found[2]);
      rest = rest.replace(found[0], ' ');
    });
  return { sizeAt, rest };
}

/** A lone number counts only where nothing but the finding itself can be meant. */
function loneSize(measure: KbMeasure, phrase: string): number[] | null {
  const root = rootOf(measure.slots[0] ?? '', 5);
  const leadIn = [escapePattern(root), 'размер', 'диаметр', 'толщин'].filter(Boolean).join('|');
  let found = new RegExp(`^(?:(?:(?:${leadIn})[а-я-]*|до|на)\\s+)*${SIZE}$`).exec(phrase.trim());
  if (!found && measure.slots.length === 1 && root.length >= 4)
    found = new RegExp(`${escapePattern(root)}[а-я-]*\\D{0,24}${SIZE}`).exec(phrase);
  return found && [inUnitOf(measure, found[1]!, found[2])];
}

/** The sizes in a normalised phrase, and the phrase without those that were said by name or as a chain. */
export function takeSizes(measure: KbMeasure | undefined, normalised: string): PhraseSizes & { rest: string } {
  // Decimals come first, or «длина 2 и 5 см» would be read as a length of 2.
  const phrase = presentNumbers(normalised);
  if (!measure) return { size: null, rest: phrase };

  const ownUnit = OWN_UNITS[measure.unit];
  const { sizeAt, rest } = takeNamedSizes(measure, ownUnit ? phrase.replace(ownUnit, '') : phrase);
  const named = Object.keys(sizeAt).length > 0 ? { sizeAt } : null;
  const chain = DIMENSIONS.exec(rest);
  if (!chain) return { size: named ? null : loneSize(measure, rest), ...named, rest };
  const units = [2, 4, 6].map((i) => chain[i]);
  const shared = units.findLast(Boolean);
  const size = [1, 3, 5].flatMap((i, n) => (chain[i] ? [inUnitOf(measure, chain[i], units[n] ?? shared)] : []));
  return { size, ...named, rest: rest.replace(DIMENSIONS, ' ') };
}

/** The one size with its unit in a phrase that names a finding. Millimetres are no percentage and no angle. */
export function onlySize({ measure }: KbPathology, text: string): number | null {
  if (!measure) return null;
  const pattern = new RegExp(WITH_UNIT + (OWN_UNITS[measure.unit]?.source ?? UNIT), 'g');
  const found = [...presentNumbers(normalize(text)).matchAll(pattern)];
  return found.length === 1 ? inUnitOf(measure, found[0]![1]!, found[0]![2]) : null;
}
