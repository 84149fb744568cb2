// no-i18n-file: spoken Russian
/** Reads the spleen's three linear sizes. Whatever is not exactly that stays unread. */
import { phraseSplit } from '../../language/forms.ts';
import { normalize } from '../../language/numbers.ts';

export interface Dimension {
  /** As written. */
  value: string;
  unit: 'мм' | 'см' | '';
}

export interface SpleenMeasurement {
  /** The statement as written up to the end of the sizes, and the part of it that carries them. */
  line: string;
  raw: string;
  dims: Dimension[] | null;
  /** Null also where another number follows, which may be meant in place of one of them. */
  cm: number[] | null;
}

export const NUMBER = '(\\d+(?:[.,]\\d+)?)';
export const UNIT = '((?:мм|см|mm|cm|миллиметр|сантиметр)(?:а|ов|ы)?)';
const SIZE = `${NUMBER}(?:\\s*${UNIT})?`;
const CHAIN = new RegExp(`^${Array(3).fill(SIZE).join('(?:\\s*(?:[×хx]|на)|(?<=[а-яa-z]),)\\s*')}$`);
const AXIS = '(длина|ширина|толщина|высота)';
const NAMED_AXES = new RegExp(
  `^${Array(3).fill(`${AXIS}\\s*[:–-]?\\s*${SIZE}`).join('(?:\\s*,\\s*|\\s+(?:и\\s+)?)')}$`,
);
const BEGINS_AS_SIZES = new RegExp(`^(?:\\d|${AXIS}\\s)`);
const HEADING = /^(?:размеры?\s+селез[её]нки|селез[её]нка)(?![а-яёa-z])\s*[:,–-]?\s*/i;
const SIZE_LABEL = /^(?:размер(?:ами|ом|ы)?|длиной|до)(?![а-яё])\s*[:–-]?\s*/i;
/** What may stand before the sizes, and speaks of nothing else: «умеренно увеличена». */
const SAYS_NOTHING_YET =
  /^(?:(?:(?:не|[а-яё]+о)\s+)?(?:увеличена|уменьшена)|обычных размеров|без особенностей)(?:[\s,]+|$)/i;

export const dimension = (value: string, unit = ''): Dimension =>
  ({
    value,
    unit: unit && (/^[мm]/i.test(unit) ? 'мм' : 'см'),
  }) as Dimension;

export const numberOf = ({ value }: Dimension): number => Number(value.replace(',', '.'));

/** No spleen is longer, so that «99 на 38 на 84» are millimetres. */
const LONGEST_CM = 40;

function withPlainUnit(dims: Dimension[]): Dimension[] {
  const isPlain = dims.every(({ unit }) => !unit) && dims.some((one) => numberOf(one) > LONGEST_CM);
  return isPlain ? dims.map(({ value }) => dimension(value, 'мм')) : dims;
}

function dimensions(text: string): Dimension[] | null {
  const chain = CHAIN.exec(text);
  if (chain) return withPlainUnit([1, 3, 5].map((i) => dimension(chain[i]!, chain[i + 1])));
  const named = NAMED_AXES.exec(text);
  if (!named) return null;
  const axes = new Set([1, 4, 7].map((i) => named[i]!.replace('высота', 'длина')));
  return axes.size === 3 ? withPlainUnit([2, 5, 8].map((i) => dimension(named[i]!, named[i + 1]))) : null;
}

/** Where the sizes end that a text begins with: «12 на 5 на 4 см» of «12 на 5 на 4 см, контуры ровные». */
function endOfSizes(text: string): number {
  const ends = Array.from(text.matchAll(/\S*[^\s,]/g), ({ 0: word, index }) => index + word.length);
  return ends.findLast((end) => dimensions(normalize(text.slice(0, end)))) ?? text.length;
}

/** Each dimension with its own unit, or else with that of the last one. */
export const withUnits = (dims: Dimension[]): Dimension[] =>
  dims.map(({ value, unit }) => ({ value, unit: unit || dims[2]!.unit }));

/** A missing unit is supplied only where all units said are the same. */
export function centimetres(dims: Dimension[] | null): number[] | null {
  const tail = dims?.[2]?.unit;
  if (!dims || !tail || dims.some((one) => numberOf(one) <= 0)) return null;
  if (dims.some(({ unit }) => !unit) && dims.some(({ unit }) => unit && unit !== tail)) return null;
  return withUnits(dims).map((one) => numberOf(one) / (one.unit === 'мм' ? 10 : 1));
}

/**
 * The statements that give the spleen's sizes, also those that cannot be read: a second one must block the first.
 * `inSpleenSection` stands for a heading before the first statement.
 */
export function measurements(text: string, inSpleenSection = false): SpleenMeasurement[] {
  const found: SpleenMeasurement[] = [];
  let afterHeading = inSpleenSection;
  for (const statement of phraseSplit(text)) {
    const headed = HEADING.test(statement);
    const said = statement.replace(HEADING, '');
    const body = said.replace(SAYS_NOTHING_YET, '').replace(SIZE_LABEL, '');
    if ((headed || afterHeading) && BEGINS_AS_SIZES.test(normalize(body))) {
      const end = endOfSizes(body);
      const [raw, rest] = [body.slice(0, end), body.slice(end)];
      const dims = dimensions(normalize(raw));
      const line = statement.slice(0, statement.length - rest.length);
      found.push({ line, raw, dims, cm: /\d/.test(normalize(rest)) ? null : centimetres(dims) });
    }
    afterHeading = headed && !body;
  }
  return found;
}
