// no-i18n-file: spoken Russian
/** Which ready sentences about a segment of the spine a finding denies that stands in another section. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import { factLevels, factText } from '../language/factText.ts';
import { DISCS } from '../placing/reportSubjects.ts';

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

/** What is told of the discs without a level is told of all. */
export function tellsOfSegment(section: string, text: string, segment: string): boolean {
  const levels = levelsIn(text);
  return levels.length ? levels.some((level) => spans(level, segment)) : section === DISCS || OTHER_LEVELS.test(text);
}

/** A disc that only lost its water or went into the vertebra doesn't protrude, and one that protrudes may leave the openings free. */
const TOPICS = [
  /протруз|экструз|грыж(?![а-я)]* шморл)|секвестр|выбух|выступ|выпя[чт]|пролаб|пролап|остеофитн|(?<!не )суж[а-я]+ (?:[а-я]+ )?канал|кейдж|спондилодез|стеноз|разруш/i,
  /отверсти|фораминал|карман|стеноз/i,
];
/** «Протрузий и грыж не выявлено» */
const NONE = /(?:(?:прот|экст)рузий|грыж|выпячиваний|выбуханий)(?![а-яё])/g;

export function deniesOfSegment(found: string, sentence: string): boolean {
  const topics = TOPICS.filter((topic) => topic.test(sentence));
  return !topics.length || topics.some((topic) => topic.test(found.replace(NONE, '')));
}
