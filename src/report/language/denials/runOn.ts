// no-i18n-file: words of Russian reports
/**
 * Heard without marks, «тендинопатия сухожилия разрыва нет киста 12 мм» says three things. The case tells what a denial
 * takes with it: «нет» and «не выявлено» deny a genitive, and never the finding that was named before it.
 */
import { WORD_START } from '../../../base/wordEdges.ts';
import { findingWords, stateWords } from './findings.ts';
import { placesIn } from './places.ts';

const DENIAL =
  /(?<=^| )(?:нет|отсутству[а-я]+|не (?:вижу|нахожу|выявл|определ|обнаруж|найден|визуализир|отмеч|наблюд|регистрир|получен)[а-я]*)(?= |$)/g;
/** «Киста не определяется», but «кисты нет». */
const AGREES = /^(?:отсутству|не [а-я]+(?:тся|н|на|ны)$)/;
const STARTS_WITH_PLACE = /^(?:во?|на|по|под|над|у|около|между|вдоль|при|справа|слева|из) /;
const FREE_WORD = new RegExp(`${WORD_START}(?:других|иных|остальн|кроме|признак|данных)`);

const PLURAL_GENITIVE = /(?:кист|(?<!перел|надл)ом|грыж|аневризм|трещин|телеангиэктаз|ребер)$/;
const FEMININE =
  /(?:(?<!перел|надл)ом|кист|просадк|аневризм|грыж|трещин|бляшк|эмфизем|каверн)а$|(?:ц|з|ф|г|п|р|д|т|к|он)ия$/;
const AMBIGUOUS = /(?:[ыи]|ния)$/;

const ADJECTIVES = /(?:[а-я]+(?:[ое]го|[ое]й|[ыи]х) )*$/;

interface Found {
  at: number;
  word: string;
}

const findingsIn = (text: string, words: typeof findingWords): Found[] =>
  words
    .flatMap(({ pattern }) => Array.from(text.matchAll(pattern), ({ index, 0: word }) => ({ at: index, word })))
    .sort((a, b) => a.at - b.at);

/** Whether the words before a denial can't be what it denies. */
function isSubject(text: string, { at, word }: Found): boolean {
  const [before, after] = [text.slice(0, at), text.slice(at + word.length)];
  if (/(?:^| )(?:за|на) (?:[а-я]+ )?$/.test(before)) return false;
  if (FEMININE.test(word) || /ние$/.test(word)) return true;
  // «Множественные кисты», «грыжи до 5 мм»
  if (AMBIGUOUS.test(word)) return /[ыи]е $/.test(before) || /^[^.]*\d/.test(after);
  return /(?<![ое])в$|[бгдзклмнпрстфцчшщ]$/.test(word) && !PLURAL_GENITIVE.test(word);
}

const NAMES = /^(?:бек+ера|бейкера|тарлова|гоффа|банкарта|мортона|шморля)$/;
const namesOnlyPlaces = (text: string): boolean =>
  text
    .split(' ')
    .every(
      (word) =>
        !word ||
        word === 'и' ||
        NAMES.test(word) ||
        /^[а-я]+(?:ого|его|[ое]й|[ыи]х)$/.test(word) ||
        placesIn(word).length > 0,
    );

/** Where the denied words begin, behind a finding that stands. */
function denialStart(before: string, denial: string): number {
  const found = findingsIn(before, findingWords);
  const last = found.at(-1);
  const isAgreeing = last && AGREES.test(denial) && !/\d/.test(before.slice(last.at));
  const subject = found.findLast((one) => !(isAgreeing && one === last) && isSubject(before, one));
  if (!subject) return 0;
  const next = found.find(({ at }) => at >= subject.at + subject.word.length);
  // «Киста Бейкера нет», «повреждение менисков нет»: a recogniser's ending, since nothing else is denied.
  if (!next && namesOnlyPlaces(before.slice(subject.at + subject.word.length))) return 0;
  const start = next?.at ?? before.trimEnd().lastIndexOf(' ') + 1;
  return start - ADJECTIVES.exec(before.slice(0, start))![0].length;
}

const saysMore = (text: string) => findingsIn(text, findingWords).length + findingsIn(text, stateWords).length > 0;

export interface Part {
  text: string;
  /** A denial in the next part does not reach back to it. */
  closed: boolean;
}

/** The statements of a clause without commas. */
export function statementsOf(clause: string): Part[] {
  const statements: string[] = [];
  let from = 0;
  for (const { index, 0: denial } of clause.matchAll(DENIAL)) {
    if (index < from) continue;
    const before = clause.slice(from, index);
    const start = FREE_WORD.test(before) ? 0 : denialStart(before, denial);
    if (start > 0) {
      statements.push(before.slice(0, start));
      from += start;
    }
    const end = index + denial.length;
    const after = clause.slice(end + 1);
    const hasObject = findingsIn(clause.slice(from, index), findingWords).length > 0;
    const hasSubject = before.trim() !== '' && !STARTS_WITH_PLACE.test(before) && STARTS_WITH_PLACE.test(after);
    if (!(hasObject || hasSubject) || !saysMore(after)) continue;
    statements.push(clause.slice(from, end));
    from = end + 1;
  }
  return [...statements, clause.slice(from)]
    .map((text, i) => ({ text: text.trim(), closed: i < statements.length }))
    .filter(({ text }) => text);
}
