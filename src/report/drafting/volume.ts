// no-i18n-file: spoken Russian
/** «Посчитай объём» says in the report how large is what was measured last. */
import { WORD_START, wholeWord } from '../../base/wordEdges.ts';
import { decimals } from '../../kit/wording/numbers.ts';

/** Stands in the dictation until the report is written, so that it follows its sizes. */
export const VOLUME_ORDER = 'посчитай объём';
const ORDERS = wholeWord(VOLUME_ORDER, 'gi');

const AXIS = '(?:дли|шири|толщи|высо|передне|попереч|вертик|продол|размер)[а-яё-]* ';
const BETWEEN = `(?:\\s?[мс]м)?,?\\s(?:на |[×хx] |и |(?:и )?(?:${AXIS})+)`;
const NUMBER = '(\\d+(?:[.,]\\d+)?)';
const SIZES = new RegExp(`${WORD_START}${NUMBER}${BETWEEN}${NUMBER}${BETWEEN}${NUMBER}(?:\\s?[мс]м)?`, 'gi');

/** The share of an ellipsoid in the box around it. */
const ELLIPSOID = 0.52;

/** In cubic centimetres; undefined where no three sizes were told. */
function volumeTold(said: string): number | undefined {
  const [sizes, ...numbers] = [...said.matchAll(SIZES)].at(-1) ?? [];
  const inCentimetres = /см/i.test(sizes ?? '') && !/мм/i.test(sizes ?? '') ? 1 : 10;
  const product = numbers.reduce((all, one) => (all * Number(one.replace(',', '.'))) / inCentimetres, ELLIPSOID);
  return sizes && product > 0 ? product : undefined;
}

export const tellsVolume = (said: string): boolean => volumeTold(said) !== undefined;

/** With each volume that was asked for. */
export const withVolumes = (said: string): string =>
  said.replace(ORDERS, (_, at: number) => {
    const volume = volumeTold(said.slice(0, at));
    return volume === undefined ? '' : `объём ${decimals(volume, volume < 10 ? 1 : 0)} см³`;
  });
