// no-i18n-file: section titles
/** Reads a dictation for a report: in which of the report's sections each remark belongs. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import { inOneGo, type Steps } from '../../base/yielding.ts';
import { capitalised } from '../language/finishSentence.ts';
import { distinct, dPlain, sentencesOf } from '../language/forms.ts';
import { oneLevel } from '../language/levels.ts';
import { isFormOf } from '../language/nearWords.ts';
import { lacksSide, reliance } from './context.ts';
import { hasPronoun, sideIn } from './contextTraits.ts';
import { isFinding, isNoun, isSaidAbsent, isStructure } from './learned.ts';
import { withNameLeading, wordsAhead } from './nameAhead.ts';
import { saysNormal, tellsOfFinding } from './normal.ts';
import { namesOrgan } from './organNames.ts';
import { inOneSentence, remarksIn, textOf } from './remarks.ts';
import {
  isNamedIn,
  type KnownSection,
  namesAllLevels,
  OTHERS,
  subjectsOf,
  UNTOLD,
  WHOLE_STUDY,
} from './reportSubjects.ts';
import { type Before, sharesOf } from './shares.ts';
import { leavesOutVerb, pairsIn, spineOf } from './spine.ts';
import { plainOfTemplate } from './titles.ts';
import { isAdjective, isOblique, isPredicate, isPreposition, OF_PLACE } from './wordForms.ts';
import { plainWords } from './words.ts';

export interface PlacedRemark {
  text: string;
  /** -1 for none that the report has, `WHOLE_STUDY` or `UNTOLD`. */
  to: number;
}

interface ReadRemark extends PlacedRemark {
  /** «Почки норма» */
  isNorm: boolean;
}

/** Behind a section's name: «стенка 3 мм», «слева киста» and «в верхней трети киста», but neither «увеличена» nor «в норме» */
function standsAlone(words: readonly string[]): boolean {
  const first = words.find((word) => !/^(?:справа|слева)$/.test(word)) ?? '';
  const isAdverb = /[^и]о$/.test(first);
  const isThing = !isAdverb && !isAdjective(first) && (isFinding(first) || (isStructure(first) && isNoun(first)));
  if (isThing || /^(?:прав|лев)(?:ый|ая|ое)$/.test(first)) return true;
  const at = words.findIndex((word) => isFinding(word) || isPredicate(word));
  return (
    OF_PLACE.test(first) && isFinding(words[at] ?? '') && !isPreposition(words[at - 1]!) && !isOblique(words[at - 1]!)
  );
}

/** A breath behind it also «длина 168 мм». */
const beginsAnew = (words: readonly string[]): boolean =>
  isNoun(words.find((word) => !/^(?:справа|слева)$/.test(word)) ?? '') || standsAlone(words);

/** «Связки · передняя связка разорвана»: a name that is said again, before anything is said of it, only leads there. */
function onlyLeads(name: readonly string[], next: readonly string[]): boolean {
  const [first = ''] = next;
  if (!first || name.length > 1) return first !== '' && name.every((word, i) => word === next[i]);
  const again = next.findIndex((word) => isFormOf(word, name[0]!));
  const isApart = isPreposition(first) || isAdjective(first) || isNoun(first) || again === 0;
  return again >= 0 && isApart && !next.slice(0, again).some((word) => /^\d/.test(word) || isPredicate(word));
}

/** «Прямой синус и вены Галена» names something, «канал 11 мм» says something of it. */
const isOfName = (word: string): boolean =>
  !/^\d/.test(word) && !isPredicate(word) && !isFinding(word) && (word === 'и' || !isPreposition(word));

/** «Правая почка», before anything is said of it, but not «перикард обычный» */
export function onlyNames(text: string): boolean {
  const words = plainWords(text);
  const isName = (word: string) => namesOrgan(word) || (isStructure(word) && isNoun(word));
  return isName(words.at(-1) ?? '') && words.every((word) => isName(word) || isAdjective(word));
}

/** What something is said of: «киста», «кровоизлияний нет» */
const isThing = (word: string): boolean => isFinding(word) || isSaidAbsent(word);
const beginsWithThing = (words: readonly string[]): boolean =>
  isThing(words.find((word) => isPredicate(word) || isThing(word)) ?? '');

/** «Плевра · справа жидкость», «голова · кровоизлияний нет»: of the one that was named. */
function withNameApart(said: string): string {
  const [, name = '', rest = ''] = /^([^\n]+)\n(.+)$/s.exec(said) ?? [];
  const next = plainWords(rest);
  const isApart = beginsAnew(next) || /^с(?:лева|права) /.test(rest) || (next.includes('нет') && beginsWithThing(next));
  return name && onlyNames(name) && isApart ? `${textOf(name)}: ${textOf(rest)}` : withNameLeading(said);
}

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

/** «По сравнению с МРТ от 3 июня 2024 года миома выросла» speaks of the uterus. */
const COMPARED = /^(?:по|в) сравнени[юи] .*?\d{4}(?: год[а-я]+)? /i;

/** «Остальное как в прошлый раз», «остальные диски без динамики» */
const AS_BEFORE = /прошл|прежн|раньше|ранее|динамик/i;
const OTHERWISE = /(?<![а-яё])(?:остальное|прочее|в остальном(?= (?:без|по|норм)))(?![а-яё])/i;
/** «Остальные диски без грыж»: of what wasn't spoken of. */
const REST =
  /(?<![а-яё])(?:остальн[а-яё]+ (?=[а-яё])|проч(?:ие|их) |(?:выше|ниже) ?(?:лежащ|расположенн|(?:все )?диск))/i;

const THIS_LEVEL = /(?<![а-яё])(?:на этом(?: же)? уровне|здесь|тут)(?: же)?(?![а-яё])/i;
const LEVEL = /(?<!кореш[а-я]+ |[a-zа-яё\d-])(?:Th|[CLS])\d\d?(?:-(?:Th|[CLS])?\d\d?)?(?!\d)/g;
/** The level that a text speaks of: the last pair of vertebrae, or the only one; empty for several. */
function levelIn(text: string): string | undefined {
  const levels = distinct(text.match(LEVEL) ?? []);
  // «L4 смещён относительно L5»
  const both = levels.join('-');
  return (
    levels.findLast((level) => level.includes('-')) ?? (oneLevel(both) ? both : levels.length > 1 ? '' : levels[0])
  );
}

/** Not «в остальных отделах печени», which may stand beside a finding in another part of it. */
const ALL_OTHERS =
  /^(?:(?:все )?(?:остальные|прочие)|(?:выше|ниже) ?(?:лежащие|расположенные|(?:все )?диски)|(?:на|в) остальных (?:уровн|сегмент))/i;

/** A finding of which no section is so probable is left to the doctor. */
const PROBABLE = 0.35;
const LIKELY = 0.1;
const POSSIBLE = 0.01;
/** Else it may as well be said of what was described last. */
const SURELY = 0.9;
/** What names nothing belongs to what was described last, unless it is so probable elsewhere. */
const RATHER = 0.5;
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

export function reportReader(sections: readonly KnownSection[]): ReportReader {
  const { subjects, discs } = subjectsOf(sections);
  const { segments, sectionOf } = spineOf(sections, discs);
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
    if (namedIn(text).length > 0 || suits(text)[0]!.share > SURELY) return false;
    const named = suits(words.slice(0, head + 1).join(' '));
    return named.find(({ to }) => sections[to]?.x || to === others)?.to === others;
  }

  /** The subject of a remark, and its section. */
  function placed(
    words: readonly string[],
    text: string,
    last: Last | undefined,
    segment: string,
    isClause: boolean,
    isSameBreath = false,
  ) {
    const isThing = (word: string) => isFinding(word) || namesOrgan(word) || (isStructure(word) && isNoun(word));
    if (OTHERWISE.test(text) && !AS_BEFORE.test(text) && !words.some(isThing))
      return { subject: last?.subject ?? -1, to: WHOLE_STUDY };
    const told = plainWords(text.replace(COMPARED, ''));
    const isCompared = COMPARED.test(text) && told.some((word) => isFinding(word) || isStructure(word));
    const shares = sharesFor(isCompared ? told : words, last);
    const subject = shares.indexOf(Math.max(...shares));
    // In one sentence with a level the canal and the roots are those of that level, and so is what was found in one breath.
    const isGoingOn = isClause ? POSSIBLE : isSameBreath && !saysNormal(text) ? LIKELY : 1;
    const isOfLevel = last && shares[last.subject]! > isGoingOn;
    if (last && segments[last.to] && !pairsIn(text).length && isOfLevel) return last;
    const ofSame = shares.reduce((sum, share, s) => (subjects[s]!.to === subjects[subject]!.to ? sum + share : sum), 0);
    // «Желудочек 6 мм · норма для возраста»
    const isElsewhere = ofSame > (subjects[subject]!.to === WHOLE_STUDY ? SURELY : RATHER);
    if (last && !isElsewhere && !words.some(isThing)) return last;
    if (isOfNone(words)) return { subject: subjectOf({ to: others }), to: others };
    const isTold = ofSame > PROBABLE || saysNormal(text);
    const to = isTold ? sectionOf(subjects[subject]!.to, text, segment) : UNTOLD;
    return { subject: segments[to] ? subjectOf({ to }) : subject, to };
  }

  const namedIn = memoizeByText((sentence) => {
    const levels = pairsIn(sentence);
    const isNamed = (at: number) =>
      segments[at] ? levels.includes(segments[at]) || namesAllLevels(sentence) : isNamedIn(sections[at]!, sentence);
    return sections.flatMap(({ k }, at) => (!k && isNamed(at) ? [at] : []));
  });

  /** What follows a section's name stands there, unless it names another. Conclusions resemble no description. */
  const isHeldBy = ({ to, isName }: Last, text: string): boolean =>
    sections[to]?.k === 'concl' || (isName === true && !namedIn(text).some((at) => at !== to));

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
    const next = plainWords(rest);
    // «Выпот» by itself says what is there. «Передняя связка задняя связка целы» goes on in the same breath.
    if (!next.length) return named.isTitle && /[:.\n]|^$/.test(rest) ? { to: named.to, rest } : undefined;
    // «Показания вывих надколенника» tells of no kneecap.
    if (named.isTitle && !sections[named.to]!.x && !plainWords(named.name).some(isSubject))
      return { to: named.to, rest, isSure: true };
    // «Печень селезёнка обычные» is a list.
    const isList =
      namedIn(rest).some((at) => at !== named.to) ||
      names.some(({ name }) => `${dPlain(rest)} `.startsWith(`${name} `));
    const isAlone = /^\s*[:\n]/.test(rest);
    const isApartByBreath = /^\s*\n/.test(rest) && beginsAnew(next);
    const isApart = standsAlone(next) || wordsAhead(said) === plainWords(named.name).length;
    if (named.isTitle && (isApartByBreath || (!isAlone && !isList && isApart))) return { to: named.to, rest };
    if (!named.isTitle || !isAlone) return undefined;
    return { to: named.to, rest: rest.startsWith(':') || beginsWithThing(next) ? rest : said };
  }

  /** «Связки · передняя связка разорвана» turns to the section of these. `after`: what was said next. */
  function leadsTo(said: string, after: string): Named | undefined {
    const words = plainWords(said);
    const length =
      words.slice(0, 3).findIndex((word) => isStructure(word) && !isAdjective(word) && !isOblique(word)) + 1;
    const name = words.slice(0, length);
    const next = words.length > length ? words.slice(length) : plainWords(after.split('\n', 1)[0]!);
    if (!length || !onlyLeads(name, next)) return undefined;
    const rest = said.replace(new RegExp(`^(?:[^а-яёa-z\\d]*[а-яёa-z\\d]+){${length}}`, 'i'), '');
    const called = sections.flatMap(({ t, k }, to) =>
      !k && name.every((word) => plainWords(t).includes(word)) ? to : [],
    );
    const named = namedIn(next.join(' '));
    return { to: called.find((at) => named.includes(at)) ?? called[0] ?? WHOLE_STUDY, rest };
  }

  /** How surely two stretches of words speak of different things. */
  function apart(before: readonly string[], behind: readonly string[]): number {
    // «По сравнению с 2024 годом» goes on.
    if (!`${before.join(' ')} `.replace(COMPARED, '')) return 0;
    const other = sharesFor(behind);
    return -Math.log(sharesFor(before).reduce((same, share, s) => same + share * other[s]!, NEVER));
  }

  const isNormalBefore = (at: number): boolean => {
    const sentences = sentencesOf(plainOfTemplate(sections[at]?.x ?? ''));
    return sentences.length > 0 && !sentences.some(tellsOfFinding);
  };

  /** Whether the ready text says already that it is normal, there and in the other sections that are named. */
  function isReady(place: number, text: string, told: readonly PlacedRemark[]): boolean {
    const isTold = (at: number) => told.some(({ to }) => to === at);
    const others = [place, ...namedIn(text)].filter((at) => !isTold(at));
    return others.includes(place) && others.every(isNormalBefore);
  }

  /** «Остальные суставы обычные» stands with what was told of joints, else the ready text of the others says it. */
  function placeOfRest(words: readonly string[], text: string, segment: string, told: readonly PlacedRemark[]) {
    const place = placed(words, text, undefined, segment, false);
    // A hernia takes what the ready text says of height, signal and canal.
    if (ALL_OTHERS.test(text) && !/\d|высот|сигнал|канал|мешок/.test(text) && isReady(place.to, text, told))
      return { ...place, to: WHOLE_STUDY };
    if (place.to !== WHOLE_STUDY) return place;
    const isTold = (at: number) => !segments[at] && told.some(({ to }) => to === at);
    return { ...place, to: namedIn(text).find(isTold) ?? WHOLE_STUDY };
  }

  /** «Почки норма» is what their ready text says, as long as that stands. */
  function withNorms(remarks: readonly ReadRemark[]): PlacedRemark[] {
    const others = remarks.filter(({ isNorm }) => !isNorm);
    return remarks.map(({ text, to, isNorm }) => {
      if (!isNorm || to < 0) return { text, to };
      const isTold = isReady(to, text, others);
      return isTold ? { text, to: WHOLE_STUDY } : { text: text.replace(/ (?:норма|тоже)$/, ' без особенностей'), to };
    });
  }

  function* reading(said: string, before?: Context): Steps<PlacedRemark[]> {
    const remarks: ReadRemark[] = [];
    let last = beforeIn(before);
    let segment = before?.segment || segments[before?.to ?? -1] || '';
    let level = '';
    let isJoined = false;
    let side = '';
    const isTyped = /,(?!\d)/.test(said);
    const earlier: (readonly string[])[] = [];
    for (const { words: own, start, end, isClause, isAfterBreath } of yield* remarksIn(said, apart)) {
      yield;
      const named = nameIn(said.slice(start, end)) ?? leadsTo(said.slice(start, end), said.slice(end));
      if (named) {
        segment = segments[named.to] || segment;
        if (segments[named.to]) level = levelIn(sections[named.to]!.t) ?? level;
        last = { to: named.to, words: own, subject: subjectOf(named), isName: true };
      }
      const heard = withNameApart(named?.rest ?? said.slice(start, end));
      if (!heard) continue;
      // In its own section it has to name the level.
      const isOfLevel = level !== '' && levelIn(heard) === undefined;
      const text = isOfLevel ? heard.replace(THIS_LEVEL, `на уровне ${level}`) : heard;
      const words = text === heard ? own : plainWords(text);
      const goesOn = last !== undefined && !remarks.at(-1)?.isNorm && leavesOutVerb(words, text, last.words);
      const isHeld = goesOn || named?.isSure || (last && isHeldBy(last, text));
      const isNeeded = earlier.length ? reliance(earlier, own) : 0;
      // Behind a single remark that tells too little of going on.
      if (last && earlier.length > 1) last = { ...last, isNeeded };
      const place = isHeld ? last! : placed(words, text, last, segment, isClause, !isAfterBreath);
      const isOfOthers = REST.test(text) && !pairsIn(text).length && (words.some(namesOrgan) || namesAllLevels(text));
      const isRest = !isHeld && isOfOthers && !AS_BEFORE.test(text) && saysNormal(text);
      // «Мышцы норма · сухожилия тоже»
      const saysNorm = own.at(-1) === 'норма' || (own.at(-1) === 'тоже' && remarks.at(-1)?.isNorm === true);
      const isNorm = saysNorm && own.slice(0, -1).every((word) => isOfName(word) || heard.includes(capitalised(word)));
      // «Самый крупный в правой лобной доле» may as well be one of the foci that were told of there.
      const isApart = place.to !== last?.to && (hasPronoun(words) || !remarks.some((one) => one.to === place.to));
      const isOfLast = !isHeld && last && last.to >= 0 && isApart && text === heard && isNeeded > 1;
      const { subject, to } = isRest ? placeOfRest(words, text, segment, remarks) : isOfLast ? last! : place;
      earlier.push(words);
      if (discs >= 0) level = levelIn(text) ?? level;
      // «Слева рёбра целы, лёгкое чистое»: the side goes with what stands in another section.
      const isMoved = !isAfterBreath && side && to !== last?.to && lacksSide(words);
      // «Сегмент L3-L4 · артроз дугоотростчатых суставов»
      const losesLevel = isOfLevel && text === heard && last?.isName && segments[last.to] && to !== last.to;
      const whole = losesLevel && to >= 0 && !saysNormal(text) ? `${text} на уровне ${level}` : text;
      const told = isMoved ? `${side} ${whole}` : to === last?.to && !last.isName ? heard : whole;
      const sides = distinct(own.flatMap((word) => sideIn(word) ?? []));
      if (isAfterBreath || sides.length) side = sides.length === 1 && /^с(?:лева|права)$/.test(own[0]!) ? own[0]! : '';
      last = { to, words, subject };
      // «На этом уровне» speaks of the last finding, not of all other levels, which are normal.
      if (!saysNormal(text)) segment = pairsIn(levelIn(text) ?? '').at(-1) || segments[to] || segment;
      const sentence = remarks.at(-1);
      // A sentence of two clauses ends with the breath.
      const leads = /^[^,]+:/.test(heard);
      isJoined = (isClause || goesOn) && !leads && sentence?.to === to && !(isJoined && isAfterBreath);
      if (isJoined && !isNorm && !sentence!.isNorm)
        sentence!.text = isTyped ? `${sentence!.text}, ${told}` : inOneSentence(sentence!.text, told);
      else remarks.push({ text: told, to, isNorm });
    }
    return withNorms(remarks);
  }

  return { read: (said, before) => inOneGo(reading(said, before)), reading, suits, namedIn, segments };
}

let latest: { key: string; reader: ReportReader } | undefined;

/** The reader of a report, made anew only for other sections. */
export function readerOf(sections: readonly KnownSection[]): ReportReader {
  const key = JSON.stringify(sections.map(({ t, k, aliases, x }) => [t, k, aliases, x]));
  if (latest?.key !== key) latest = { key, reader: reportReader(sections) };
  return latest.reader;
}
