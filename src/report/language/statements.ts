// no-i18n-file: spoken Russian
/**
 * Where one statement ends and the next begins when neither a pause nor a mark tells it: «печень увеличена селезёнка не
 * изменена в желчном пузыре конкремент 8 мм» holds three.
 */
import { memoizeByText } from '../../base/memoizeByText.ts';
import { low } from '../../base/wordEdges.ts';
import { timeSlicer } from '../../base/yielding.ts';
import { saysCorrection } from './corrections.ts';
import { claimsIn } from './denials/claims.ts';
import { namesFinding } from './denials/findings.ts';
import { liesIn, placesIn } from './denials/places.ts';
import { factLevels, factText } from './factText.ts';
import { dNum } from './numbers.ts';
import { withHyphens } from './spelling.ts';
import { foundInEach, isLevelWithSize, saidOfEach, withSameFinding } from './unsaidWords.ts';
import {
  ADJECTIVE,
  ADVERB,
  beginsPredicate,
  fitsNoun,
  isManner,
  isSingular,
  isVerb,
  OF_NOUN,
  PREDICATE,
  PREPOSITION,
  QUALITY,
  subjectLength,
} from './wordForms.ts';

const PLACE_PREPOSITION = /^(?:во?|на|по|у|под|над|около|вокруг|вдоль|между)$/;
/** «Латеральный цел», «левый без особенностей» */
const SIDE_ADJECTIVE =
  /^(?:лев|прав|латеральн|медиальн|внутренн|наружн|передн|задн|верхн|нижн)(?:ый|ий|[ая]я|[ое]е|[ыи]е)$/;
const REST = /^(?:остальн(?:ой|ая|ое|ые)|прочее|прочие|в остальном)(?= )/;

/** Nothing can follow these in a statement but where or how large. */
const SAID =
  /(?:^| )(?:без (?:[а-я]+ )?(?:особенностей|изменений|патологии)|(?:в |пределах )норм[еы]|норма|(?:патологии|изменений|особенностей) (?:нет|не (?:выявл|определ|обнаруж|отмеч)[а-я]+)|(?:правильн|обычн)[а-я]+ (?:[а-я]+ )?(?:формы|размеров|строения|структуры|толщины|калибра|положения|сигнала)|соответству[ею]т возрасту|по средней линии|(?:[а-я]+|\d) (?:степени|стадии|типа))$/;
const NOT_FOUND = '(?:нет|не (?:выявл|определ|обнаруж|визуализ|отмеч|найден)[а-я]*)';
const DENIED = new RegExp(`(?:^| )${NOT_FOUND}$`);
/** «Очагов нет», «свободной жидкости не выявлено» */
const DENIAL = new RegExp(
  `^((?:[а-я]+(?:[оеё]в|ей|ого|[ыи]х|[ое]й|ий|[а-я]) (?:и )?){1,3})(?:(?:в|на) [а-я]+ (?:[а-я]+ )?)?${NOT_FOUND}(?= |$)`,
);
/** «Не увеличена без узлов» */
const WITHOUT = /(?:^| )без [а-я]+$/;
const SIZE = /\d ?(?:мм|мс|см|мл|%|°|hu)(?: (?:справа|слева|влево|вправо)(?: \d+)?)?$/;
const SIDE =
  /(?:^| )(?:справа|слева|влево|вправо|вверх|вниз|кверху|книзу|кпереди|кзади|с (?:обеих|двух) сторон|билатерально|на (?:треть|половину|четверть|две трети))$/;
/** «Расширен, КДО 210 мл, ФВ 35 %» */
const VALUE = /^(?:фв|кдо|ксо|кти|мжп|[тt][12]) (?:[а-я]+ )?\d/;
/** «Образование 38 мм, вероятно невринома» */
const GUESS = /^(?:вероятн(?:о|ее)|возможно|предположительно|по-?видимому|видимо)$/;
const DIRECTION = /^(?:вперед|назад|кнаружи|кнутри|влево|вправо|вверх|вниз|кверху|книзу|кпереди|кзади)$/;
const AWAITS_SUBJECT =
  /^(?:определя|выявля|выявлен|визуализиру|отмеча|отмечен|обнаруж|наблюда|регистриру|виден|видн|име)[а-я]*$/;
const AWAITS_OBJECT = /(?:^| )(?!отсутству)(?<!не )[а-я]{3,}(?:[аяу]ет|[уая]ют)$/;
/** What every organ has: it is told of the one that was named. */
const ATTRIBUTES =
  '(?:наружные |внутренние )?(?:контуры?|структура|сигнал|целостность|сократимость|стенк[аи]|размеры?|границы|содержимое|паренхима|просвет|плотность|(?:правая|левая) доля)';
export const ATTRIBUTE = new RegExp(`^${ATTRIBUTES} `);
const ATTRIBUTE_SAID = new RegExp(`(?:^| )${ATTRIBUTES} (?:не |[а-я]+о )?[а-я]+(?:[ыи]й|[ая]я|[ое]е|[ыи]е)$`);

const join = (words: readonly string[]): string => words.join(' ');
const levelsOf = (text: string): string[] => factLevels(factText(text));
const whereOf = (text: string): string[] => [...placesIn(text), ...levelsOf(text)];
const says = (text: string): boolean => SAID.test(text) || SIZE.test(factText(text)) || claimsIn(text).length > 0;
const isPredicated = (words: readonly string[]): boolean =>
  words.slice(0, 4).some((word) => PREDICATE.test(word) || word === 'без');

/** "firmly": nothing can go on with the last word; "loosely": it is a noun that may still have an attribute. */
function completeness(words: readonly string[]): 'firmly' | 'loosely' | '' {
  const text = join(words);
  if (/ (?:на|в|по) об(?:а|е|оих|еих)$/.test(text)) return '';
  if (/^на фоне(?: [а-я]+){0,2}$|^(?:вариант|аномалия) (?:развития|строения)$/.test(text)) return '';
  // «Левый обычный»
  if (words.length === 2 && SIDE_ADJECTIVE.test(words[0]!) && /^(?:обычн|нормальн)/.test(words[1]!)) return 'firmly';
  // «Расположены субпекторально»
  const last = words.findLast((word, i) => i === 0 || !isManner(word))!;
  // «Остеохондроз, грыжа диска»
  if (words.length === 1)
    return namesFinding(last) && isSingular(last) && !/(?:[уюеия]ет|[ыи]х)$/.test(last) ? 'loosely' : '';
  if (last.endsWith(':') || !says(text)) return '';
  if (SAID.test(text) || (DENIED.test(text) && namesFinding(text))) return 'firmly';
  if (WITHOUT.test(text) && claimsIn(text).some(({ denied }) => denied.size > 0)) return 'firmly';
  if (SIZE.test(factText(text)) || SIDE.test(text) || ATTRIBUTE_SAID.test(text)) return 'firmly';
  // «Грыжа сужает» still waits for what it narrows.
  if (AWAITS_OBJECT.test(text)) return '';
  if (PREDICATE.test(last) && !ADVERB.test(last) && (!namesFinding(last) || QUALITY.test(last))) {
    // «В правой доле расширены» still waits for what is dilated, and «в почке выявлена» for what was found.
    const start = words.findIndex((word) => !/^с(?:прав|лев)а$/.test(word));
    const hasSubject =
      subjectLength(words.slice(start).filter((word) => !isManner(word))) > 0 || ADJECTIVE.test(words[start] ?? '');
    return AWAITS_SUBJECT.test(last) || (!hasSubject && !namesFinding(text)) ? '' : 'firmly';
  }
  const isOpen =
    [PREPOSITION, ADVERB, ADJECTIVE, OF_NOUN].some((open) => open.test(last)) || /\d$/.test(dNum(last)) || isVerb(last);
  return !isOpen && namesFinding(text) ? 'loosely' : '';
}

const OF_SEGMENT = ['spinalcanal', 'roots', 'foramina', 'flava', 'facets', 'disc', 'bone/vertebra'];

/** «Грыжа L4-L5 6 мм компрессия корешка L5»: the parts of a segment are described together with its disc. */
function isOfSameSegment(said: string, next: string): boolean {
  const levels = levelsOf(said);
  const isWithin = (one: string) => levels.some((level) => level.split('-').includes(one));
  return levels.length > 0 && liesIn(placesIn(next), OF_SEGMENT) && levelsOf(next).every(isWithin);
}

const OTHER_SIDE: [RegExp, RegExp][] = [
  [/(?:^| )с?прав/, /(?:^| )с?лев/],
  [/(?:^| )с?лев/, /(?:^| )с?прав/],
];

const namesOtherSide = (said: string, text: string): boolean =>
  OTHER_SIDE.some(([side, other]) => side.test(text) && other.test(said));

/** Whether a text speaks of another structure, level or side than what was said before. */
function isElsewhere(text: string, there: readonly string[]): boolean {
  const here = whereOf(text);
  return (
    here.length > 0 && !here.some((place) => there.includes(place)) && !liesIn(here, there) && !liesIn(there, here)
  );
}

/** What was said, and the words behind it that may begin another statement. */
interface Turn {
  said: string;
  words: readonly string[];
  next: string;
  /** Nothing can go on with the last word that was said. */
  isFirm: boolean;
}

const OTHER_SUBJECTS: ((turn: Turn) => boolean)[] = [
  // «Остальные пазухи чистые»
  ({ next }) => REST.test(next),
  // «Очагов нет»
  ({ next, isFirm }) => {
    const denied = isFirm ? DENIAL.exec(next)?.[1] : undefined;
    return denied !== undefined && claimsIn(`${denied}нет`).some((claim) => claim.denied.size > 0);
  },
  // «Левый без особенностей», «латеральный цел»
  ({ words: [first, second], isFirm }) =>
    SIDE_ADJECTIVE.test(first!) &&
    (beginsPredicate(second) || /^(?:обычн|нормальн)/.test(second ?? '')) &&
    (isFirm || PREDICATE.test(second!)),
  // «Синовит справа без патологии» has two sides.
  ({ next }) => /^с(?:прав|лев)а (?:без (?:патологии|особенностей|изменений)|норма|в норме)(?= |$)/.test(next),
  // «Фракция выброса 62 %»
  ({ said, next }) => SAID.test(said) && /^(?:фв|фракция выброса|кдо|ксо|мжп) /.test(next),
  // «Слева без особенностей»
  ({ said, words, isFirm }) =>
    isFirm && /^с(?:прав|лев)а (?!\d)./.test(factText(join(words))) && namesOtherSide(said, words[0]!),
];

/** «L4-L5 грыжа», or only «L4-L5 3 мм» after a hernia. */
function levelStarts({ said, words, isFirm }: Turn): boolean {
  // «Два метастаза S2 18 мм и S6 27 мм»
  if (/^(?:два|две|три|четыре|пять) /.test(said) && !levelsOf(said).some((level) => level.includes('-'))) return false;
  if (!isFirm || !levelsOf(said).length || !isElsewhere(join(words.slice(0, 4)), whereOf(said))) return false;
  return (
    claimsIn(join(words.slice(0, 7))).length > 0 ||
    [3, 4, 5].some((count) => isLevelWithSize(join(words.slice(0, count))))
  );
}

/** «В полости сустава выпот», where the place belongs to nothing that was said before. */
function placeStarts({ said, words, isFirm }: Turn): boolean {
  const there = whereOf(said);
  if (!isFirm || (there.length === 0 && !DENIED.test(said))) return false;
  return [2, 3, 4, 5].some((end) => {
    const place = join(words.slice(0, end));
    if (!isElsewhere(place, there) && !namesOtherSide(said, place)) return false;
    const subject = join(words.slice(end, end + subjectLength(words.slice(end))));
    return subject !== '' && (namesFinding(subject) || placesIn(subject).length > 0);
  });
}

function findingStarts({ said, next, isFirm }: Turn, subject: string[]): Start {
  // «Правая позвоночная артерия 2 мм, гипоплазия»
  const isOfSaid = next === join(subject) && !placesIn(next).length && !namesFinding(said) && SIZE.test(factText(said));
  if (isOfSaid && placesIn(said).length > 0) return 'goes on';
  const isNew = isSingular(subject.at(-1)!) || subject.length > 1 || (isFirm && isElsewhere(next, whereOf(said)));
  return isNew ? 'new' : isFirm ? 'goes on' : '';
}

function organStarts({ said, words, isFirm }: Turn, length: number): boolean {
  const after = words.slice(length);
  const isPlain = !ADJECTIVE.test(words[0]!);
  // «В полости перикарда нет», «киста печени прилежит к …»
  const isPlaced = whereOf(said).length > 0 || / (?:в|на|у) [а-я]+/.test(said);
  const isHeld = after[0] === 'нет' || !said.includes(' ') || !isPredicated(after) || !isPlaced;
  if (!isFirm && isPlain && isHeld) return false;
  // «Шейка матки не изменена»
  const isWhole = isPredicated(after) || DENIED.test(said) || /[ое]$/.test(words[length - 1]!);
  if (!placesIn(join(words.slice(0, isWhole ? length + 3 : length))).length) return false;
  // «Образование 5 мм головки поджелудочной железы» has no second subject.
  const saysSo = /^без$/.test(after[0]!) || PREDICATE.test(after.find((word) => !ADVERB.test(word)) ?? '');
  return !isPlain || saysSo || whereOf(said).length > 0 || DENIED.test(said);
}

/** "goes on": of the same structure, so that only a comma is missing. */
type Start = 'new' | 'goes on' | '';

function startOf(turn: Turn): Start {
  const { said, words, next, isFirm } = turn;
  // «Грыжа 8 мм влево с компрессией корешка»
  if (DIRECTION.test(words[0]!)) return '';
  const length = subjectLength(words);
  // «Матка без особенностей правый яичник», and a pause
  if (length === words.length && placesIn(next).length > 0 && !namesFinding(next)) {
    const last = said.split(' ').at(-1)!;
    // «Частично резецирован медиальный мениск»
    if (said.split(' ').every((word) => PREDICATE.test(word) || ADVERB.test(word))) return '';
    return SAID.test(said) || (isFirm && PREDICATE.test(last) && !isVerb(last)) ? 'new' : '';
  }
  // «Одна порвана, другая частично» needs what was said of the first.
  const rest = words.slice(length);
  if (isFirm && length > 0 && rest.length > 0 && rest.every((word) => ADVERB.test(word))) return 'goes on';
  const saysMore = says(next) || says(join(words.slice(0, 4))) || isPredicated(words);
  if (!saysMore && !/^[а-я ]+ на уровне /.test(next)) return '';
  if (OTHER_SUBJECTS.some((starts) => starts(turn))) return 'new';
  if (/^(?:и )?(?:на уровне )?[clst]\d/.test(factText(next))) return levelStarts(turn) ? 'new' : '';
  if (PLACE_PREPOSITION.test(words[0]!)) return placeStarts(turn) ? 'new' : '';
  const subject = words.slice(0, length);
  // «Отёк мыщелков гемартроз»
  const isLast = length === words.length && !isSingular(words.at(-1)!);
  if (!length || isLast) return '';
  // «Трансплантат ПКС разорван»
  if (!isFirm && !said.includes(' ') && !/[аеиоуыэюя]/.test(join(subject))) return '';
  if (isOfSameSegment(said, join(words.slice(0, length + 3)))) return 'goes on';
  if (namesFinding(join(subject))) return findingStarts(turn, subject);
  if (organStarts(turn, length)) return 'new';
  // «Эндометрий 8 мм фолликулы до 20 мм в правом яичнике»
  const there = whereOf(said);
  const isMeasured = /^(?:до|около|\d.*)$/.test(words[length] ?? '');
  if (isFirm && isMeasured && there.length > 0 && isElsewhere(next, there)) return 'new';
  // «…, протоки не расширены»
  return isFirm && (words[length] === 'не' || PREDICATE.test(words[length]!)) ? 'goes on' : '';
}

const rootOf = (place: string): string => place.split('/')[0]!;

/** A comma may also part what is said of one organ. */
function changesOrgan(before: readonly string[], words: readonly string[]): boolean {
  const [there, here] = [before, words.slice(0, 4)].map((part) => placesIn(join(part)).map(rootOf));
  return there!.length > 0 && here!.length > 0 && !here!.some((place) => there!.includes(place));
}

/** «Почки киста справа» names the organ first, as a heading does. */
function withColon(statement: string): string {
  const words = statement.split(/\s+/);
  const names = words.slice(0, 4).map((word) => low(word));
  const length = subjectLength(names);
  const organ = join(names.slice(0, length));
  const finding = length ? subjectLength(names.slice(length)) : 0;
  const isHeading =
    finding > 0 &&
    placesIn(organ).length > 0 &&
    !namesFinding(organ) &&
    !/^(?:печени|кости|ткани)$/.test(organ) &&
    !/(?:[:,]|ов[аоы])$/.test(organ) &&
    !SIDE_ADJECTIVE.test(names[length]!) &&
    !names.slice(length, length + finding).some((word) => QUALITY.test(word) || /(?:[уюая]ет|[ую]ют)$/.test(word)) &&
    namesFinding(join(names.slice(length, length + finding)));
  return isHeading ? `${words.slice(0, length).join(' ')}: ${words.slice(length).join(' ')}` : statement;
}

/** «Миометрий однородный», and then another structure. */
const DESCRIBED =
  /^[а-я]+ (?:(?:не)?однородн|увеличенн|уменьшенн|обычн|нормальн|утолщенн|расширенн|чист)(?:ый|ая|ое|ые)$/;
const isDescribed = (said: string, next: readonly string[]): boolean =>
  DESCRIBED.test(said) && placesIn(said).length > 0 && isElsewhere(join(next.slice(0, 2)), placesIn(said));

/** What the words at `i` are to those before them, from `start` on. */
function turnAt(words: readonly string[], start: number, i: number, isParted: boolean): Start {
  // Nobody says more in one statement.
  const [before, next] = [words.slice(Math.max(start, i - 40), i), words.slice(i, i + 40)];
  // «Гипофиз 7 мм, однородный»
  const isQuality = ADJECTIVE.test(before.at(-1)!) && !fitsNoun(before.at(-1)!, next[0]!) && before.length > 2;
  const ended =
    completeness(before) ||
    (isQuality ? completeness(before.slice(0, -1)) : '') ||
    (isDescribed(join(before), next) ? 'firmly' : '');
  // «КДО 210, КСО 130»
  if (!isParted && /^\d+$/.test(before.at(-1)!) && VALUE.test(join(next))) return 'goes on';
  if (!ended || GUESS.test(before.at(-1)!)) return '';
  // «Накапливает контраст, расширяет проход»
  if (/^накаплива/.test(before.at(-1)!) && /^контраст/.test(next[0]!)) return '';
  const isFirm = ended === 'firmly';
  if (isFirm && GUESS.test(next[0]!)) return isParted ? '' : 'goes on';
  const begins = startOf({ said: join(before), words: next, next: join(next), isFirm });
  // «Утолщены стенки» says first what they are.
  const hasSubject = before.some((word) => !PREDICATE.test(word) && !ADVERB.test(word));
  const isAttribute = isFirm && !isParted && hasSubject && ATTRIBUTE.test(join(next)) && subjectLength(next) > 0;
  if (isAttribute && !changesOrgan(before, next)) return 'goes on';
  if (begins === 'new' && (!isParted || (isFirm && changesOrgan(before, next)))) return 'new';
  const [last, first] = [before.at(-1)!, next[0]!];
  // «Корни расширены, малоструктурны»
  const isSecond =
    (QUALITY.test(first) && PREDICATE.test(last) && first.at(-1) === last.at(-1)) ||
    (ADJECTIVE.test(first) && next[1] !== undefined && !fitsNoun(first, next[1]) && !PREPOSITION.test(next[1]));
  return isAttribute || (isFirm && !isParted && (begins === 'goes on' || isSecond || VALUE.test(join(next))))
    ? 'goes on'
    : '';
}

/** The statements of one sentence, each with the words and commas that it lacks. A correction stays with what it corrects. */
export function statementsIn(sentence: string): string[] {
  if (saysCorrection(sentence)) return [sentence];
  const found = Array.from(sentence.matchAll(/[^\s,;]+/g), ({ 0: word, index }) => ({
    index,
    end: index + word.length,
  }));
  const words = found.map(({ index, end }) => low(sentence.slice(index, end)).replace(/[.!?…]+$/, ''));
  const statements: string[] = [];
  let said = '';
  let [start, from] = [0, 0];
  const add = (text: string) => {
    const whole = withSameFinding(statements.at(-1) ?? '', text);
    // «Латеральный цел в суставе выпот» is parted once its noun is known.
    statements.push(...(whole === text ? [text] : statementsIn(whole)));
  };
  for (let i = 1; i < words.length; i++) {
    const { index } = found[i]!;
    const gap = sentence.slice(found[i - 1]!.end, index);
    const turn = turnAt(words, start, i, /[,;]/.test(gap));
    if (!turn) continue;
    said += sentence.slice(from, found[i - 1]!.end);
    from = index;
    if (turn === 'goes on') said += ', ';
    else {
      add(said);
      said = '';
      start = i;
      // «Грыжи L4-L5 5 мм и L5-S1 7 мм»
      if (words[i] === 'и') from = found[i + 1]!.index;
    }
  }
  add(said + sentence.slice(from));
  return statements.flatMap(saidOfEach).flatMap(foundInEach).map(withColon);
}

/** A draft asks for the same sentences at each of its steps. */
const parted = memoizeByText((sentence) => statementsIn(sentence).join('. '));

const SENTENCE = /[^.!?;\n]+(?:\.(?=\S)[^.!?;\n]+)*/g;

/** With a full stop after each statement that lacks one. */
export const withStatementsParted = (text: string): string =>
  withHyphens(text).replace(SENTENCE, (sentence) => parted(sentence));

/** Reads a long dictation with pauses. What then asks for its statements has them at once. */
export async function readStatements(text: string): Promise<void> {
  const pause = timeSlicer();
  for (const sentence of withHyphens(text).match(SENTENCE) ?? []) {
    parted(sentence);
    await pause();
  }
}
