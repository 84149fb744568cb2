// no-i18n-file: spoken Russian
import type { KbMeasure, KbPathology } from '../../base/records/knowledgeBase.ts';
import { escapePattern, low, WORD_END } from '../../base/wordEdges.ts';
import { normalize } from '../language/numberWords.ts';

const NUMBER = '(\\d+(?:[.,]\\d+)?)';
// Without the word's end, «12 смещение» would be read as centimetres.
const UNIT = `\\s*((?:мм|см)${WORD_END}|миллиметр[а-я]*|сантиметр[а-я]*)`;
const SIZE = `${NUMBER}(?:${UNIT})?`;
const BY = '\\s*(?:на|[xх×])\\s*';
const DIMENSIONS = new RegExp(`${NUMBER}${BY}${NUMBER}(?:${BY}${NUMBER})?(?:${UNIT})?`);
const SPOKEN_DECIMAL = /(\d) и (\d)(?=\s*(?:на |[xх×]|мм|см|сантиметр|миллиметр|$))/g;
const AT_THE_END = new RegExp(`${NUMBER}${UNIT}\\s*$`);

const HUNDREDS = ['сто', 'двести', 'триста'];
const SPOKEN_HUNDREDS = new RegExp(`(?<=^| )(${HUNDREDS.join('|')})${WORD_END}(?: (\\d\\d?)(?!\\d))?`, 'g');

/** Numbers of several words as one: a part of «сто 70» or «2 с половиной» alone would be a wrong size. */
const withWholeNumbers = (normalised: string): string =>
  normalised
    .replace(/[.!?]+$/, '')
    .replace(SPOKEN_HUNDREDS, (_, word, rest = 0) => String(100 * (HUNDREDS.indexOf(word) + 1) + Number(rest)))
    .replace(/полтор[аы]/g, '1,5')
    .replace(/(\d) с половиной/g, '$1,5')
    .replace(/(\d) цел[а-я]+ (?:и )?(\d)(?: десят[а-я]+)?(?!\d)/g, '$1,$2')
    .replace(SPOKEN_DECIMAL, '$1,$2');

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
  let found = new RegExp(`^(?:(?:(?:${leadIn})[а-я-]*|до)\\s+)*${SIZE}$`).exec(phrase.trim());
  if (!found && measure.slots.length === 1 && root.length >= 4)
    found = new RegExp(`${escapePattern(root)}[а-я-]*\\D{0,24}${SIZE}`).exec(phrase);
  return found && [inUnitOf(measure, found[1]!, found[2])];
}

/** The sizes in a normalised phrase, and the phrase without those that were said by name or as a chain. */
export function takeSizes(measure: KbMeasure | undefined, normalised: string): PhraseSizes & { rest: string } {
  // Decimals come first, or «длина 2 и 5 см» would be read as a length of 2.
  const phrase = withWholeNumbers(normalised);
  if (!measure) return { size: null, rest: phrase };

  const ownUnit = OWN_UNITS[measure.unit];
  const { sizeAt, rest } = takeNamedSizes(measure, ownUnit ? phrase.replace(ownUnit, '') : phrase);
  const named = Object.keys(sizeAt).length > 0 ? { sizeAt } : null;
  const chain = DIMENSIONS.exec(rest);
  if (!chain) return { size: named ? null : loneSize(measure, rest), ...named, rest };
  const numbers = chain.slice(1, 4).filter(Boolean).slice(0, measure.slots.length);
  const size = numbers.map((number) => inUnitOf(measure, number, chain[4]));
  return { size, ...named, rest: rest.replace(DIMENSIONS, ' ') };
}

/** A size with its unit at the very end of a phrase. Millimetres are no percentage and no angle. */
export function tailSize({ measure }: KbPathology, text: string): number | null {
  if (!measure) return null;
  const ownUnit = OWN_UNITS[measure.unit];
  const atTheEnd = ownUnit ? new RegExp(`${NUMBER}${ownUnit.source}\\s*$`) : AT_THE_END;
  const found = atTheEnd.exec(withWholeNumbers(normalize(text)));
  return found && inUnitOf(measure, found[1]!, found[2]);
}
