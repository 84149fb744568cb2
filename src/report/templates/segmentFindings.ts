// no-i18n-file: spoken Russian
/** Of which segments of the spine a finding tells that stands in another section. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import { factLevels, factText } from '../language/factText.ts';
import { DISCS } from '../placing/titles.ts';
import { clausesOf } from './foundIn.ts';

/** So many vertebrae are above the first one of each part. */
const ABOVE: Record<string, number> = { c: 0, t: 7, l: 19, s: 24 };
const vertebra = (name: string): number => ABOVE[name[0]!]! + Number(name.slice(1));

/** «L2-L5» spans L3-L4. Of a single vertebra no disc is told. */
function spans(level: string, segment: string): boolean {
  const [from = 0, to = 0] = level.split('-').map(vertebra);
  const [upper = 0, lower = 0] = segment.split('-').map(vertebra);
  return from <= upper && lower <= to;
}

const OTHER_LEVELS = /остальн|соседн|(?:выше|ниже)лежащ|(?<![а-яё])все[хй]? /i;

/** «От C4 до C7», «с L1-L2 по L4-L5» */
const FROM_TO = /([clst]\d\d?)(?:-[clst]\d\d?)? (?:по|до) (?:[clst]\d\d?-)?([clst]\d\d?)/g;

const levelsIn = memoizeByText((text) => factLevels(factText(text).replace(FROM_TO, '$1-$2')));

/** «Диски L3-L4, L4-L5 сухие» */
const LISTED = /(?<=(?:Th|[CLS])\d\d?), (?=(?:Th|[CLS])\d)/g;

/** «Протрузии двух нижних дисков», «остеофиты этих позвонков» */
const SOME =
  /(?<![а-яё])(?:эт(?:и|их|ими)(?![а-яё])|(?:дв|тр[её]|четыр|нескольк|нижн|верхн|последн)[а-яё]* (?:[а-яё]+ )?диск)/i;

/** «Протрузия C4-C5 2 мм, C5-C6 3 мм» */
const ONLY_SIZE = /^(?:[^а-яё]|(?<![а-яё])(?:[смк]?м|и|до|на|уровне)(?![а-яё]))*$/i;

/** What of a finding tells of a segment. What is told of the discs without a level is told of all. */
export function toldOfSegment(section: string, found: string, segment: string): string {
  const isOfAll = (section === DISCS && !SOME.test(found)) || OTHER_LEVELS.test(found);
  const isOfIt = (levels: readonly string[]) => levels.some((level) => spans(level, segment));
  const clauses = clausesOf(found.replace(LISTED, ' и ')).map((clause, i, all) => ({
    clause: ONLY_SIZE.test(clause) ? (all.slice(0, i).findLast((one) => !ONLY_SIZE.test(one)) ?? '') + clause : clause,
    levels: levelsIn(clause),
  }));
  const first = clauses.find(({ levels }) => levels.length);
  let isTold = first ? isOfIt(first.levels) : isOfAll;
  return clauses
    .filter(({ levels }) => {
      if (levels.length) isTold = isOfIt(levels);
      return isTold;
    })
    .map(({ clause }) => clause)
    .join('');
}
