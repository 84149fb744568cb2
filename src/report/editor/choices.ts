// no-i18n-file: words of Russian reports and of study names
/** Choices of the template that the dictation or the study answers: the side, contrast, the number of planes. */
import type { StudyRecord } from '../../base/records/series.ts';
import { low, WORD_START, wholeWord } from '../../base/wordEdges.ts';
import { seriesRole } from '../../dicom/recognising/seriesRole.ts';
import { sentencesOf } from '../language/forms.ts';
import choiceWords from './choices.json';
import { contrast, NAMES_STUDY } from './contrast.ts';
import { norm } from './phrases.ts';
import { mainSeriesOf, toldBy } from './sequences.ts';

type Side = 'left' | 'right' | '';

const LEFT = wholeWord('лев[а-я]+|слева');
const RIGHT = wholeWord('прав(?!ил)[а-я]+|справа');

function sideOf(text: string): Side {
  const [left, right] = [LEFT.test(text), RIGHT.test(text)];
  return left === right ? '' : left ? 'left' : 'right';
}

const IN_NAMES: [Side, RegExp][] = [
  ['left', wholeWord('left|lt|l|links|li|лев[а-я]*|слева')],
  ['right', wholeWord('right|rt|r|rechts|re|прав[а-я]*|справа|пр')],
];

const only = (sides: Side[]): Side => {
  const named = new Set(sides.filter(Boolean));
  return named.size === 1 ? [...named][0]! : '';
};

const sideInName = (name: string): Side =>
  only(IN_NAMES.map(([side, pattern]) => (pattern.test(low(name).replaceAll('_', ' ')) ? side : '')));

/** «Плечевого», «локтевого» and «кисти» are said as «плечо», «локоть» and «кисть». */
const spokenPart = (word: string): string =>
  choiceWords.parts.find(({ written }) => word.startsWith(written))?.spoken ?? word.slice(0, 5);

/** `part` stands for the beginning of the word for what was examined: "колен". */
function spokenSide(texts: readonly string[], part: string): Side {
  const sentences = texts.flatMap(sentencesOf).map(low);
  const near = new RegExp(
    `${WORD_START}(?:прав|лев)[а-я]+ (?:[а-я]+ )?${part}[а-я]*|${WORD_START}${part}[а-я]* (?:[а-я]+ )?(?:слева|справа|лев[а-я]+|прав[а-я]+)`,
    'g',
  );
  return (
    only(sentences.filter((sentence) => NAMES_STUDY.test(sentence)).map(sideOf)) ||
    only(sentences.flatMap((sentence) => sentence.match(near) ?? []).map(sideOf))
  );
}

export function studySide({ desc, series }: StudyRecord): Side {
  const image = series[0]?.images[0];
  const marked = { L: 'left', R: 'right' }[String(image?.radiograph?.laterality)] as Side | undefined;
  // Series are named by their planes too, so a single letter means a side only in the study's own name.
  const words = series.map((one) => sideInName(one.desc.replace(/(?<![a-zа-я])[lr](?![a-zа-я])/gi, '')));
  return sideInName(desc) || sideInName(image?.bodyPart ?? '') || marked || only(words);
}

/** One plane may be a 3D series that was read in all of them, so that stays open. */
const PLANES: Record<number, string> = { 2: 'двух', 3: 'трех' };

const planes = (study: StudyRecord): string | undefined =>
  PLANES[
    new Set(
      mainSeriesOf(study)
        .map((one) => seriesRole(one).plane)
        .filter(Boolean),
    ).size
  ];

/** «Транссфинктерного» and «экстрасфинктерного» differ by their first half, which no other word has. */
function toldApart(options: readonly string[]): string[] | undefined {
  const [first, ...others] = options.map((option) => low(option));
  if (!first || !others.length || [first, ...others].some((option) => !/^[а-я]{9,}$/.test(option))) return undefined;
  let shared = 0;
  while (shared < first.length && others.every((option) => option.at(-shared - 1) === first.at(-shared - 1))) shared++;
  const isPrefixed = shared >= 8 && [first, ...others].every((option) => option.length > shared);
  return isPrefixed ? [first, ...others].map((option) => option.slice(0, 4 - shared)) : undefined;
}

/** «Категория PI-RADS ⟨1|2⟩» after «пи-радс 2» */
const GRADE = /(?:pi-rads|fazekas)[\s-]*(\d)/g;
function gradeSaid(options: readonly string[], said: string): number {
  const grades = new Set(Array.from(said.matchAll(GRADE), ([, grade]) => grade!));
  return grades.size === 1 ? options.indexOf([...grades][0]!) : -1;
}

const OTHER_NAMES = choiceWords.otherNames.map(({ said, named }) => [new RegExp(said, 'g'), named] as const);

/** «Правого» or «левого» */
export const areSides = (options: readonly string[]): boolean =>
  options.every((option) => sideOf(low(option)) && !option.includes(' '));

/** «С динамическим контрастированием» holds where «с внутривенным контрастированием» does. */
export const saysAsMuch = (option = '', other: string): boolean => /динамич/.test(option) && /^со? /.test(other);

/** The index of the option that is known to hold; -1 for none. `next` is the text behind the choice. */
export function answerTo(
  options: readonly string[],
  next: string,
  texts: readonly string[],
  study: StudyRecord,
): number {
  if (areSides(options)) {
    const part = spokenPart(/[а-я]+/.exec(low(next))?.[0] ?? '');
    const side = part && (spokenSide(texts, part) || studySide(study));
    return side ? options.findIndex((option) => sideOf(low(option)) === side) : -1;
  }
  if (options.every((option) => / (?:плоскост|проекци)/.test(option))) {
    const said = ` ${norm(texts.join(' '))} `;
    const named = options.findIndex((option) => said.includes(` ${norm(option)} `));
    const count = planes(study);
    return named < 0 && count ? options.findIndex((option) => low(option).includes(count)) : named;
  }
  if (options.every((option) => /^[0-5]$/.test(option))) return gradeSaid(options, low(texts.join('\n')));
  const beginnings = toldApart(options);
  if (beginnings) {
    const said = OTHER_NAMES.reduce((text, [name, other]) => text.replace(name, other), low(texts.join('\n')));
    const named = beginnings.map((beginning) => new RegExp(WORD_START + beginning).test(said));
    return named.filter(Boolean).length === 1 ? named.indexOf(true) : -1;
  }
  if (!options.every((option) => /контраст|усилен/i.test(option))) return -1;
  const given = contrast(texts, study);
  // «Отсроченное контрастирование не выполнялось», or what it showed
  if (!options.every((option) => /^(?:без|со?) /i.test(option)))
    return options.findIndex((option) =>
      / не выполн/.test(option) ? given === 'without' : given === 'with' && toldBy(study, option, true),
    );
  return options.findIndex((option) => {
    if (!given || /^без/i.test(option) !== (given === 'without')) return false;
    // Dynamic contrast is more than the words «с контрастом» say.
    return (
      !/динамич/i.test(option) ||
      /динамич|dynamic|dce/i.test([...texts, ...study.series.map(({ desc }) => desc)].join(' '))
    );
  });
}
