// no-i18n-file: spoken Russian
/** Where the word «заключение» begins the conclusion, and is not only spoken of. */
import { low } from '../../../base/wordEdges.ts';
import { wordStart } from '../../language/forms.ts';
import { dNum } from '../../language/numbers.ts';
import { isFinding, isNoun } from '../../placing/learned.ts';
import { wordsOf } from '../../placing/words.ts';

/** «В заключение» begins one, too, as a breath of its own. */
const HEADING = /(?<=^|[.!?;\s])(?:(?<=(?:^|\n)\s*)в )?заключение(?=[\s:.,;!?–—-]|$)/gi;
const REFERENCE = wordStart('(?:см|ср)\\.$');
const GOVERNING = wordStart(
  '(?:по|во?|на|из|для|ко?|от|до|со?|без|см|согласно|смотри|смотрите|предыдущее|прежнее|старое|коллег[а-я]*|это|его|ее|их|наше|ваше?|данное|первичное|итоговое)$',
);

/** «см. заключение» and «предыдущее заключение» speak of another one; «2 см. Заключение» does not. */
function isHeading(said: string, at: number): boolean {
  const before = said.slice(0, at).trimEnd();
  const lastWords = low(before.slice(-60));
  if (REFERENCE.test(lastWords)) return /\d\s*см\.$/.test(dNum(lastWords));
  return said.slice(before.length, at).includes('\n') || !GOVERNING.test(lastWords);
}

/** «КТ-картина пневмонии», said last, concludes without that word. */
const CONCLUDES =
  /^(?:(?:(?:м?[рс]?кт|мрт?|рентген[а-яё]*)[- ])(?:картина|признаки)|картина|изменения (?:соответству|характерн)[а-яё]+) /i;
const ADVISES = /^(?:рекоменд|показан[ао] |контроль|консультация|о )/i;
/** «Лучевой проктит» */
const isDiagnosis = (line: string): boolean => {
  const [finding = '', ...qualities] = wordsOf(line).toReversed();
  return isFinding(finding) && isNoun(finding) && qualities.every((word) => /(?:[ыио]й|ая|[ое]е)$/.test(word));
};

/** Only another diagnosis and advice may follow. */
function concludingLine(said: string): number {
  const lines = said.trimEnd().split('\n');
  const last = lines.findLastIndex((line) => !ADVISES.test(line) && !isDiagnosis(line));
  return last > 0 && CONCLUDES.test(lines[last]!) ? lines.slice(0, last).join('\n').length + 1 : -1;
}

/** The last heading, with the place where it ends. `isNamed`: only one with its word. */
export function conclusionHeading(said: string, isNamed = false): { start: number; end: number } | undefined {
  const heading = [...said.matchAll(HEADING)].findLast(({ index }) => isHeading(said, index));
  if (heading) return { start: heading.index, end: heading.index + heading[0].length };
  const start = isNamed ? -1 : concludingLine(said);
  return start < 0 ? undefined : { start, end: start };
}
