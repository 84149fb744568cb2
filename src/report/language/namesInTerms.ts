// no-i18n-file: Russian endings
/** Physicians whose names diseases, signs, structures and scales bear: in a report they are terms. */
import { low } from '../../base/wordEdges.ts';
import stems from './names-in-terms.json';

/** Without their endings. */
const STEMS = new Set(stems.flatMap((line) => line.split(' ')));

const LONGEST_ENDING = 4;
const OF_NOUN = /^(?:[аяуюеоыиь]|[ое]м)?$/;
const OF_ADJECTIVE = /^(?:[оеи]й|ая|[оеи]в(?:[аоыу]|ой|ым|ых|ого)?|ого|ому|ых)$/;

const hasStem = (word: string, ...endings: RegExp[]): boolean =>
  Array.from({ length: LONGEST_ENDING + 1 }, (_, cut) => word.length - cut).some(
    (end) => STEMS.has(word.slice(0, end)) && endings.some((ending) => ending.test(word.slice(end))),
  );

export const isEponym = (word: string): boolean => hasStem(low(word), OF_NOUN, OF_ADJECTIVE);

/** «Лериша», but neither «евстахиева» nor the everyday «тут». */
export const isProperName = (word: string): boolean => word.length > 3 && hasStem(low(word), OF_NOUN);
