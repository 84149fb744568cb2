// no-i18n-file: spoken Russian
/** The levels of the spine, however they are said: «эль четыре эль пять», «л5с1» and «l4 5». */
import { WORD_START } from '../../base/wordEdges.ts';
import { allMatches } from './forms.ts';
import { NO_SIZE } from './units.ts';

/** How the letters of the vertebrae are said. */
const SAID = { L: 'эль?|л', Th: 'т[еэ][\\s-]?(?:аш|ха)|тх', S: 'эс', C: 'ц[еэ]?|си' };
export const VERTEBRA_LETTER = `(?:${Object.values(SAID).join('|')}|т[еэ])`;

/** «Диск т2 т3», «корешки с8 и т1» */
const OF_SPINE =
  '(?<![а-яё])(?:тел|позвон|диск|уровн|сегмент|протруз|грыж|кореш|гемангиом|перелом)[а-яё]* (?:(?:[стct]h?\\d\\d?|и) )*';

const VERTEBRAE = Object.entries({
  L: `(?:${SAID.L})[\\s-]?|l`,
  // T1 and T2 are images, too, and T3 and T4 tumours: «диск т2 т3» and «т3 т4» are neither.
  Th: `(?:${SAID.Th})[\\s-]?|th|т[еэ][\\s-]?(?=[3-9]|1\\d)|[тt](?=[5-9]|1\\d)|(?:(?<=${OF_SPINE})|(?<=т[2-4]\\s)(?=т[3-5]))т(?!\\d (?:маппинг|ви))`,
  // «Л5 с1» and «корешок с1», but «с1 с2»
  S: `${SAID.S}[\\s-]?|s|с(?=1(?!\\d|\\sс\\s?2))(?<=(?:L\\d[^]*|кореш[а-я]+\\s)с)`,
  // «С 5 с 6», but not «с 5 до 6»
  C: `(?:${SAID.C})[\\s-]?|[сc]|с\\s(?=\\d[\\s-]+с\\s\\d)|(?<=с\\s\\d[\\s-]+)с\\s`,
}).map(([letter, said]) => ({ letter, said: new RegExp(`${WORD_START}(?:${said})(?=\\d\\d?${NO_SIZE})`, 'gi') }));

/** «С2» is a vertebra of the neck, or one of the sacrum, or a segment of the lungs or the liver. */
const ORGAN = /клетки|л[её]г(?:ких|кого|ком|оч)|бронх|печен|брюшн|дол(?:[яеи]|ях)(?! щит)(?![а-яё])/i;
const PART = new RegExp(
  `(?<![а-яё])ше(?:[ияею]|йн)(?![а-яё]?к)|(?<sacrum>крест(?!ооб)|копчик|(?<![а-яё])таз)|(?<organ>${ORGAN.source})`,
  'i',
);
const C_OR_S = new RegExp(`(?<!\\d)${WORD_START}[сc](?=\\d\\d?${NO_SIZE})`, 'gi');
/** The sacrum has five: neither «c7» nor «c5-c6» is of it. */
const OF_NECK = /^.(?:[67]|5[\s-]+[сc]?6)(?!\d)/i;
const withSacrum = (text: string, study: string): string =>
  text.replace(/.+/g, (breath) => {
    const { sacrum, organ } = (PART.exec(study) ?? PART.exec(breath))?.groups ?? {};
    const isOfOrgan = organ && !/(?<![а-яё])тел|позвон/i.test(breath);
    return sacrum || isOfOrgan
      ? breath.replace(C_OR_S, (letter, at: number) =>
          sacrum && !ORGAN.test(breath) && OF_NECK.test(breath.slice(at)) ? letter : 'S',
        )
      : breath;
  });

/** «С7 т1» and «тэ 1 тэ 12» */
const BESIDE_ANOTHER = /(?<=C7[\s-]+)[тt][еэ]?[\s-]?(?=1(?!\d))|(?<![а-яё])т[еэ]?[\s-]?(?=\d[\s-]+Th\d)/gi;

/** «T1 T2 FLAIR» are images. */
const LEVEL = '(?:Th|[CLS])\\d\\d?';
/** «L4 5», «L4/5» and «L45», but «L4 5 мм» has a size. */
const SHORT_PAIR = new RegExp(
  `(?<!${LEVEL}[\\s-]?)\\b([LCS]|Th)(\\d\\d?)(?:[\\s–—/-]+|(?<=[LC]\\d))(\\d\\d?)${NO_SIZE}(?! на \\d)`,
  'g',
);
/** «L4 – L5» */
const DASH = new RegExp(`(?<=\\b${LEVEL})\\s*[-–—]\\s*(?=${LEVEL}\\b)`, 'g');
/** «L4 L5», «L4/L5», «L5S1», «L4 L5 L5 S1» */
const RUN = new RegExp(`(?<!${LEVEL}-)\\b${LEVEL}(?:[\\s/]?${LEVEL})+\\b(?!-${LEVEL})`, 'g');
/** «Корешок C7 · C7 Th1» */
const AFTER_BREATH = new RegExp(`(?<=[а-яё] ${LEVEL}\\n${LEVEL}) (?=${LEVEL}\\b(?![\\s/]?${LEVEL}))`, 'gi');
const ONE_MORE = new RegExp(`^\\s+и\\s+(?:крест(?!цов)|${LEVEL}\\b(?![\\s-]?(?:${LEVEL}|\\d)))`);

/** «В телах L2 L4 гемангиомы» and «метастазы в Th8 L2»: each has its own. */
const OF_EACH = /очаг|гемангиом|метастаз|перелом|снижен|от[её]к/i;
const BETWEEN_BODIES = new RegExp(
  `(?<=(?:тел|позвонк|перелом|гемангиом|метастаз)[а-яё]* (?:в )?(?:${LEVEL},? )*${LEVEL}) (?=${LEVEL}\\b)`,
  'gi',
);

/** Two that were said one after the other are a pair or the ends of a stretch, and more of them pairs or a list. */
function withMarks(run: string, at: number, text: string): string {
  const levels = allMatches(run, new RegExp(LEVEL, 'g'));
  // «L1 L2 и L3»
  if (ONE_MORE.test(text.slice(at + run.length))) return levels.join(', ');
  // «Гемангиомы Th5 · Th9» are two.
  if (levels.length === 2) return levels.join(run.includes('\n') && !oneLevel(levels.join('-')) ? ', ' : '-');
  const pairs = levels.flatMap((upper, i) => (i % 2 ? [] : [`${upper}-${levels[i + 1]}`]));
  return (pairs.every(oneLevel) ? pairs : levels).join(', ');
}

/** L4-L5 and Th12, in a text that has their numbers in digits. `study`: what the report tells without it. */
export const withLevelsWritten = (text: string, study = ''): string =>
  VERTEBRAE.reduce((all, { letter, said }) => all.replace(said, letter), withSacrum(text, study))
    .replace(BESIDE_ANOTHER, 'Th')
    .replace(SHORT_PAIR, (whole, letter, n, k) => {
      // S1-2 is one segment of the left lung.
      const isOfOrgan = letter === 'S' && PART.exec(study)?.groups?.organ;
      return !isOfOrgan && oneLevel(`${letter}${n}-${k}`) ? `${letter}${n}-${letter}${k}` : whole;
    })
    .replace(DASH, '-')
    .replace(AFTER_BREATH, '-')
    .replace(/[^,.\n]+/g, (clause) => (OF_EACH.test(clause) ? clause.replace(BETWEEN_BODIES, ', ') : clause))
    .replace(RUN, withMarks);

/** «L5» and «L4-L5», but not the root L5 */
export const LEVELS = /(?<!кореш[а-я]+ |[a-zа-яё\d-])(?:Th|[CLS])\d\d?(?:-(?:Th|[CLS])?\d\d?)?(?!\d)/g;

/** Where one part of the spine goes over into the next. A spine has four, five or six lumbar vertebrae. */
const BETWEEN_PARTS = ['c7-t1', 't12-l1', 'l4-s1', 'l5-s1', 'l6-s1'];

/** Whether a pair of vertebrae is one segment: L5-S1 is, L1-S1 is a stretch. */
export function oneLevel(level: string): boolean {
  const pair = /^([ctls])(\d+)\s*[-–—]\s*([ctls])?(\d+)$/.exec(level.trim().toLowerCase().replaceAll('th', 't'));
  if (!pair) return false;
  const [, upper, n, lower = upper, k] = pair;
  return upper === lower ? Number(k) === Number(n) + 1 : BETWEEN_PARTS.includes(`${upper}${n}-${lower}${k}`);
}
