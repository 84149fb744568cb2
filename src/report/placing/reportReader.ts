// no-i18n-file: section titles
/** Reads a dictation for a report: in which of the report's sections each remark belongs. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import { low } from '../../base/wordEdges.ts';
import { inOneGo, type Steps } from '../../base/yielding.ts';
import { capitalised } from '../language/finishSentence.ts';
import { dPlain, sentencesOf } from '../language/forms.ts';
import { isFormOf } from '../language/nearWords.ts';
import { pointerIn } from './context.ts';
import { sideIn } from './contextTraits.ts';
import { isFinding, isNoun, isStructure } from './learned.ts';
import { tellsOfOther, tellsOfThing, withNameLeading } from './nameAhead.ts';
import { saysNormal } from './normal.ts';
import { type ReadRemark, withoutNorms } from './norms.ts';
import { namesOnly, namesOrgan } from './organNames.ts';
import { COMPARED, remarksIn, withLink } from './remarks.ts';
import {
  COMPARISON,
  HISTORY,
  isNamedIn,
  type KnownSection,
  namesAllLevels,
  OTHERS,
  subjectsOf,
  UNTOLD,
  WHOLE_STUDY,
} from './reportSubjects.ts';
import { type Before, sharesOf } from './shares.ts';
import { exceptFor, leavesOutVerb, levelIn, pairsIn, spineOf, withLevelNamed } from './spine.ts';
import { plainOfTemplate } from './titles.ts';
import { isAdjective, isPredicate, isPreposition } from './wordForms.ts';
import { plainWords } from './words.ts';

export interface PlacedRemark {
  text: string;
  /** -1 for none that the report has, `WHOLE_STUDY` or `UNTOLD`. */
  to: number;
}

/** Behind a section's name: «разрыв», «правый 30 мм», and a breath later «длина 168 мм», but neither «увеличена» nor «в норме» */
const standsAlone = (rest: string): boolean =>
  tellsOfThing(rest) ||
  /^\s*(?:прав|лев)(?:ый|ая|ое) /.test(rest) ||
  plainWords(rest)
    .slice(0, 1)
    .some((first) => !sideIn(first) && isNoun(first) && (isStructure(first) || /^\s*\n/.test(rest)));

/** «Прямой синус и вены Галена» names something, «канал 11 мм» says something of it. */
const isOfName = (word: string): boolean =>
  !/^\d/.test(word) && !isPredicate(word) && !isFinding(word) && (word === 'и' || !isPreposition(word));

/** What was spoken of before. */
interface Context {
  to: number;
  segment?: string;
}

export interface ReportReader {
  read(said: string, before?: Context): PlacedRemark[];
  /** The same, for a long dictation. */
  reading(said: string, before?: Context): Steps<PlacedRemark[]>;
  /** How probable each section is for a remark, the best first. */
  suits(remark: string, before?: Context): { to: number; share: number }[];
  /** The sections that a sentence names, or of whose vertebrae it speaks. */
  namedIn(sentence: string): readonly number[];
  /** For each section the pair of vertebrae that it describes. */
  segments: readonly string[];
}

/** «Канал не сужен» is told of a level, «позвоночный канал не сужен» of all. */
const OF_LEVEL = /(?<!позвоночн[а-я]+ )(?<!центральн[а-я]+ )канал/i;

/** Each has a section of its own, and may be told of one level. */
const WITHIN_SPINE = /канал|спинной мозг/i;

/** «Остальное как в прошлый раз», «остальные диски без динамики» */
const AS_BEFORE = /прошл|прежн|раньше|ранее|динамик/i;
const OTHERWISE =
  /(?<![а-яё])(?:остальное|прочее|(?:остальны|прочи)е органы(?: (?:(?:малого )?таза|брюшной полости|грудной клетки))?|в остальном(?= (?:без|по|норм)))(?![а-яё])/i;
/** «Остальные диски без грыж»: of what wasn't spoken of last. */
const REST = /(?<![а-яё])(?:остальны|прочи[ех]|(?:выше|ниже) ?(?:лежащ|расположенн|диск))/i;

/** «В клиновидной пазухе содержимое остальные воздушны» tells of more than the others. */
function tellsOfRest(text: string): boolean {
  const at = text.search(REST);
  return at >= 0 && plainWords(text.slice(0, at)).every((word) => isPreposition(word) || /^вс/.test(word));
}

/** «Выше диски нормальные» is said of those above all with a finding. */
const BEYOND = /^((?:вс[её] )?(?:выше|ниже))(?= (?:вс[её]|диски|сегменты|уровни|канал|отверстия)(?![а-яё]))/i;
/** «Спинной мозг здесь не сдавлен» keeps its name. */
const HERE = /^ (?:на этом|здесь|тут|там) /i;
/** A finding of which no section is so probable is left to the doctor. */
const PROBABLE = 0.35;
/** Else it may as well be said of what was described last. */
const SURELY = 0.9;
/** «Буллёзная средняя носовая раковина» tells of it already. */
const LONG_NAME = 4;
/** So few remarks tell little of each other. */
const TELLING = 3;
/** Nothing is less probable. */
const NEVER = 1e-6;

interface Last extends Before {
  to: number;
  /** Only the section was named, and what is there comes next. */
  isName?: boolean;
}

/** A section that was named, and what was said behind its name. */
interface Named {
  to: number;
  rest: string;
  isSure?: boolean;
}

/** What a sentence says something of, if that is one word: «мочет» in «левый мочеточник расширен» and «мочеточники не расширены» */
function subjectIn(words: readonly string[]): string {
  const [subject = '', next = ''] = words.filter((word, i) => i > 0 || !sideIn(word));
  return isStructure(subject) && (isPredicate(next) || isPreposition(next)) ? subject.slice(0, 6) : '';
}

const LIKE = /(?<![а-яё])так(?:ой|ая|ое|ие) же(?: [а-яё]+[ыои][йеях])? ([а-яё]{4,})/i;
/** «Слева такой же участок» is told where the last such one was. */
function likeOneIn(text: string, remarks: readonly ReadRemark[]): ReadRemark | undefined {
  const name = LIKE.exec(text)?.[1];
  const isSame = (word: string) => name !== undefined && isFormOf(word, low(name));
  return remarks.findLast((one) => one.to >= 0 && plainWords(one.text).some(isSame));
}

export function reportReader(sections: readonly KnownSection[]): ReportReader {
  const { subjects, discs } = subjectsOf(sections);
  const { segments, sectionOf, isAlongSpine } = spineOf(sections, discs);
  const sharesFor = sharesOf(subjects);
  const names = sections
    .flatMap(({ t, aliases = [] }, to) =>
      [t, ...aliases].map((name) => ({ name: dPlain(name), to, isTitle: name === t })),
    )
    .sort((a, b) => b.name.length - a.name.length);

  const subjectOf = ({ to }: Context): number =>
    subjects.findIndex((subject) => subject.to === to || (segments[subject.to] && segments[to]));

  const beforeIn = (before?: Context): Last | undefined =>
    before && { to: before.to, words: [], subject: subjectOf(before) };

  function suits(remark: string, before?: Context) {
    const shares = new Map<number, number>();
    sharesFor(plainWords(remark), beforeIn(before)).forEach((share, s) => {
      const to = sectionOf(subjects[s]!.to, remark, before?.segment);
      shares.set(to, (shares.get(to) ?? 0) + share);
    });
    return [...shares].map(([to, share]) => ({ to, share })).sort((a, b) => b.share - a.share);
  }

  const others = sections.findIndex(({ t }) => t === OTHERS);
  /** «Простата с кальцинатами» in a report on the abdomen: the organ tells, whatever was found there. */
  function isOfNone(words: readonly string[]): boolean {
    const head = words.findIndex((word) => !isAdjective(word));
    if (others < 0 || !namesOrgan(words[head] ?? '') || !isStructure(words[head]!)) return false;
    const text = words.join(' ');
    const isReady = sections.some(({ x = '' }) => low(x).includes(words[head]!.slice(0, 6)));
    if (isReady || namedIn(text).length > 0 || suits(text)[0]!.share > SURELY) return false;
    const named = suits(words.slice(0, head + 1).join(' '));
    return named.find(({ to }) => sections[to]?.x || to === others)?.to === others;
  }

  /** «Мочеточники не расширены» stands where the ready text says the same of them, whatever other studies have a section for. */
  function readyFor(words: readonly string[], suited: number): number {
    const subject = subjectIn(words);
    if (!subject || low(sections[suited]?.x ?? '').includes(subject)) return suited;
    const says = (sentence: string) => subjectIn(plainWords(sentence)) === subject;
    const ready = sections.findIndex(({ k, x = '' }) => !k && sentencesOf(plainOfTemplate(x)).some(says));
    return ready < 0 ? suited : ready;
  }

  /** The subject of a remark, and its section. */
  function placed(
    words: readonly string[],
    text: string,
    last: Last | undefined,
    segment: string,
    topics?: ReadonlyMap<string, number>,
  ) {
    const isThing = (word: string) =>
      isFinding(word) || (namesOrgan(word) && word !== 'органы') || (isStructure(word) && isNoun(word));
    if (OTHERWISE.test(text) && !AS_BEFORE.test(text) && !plainWords(text.replace(OTHERWISE, '')).some(isThing)) {
      // «По сравнению с маем узел вырос, остальное без изменений»
      const isCompared =
        last && (sections[last.to]?.t === COMPARISON || /^(?:по|в) сравнении /.test(last.words.join(' ')));
      return { subject: last?.subject ?? -1, to: isCompared ? last.to : WHOLE_STUDY };
    }
    const told = plainWords(text.replace(COMPARED, ''));
    const shares = sharesFor(told.some((word) => isFinding(word) || isStructure(word)) ? told : words, last, topics);
    const subject = shares.indexOf(Math.max(...shares));
    const ofSame = shares.reduce((sum, share, s) => (subjects[s]!.to === subjects[subject]!.to ? sum + share : sum), 0);
    if (isOfNone(words)) return { subject: subjectOf({ to: others }), to: others };
    const suited = ofSame > PROBABLE ? sectionOf(subjects[subject]!.to, text, segment) : UNTOLD;
    const isOfReady = suited >= 0 && !segments[suited] && (suited === others || saysNormal(text));
    const to = isOfReady ? readyFor(words, suited) : suited;
    return { subject: segments[to] ? subjectOf({ to }) : subject, to };
  }

  const namedIn = memoizeByText((sentence) => {
    const levels = pairsIn(sentence);
    const isNamed = (at: number) =>
      segments[at] ? levels.includes(segments[at]) || namesAllLevels(sentence) : isNamedIn(sections[at]!, sentence);
    return sections.flatMap(({ k }, at) => (!k && isNamed(at) ? [at] : []));
  });

  /** «Хрящ истончён» behind the kneecap's name: the ready text there tells of its cartilage, too. */
  function tellsOfPart(to: number, text: string): boolean {
    const [part = ''] = plainWords(text);
    return isStructure(part) && isNoun(part) && low(sections[to]?.x ?? '').includes(part.slice(0, 4));
  }

  /** What follows a section's name stands there, unless it names another. Conclusions resemble no description. */
  const isHeldBy = ({ to, isName }: Last, text: string): boolean =>
    sections[to]?.k === 'concl' ||
    (isName === true &&
      (segments[to] ? !pairsIn(text).length : tellsOfPart(to, text) || !namedIn(text).some((at) => at !== to)));

  /** «Показания» names nothing that is there or not. */
  const isSubject = (word: string): boolean => isStructure(word) || isFinding(word);

  /**
   * «Надпочечники · узел 12 мм», «Надпочечники: не изменены» and «Показания кашель» turn to them. «Надпочечники утолщены» keeps
   * its words.
   */
  function nameIn(said: string): Named | undefined {
    const plain = `${dPlain(said)} `;
    const named = names.find(({ name }) => plain.startsWith(`${name} `));
    if (!named) return undefined;
    const rest = said.replace(new RegExp(`^(?:[^а-яёa-z\\d]*[а-яёa-z\\d]+){${named.name.split(' ').length}}`, 'i'), '');
    // «Выпот» by itself says what is there.
    if (!/[а-яёa-z\d]/i.test(rest)) return named.isTitle && /[:.\n]|^$/.test(rest) ? { to: named.to, rest } : undefined;
    if (!named.isTitle) return undefined;
    // «Показания вывих надколенника» tells of no kneecap.
    if (!sections[named.to]!.x && !plainWords(named.name).some(isSubject)) return { to: named.to, rest, isSure: true };
    // «Печень селезёнка обычные» is a list.
    const isList = namedIn(rest).some((at) => at !== named.to);
    if (/^\s*:/.test(rest) || (!isList && !HERE.test(rest) && standsAlone(rest))) return { to: named.to, rest };
    // «Сосуды · расширены до 20 мм»
    return /^\s*\n/.test(rest) ? { to: named.to, rest: said } : undefined;
  }

  /** How surely two stretches of words speak of different things. */
  function apart(before: readonly string[], behind: readonly string[]): number {
    // «По сравнению с 2024 годом» goes on.
    if (!`${before.join(' ')} `.replace(COMPARED, '')) return 0;
    const other = sharesFor(behind);
    return -Math.log(sharesFor(before).reduce((same, share, s) => same + share * other[s]!, NEVER));
  }

  function* reading(said: string, before?: Context): Steps<PlacedRemark[]> {
    const remarks: ReadRemark[] = [];
    let last = beforeIn(before);
    let segment = before?.segment || segments[before?.to ?? -1] || '';
    let level = '';
    let isJoined = false;
    const found = yield* remarksIn(said, apart);
    for (const { words: own, start, end, isClause, isAfterBreath, told: toldOfWords, marks } of found) {
      yield;
      const around = toldOfWords();
      const named = nameIn(said.slice(start, end));
      if (named) {
        segment = segments[named.to] || segment;
        if (segments[named.to]) level = levelIn(sections[named.to]!.t) ?? level;
        last = { to: named.to, words: own, subject: subjectOf(named), isName: true };
      }
      // «Главный проток 2 мм, поджелудочная железа обычных размеров» speaks of the whole organ again.
      const isNamedAgain = named && remarks.at(-1)?.to === named.to && !/^\s*[:.\n]/.test(named.rest);
      const part = named && !isNamedAgain ? named.rest : said.slice(start, end);
      // «Тут артроз» points to nothing yet.
      const spoken = withNameLeading(part, undefined, marks);
      const heard = last ? spoken : spoken.replace(/^(?:тут|здесь) (?!же )/i, '');
      if (!heard) continue;
      const changed = sections.filter(
        (_, at) => segments[at] && remarks.some((one) => one.to === at && !saysNormal(one.text)),
      );
      const isOfLevel = level !== '' && levelIn(heard) === undefined;
      const text = withLevelNamed(heard, level, changed);
      const words = text === heard ? own : plainWords(text);
      const goesOn = last !== undefined && !remarks.at(-1)?.isNorm && leavesOutVerb(words, text, last.words);
      const isHeld = goesOn || named?.isSure || (last && isHeldBy(last, heard));
      const isRest = tellsOfRest(text) && namedIn(text).length > 0;
      const like = isHeld || namedIn(heard).length ? undefined : likeOneIn(heard, remarks);
      const place = isHeld
        ? last!
        : like
          ? { subject: subjectOf(like), to: like.to }
          : placed(
              words,
              text,
              isRest ? undefined : last,
              // «Признаков воспаления диска нет» behind the canal is told of no single level.
              segments[last?.to ?? -1] || !saysNormal(text) ? segment : '',
              found.length >= TELLING && text === heard && !COMPARED.test(text) ? around.titles : undefined,
            );
      // «Мышцы норма · сухожилия тоже»
      const saysNorm = own.at(-1) === 'норма' || (own.at(-1) === 'тоже' && remarks.at(-1)?.isNorm === true);
      const isNorm = saysNorm && own.slice(0, -1).every((word) => isOfName(word) || heard.includes(capitalised(word)));
      // What is found now doesn't belong to what was before.
      const mayBeOfLast =
        !isHeld &&
        !like &&
        !isRest &&
        place.to !== WHOLE_STUDY &&
        last &&
        last.to >= 0 &&
        text === heard &&
        sections[last.to]?.t !== HISTORY;
      const pointer = pointerIn(heard);
      // «Самый крупный в правой лобной доле» may as well be one of the foci that were told of there, «к нему» means the last one.
      const isNextToLast =
        /^н/.test(pointer ?? '') ||
        // «Канал сужен» behind the joints of L4-L5 is told of that level, but not of the joints.
        (!(
          isOfLevel &&
          !segments[last?.to ?? -1] &&
          (segments[place.to] || WITHIN_SPINE.test(sections[place.to]?.t ?? ''))
        ) &&
          around.reliance > (pointer ? -1.5 : namedIn(heard).includes(place.to) ? 2.5 : 0) &&
          !remarks.some((one) => one.to === place.to));
      // «Дуральный мешок сдавлен» behind a disc's finding: only there it tells the level.
      const tellsNoLevel =
        isOfLevel &&
        segments[last?.to ?? -1] &&
        isAlongSpine(place.to, isAfterBreath && changed.length > 1) &&
        (!saysNormal(text) || (!isAfterBreath && OF_LEVEL.test(text)));
      const { subject, to } = mayBeOfLast && (isNextToLast || tellsNoLevel) ? last! : place;
      const vertebra = levelIn(text);
      // It slips on the next one: «L4 смещён кпереди · на этом уровне диск выбухает»
      const isBelow = (_: unknown, at: number) => segments[at]!.startsWith(low(`${vertebra}-`));
      const slipped = /смещ|листез/i.test(text) ? sections.find(isBelow) : undefined;
      const other = slipped ? levelIn(slipped.t) : vertebra;
      // «Секвестр спустился за позвонок L5» is told of L4-L5 still, and so is «в дужке L5 дефект».
      const isOfDisc = other && !other.includes('-') && (segments[to] || level.split('-').includes(other));
      if (discs >= 0 && !isOfDisc) level = other ?? level;
      const isFirst = to === discs && !remarks.some((one) => one.to === to);
      const phrase = isFirst ? exceptFor(changed, text) : to === last?.to && !last.isName ? heard : text;
      const told = phrase.replace(BEYOND, (beyond) => {
        const end = changed.at(/выше/i.test(beyond) ? 0 : -1);
        return `${beyond} ${(end && levelIn(end.t)) ?? level}`.trim();
      });
      last = { to, words, subject };
      // «На этом уровне» speaks of the last finding, not of all other levels, which are normal.
      const pairs = pairsIn(text);
      // Nor does what is told next of several belong to the last of them.
      if (!saysNormal(text))
        segment = pairs.length > 1 ? '' : pairsIn(levelIn(text) ?? '').at(-1) || segments[to] || segment;
      const sentence = remarks.at(-1);
      // «Точка с запятой» that was said
      const isParted = /;\s*$/.test(said.slice(0, start));
      isJoined = (isParted || ((isClause || goesOn) && !(isJoined && isAfterBreath))) && sentence?.to === to;
      // «Правая почка · в нижней чашечке камень»
      const before = plainWords(sentence?.text ?? '');
      // «Правый локоть» in a breath of its own, told of the study
      const isApart = /\n\n$/.test(said.slice(0, start));
      const isNamed =
        !isApart &&
        sections[to]?.k !== 'concl' &&
        sentence?.to === to &&
        before.length < LONG_NAME &&
        namesOnly(before) > 0 &&
        (!isJoined || tellsOfOther(told));
      if ((isJoined || isNamed) && !isNorm && !sentence!.isNorm) {
        sentence!.text += isNamed ? `: ${told}` : `${isParted ? ';' : ','} ${withLink(part, told)}`;
        // «Диск L3-L4 выбухает на 2 мм, диск L4-L5 на 4 мм»
        sentence!.to = sectionOf(to, sentence!.text, segments[to]);
      } else remarks.push({ text: told, to, isNorm });
    }
    return withoutNorms(remarks, sections, suits);
  }

  return { read: (said, before) => inOneGo(reading(said, before)), reading, suits, namedIn, segments };
}

let latest: { key: string; reader: ReportReader } | undefined;

/** The reader of a report, made anew only for other sections. */
export function readerOf(sections: readonly KnownSection[]): ReportReader {
  const key = JSON.stringify(sections.map(({ t, k, aliases, x, off }) => [t, k, aliases, x, off]));
  if (latest?.key !== key) latest = { key, reader: reportReader(sections) };
  return latest.reader;
}
