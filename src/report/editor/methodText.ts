// no-i18n-file: words of Russian reports
/** What the doctor says of how the study was made takes the place of what the ready sentence says of the same. */
import { low } from '../../base/wordEdges.ts';
import { contrastSaid } from './contrast.ts';
import { exactText, isChoice, type Piece } from './markup.ts';
import { blankedOut, lettersOf, type Range, rangesOf } from './unfilled.ts';

/** With the comma that parts it from the rest. */
const phrase = (pattern: string) => new RegExp(`,\\s+${pattern}|\\s+${pattern},?`, 'gi');

/** How a ready sentence tells of what a method has beside the name of the study. */
const PLANES = phrase('в (?:(?!в )[а-яё\\d]+,? )*(?:плоскост|проекци)[а-яё]*');
const CONTRAST = phrase(
  '(?:без|со?|(?:до и )?после) (?:[а-яё]+(?:[оы]м|им|[ое]го|ия|ой) ){0,3}(?:контраст|усилени|гадолини)[а-яё]*',
);
const SEQUENCES = phrase('в режим[а-яё]* (?:(?! (?:в|без|со?|до|после) )[а-яёa-z\\d*,() -])+');

const SAYS_PLANES = /плоскост|проекци/i;
const SAYS_SEQUENCES = /режим|последовательност|(?<![а-яa-z])(?:[тt][12]|stir|flair|dwi|swi|pd)(?![а-яa-z])/i;

const MADE = /\s+выполнен[аоы]?(?![а-яё])/i;
/** With nothing behind it. */
const ONLY_MADE = new RegExp(`${MADE.source}(?=\\s*\\.)`, 'gi');

const MODALITY = /^(?:мр|кт|мскт|магнит|компьют|томогр|ангиогр|рентген)/;
const SIDE = /^(?:прав|лев)/;

const wordsIn = (text: string) => low(text).match(/[а-я]{2,}/g) ?? [];

/** «МРТ поясничного отдела в трёх плоскостях» names the study as the ready sentence does, but «МРТ колена» has no side. */
export function namesSameStudy(said: string, ready: string): boolean {
  const words = wordsIn(said);
  const isSaid = (word: string) => words.some((one) => one.startsWith(word.slice(0, 5)));
  const named = wordsIn(ready.split(MADE)[0]!).filter((word) => !MODALITY.test(word));
  return (
    words.some((word) => MODALITY.test(word)) &&
    named.some((word) => word.length > 3 && !SIDE.test(word) && isSaid(word)) &&
    named.every((word) => !SIDE.test(word) || isSaid(word))
  );
}

/**
 * The parts of a ready sentence that the doctor has told in his own words. `cuts` are out already. That something took up
 * contrast may be said anywhere in the report.
 */
export function toldOfMethod(
  pieces: readonly Piece[],
  cuts: readonly Range[],
  said: string,
  everywhere: readonly string[],
): Range[] {
  const text = lettersOf(pieces);
  const [ready, given] = [[exactText(pieces)], everywhere].map(contrastSaid);
  const told = [
    ...(SAYS_PLANES.test(said) ? [PLANES] : []),
    ...(contrastSaid([said]) || (ready && given && ready !== given) ? [CONTRAST] : []),
    ...(SAYS_SEQUENCES.test(said) ? [SEQUENCES] : []),
  ];
  const ranges = told.flatMap((ready) => rangesOf(text, ready));
  let end = 0;
  for (const piece of pieces) {
    const from = end;
    end += typeof piece === 'string' ? piece.length : 1;
    // «Выполнена в ⟨прямой проекции⟩»
    const [link = ' '] = / в $/.exec(text.slice(0, from)) ?? [];
    if (isChoice(piece) && told.some((ready) => (link + exactText([piece])).search(ready) >= 0))
      ranges.push([from - link.trimStart().length, end]);
  }
  // «Рентгенография выполнена в прямой проекции» behind «… выполнена» would say it twice.
  if (!ranges.length && !/(?:выполне|проведе)н/i.test(said.replaceAll('ё', 'е'))) return [];
  return [...ranges, ...rangesOf(blankedOut(text, [...cuts, ...ranges]), ONLY_MADE)];
}
