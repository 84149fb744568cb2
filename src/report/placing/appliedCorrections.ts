// no-i18n-file: spoken Russian
/**
 * «Киста 14 мм, простите, 17 мм» says that the cyst has 17 mm, and «разрыв подостной мышцы, ой, надостной» names another
 * muscle: the new words take the place of the last ones of their form. Where none has it, the correction stays in the text,
 * so that the doctor is asked.
 */
import type { Correction } from '../../base/records/drafts.ts';
import { low, WORD_END, WORD_START } from '../../base/wordEdges.ts';
import { CORRECTION_WORDS, withCorrectionsJoined } from '../language/corrections.ts';
import { dPlain } from '../language/forms.ts';
import { dNum, numbersOf, ORDINAL_STEMS } from '../language/numbers.ts';
import { VERTEBRA_LETTER } from '../language/segments.ts';
import { withHyphens } from '../language/spelling.ts';
import { NUMBER_WORD } from '../language/spokenSizes.ts';
import { tellsFinding } from './agreement.ts';
import { isFinding, isNamed, isNoun, isSaidAbsent, isStructure } from './learned.ts';
import { saysNormal } from './normal.ts';
import { isSideOfPair } from './wordForms.ts';

const UNIT = `(?:мм|см|мл|hu|%|°|(?:санти|милли)метр[а-яё]*|миллилитр[а-яё]*|градус[а-яё]*|процент[а-яё]*|единиц[а-яё]*)${WORD_END}`;
const NUMBER = `(?:\\d+(?:[.,]\\d+)?|${NUMBER_WORD}${WORD_END})`;
const VERTEBRA = `(?:th|[clst]|${VERTEBRA_LETTER})\\s*${NUMBER}`;
const TOKENS = new RegExp(
  [
    `(?<level>${WORD_START}${VERTEBRA}(?:\\s*[-–—]?\\s*${VERTEBRA}|[-–—]\\d\\d?)?)`,
    `(?<size>${NUMBER}(?:\\s*(?:на|до|и|[xх×*–-])?\\s*${NUMBER})*(?:\\s*${UNIT})?)`,
    `(?<side>${WORD_START}(?:справа|слева|вправо|влево|билатерально)${WORD_END})`,
    '(?<word>[a-zа-яё]+(?:-[a-zа-яё]+)*)',
  ].join('|'),
  'gi',
);

const VALUES = ['level', 'size', 'side'];

interface Token {
  /** What may take its place: the kind of value, or the ending of a word. */
  form: string;
  /** In lower case. */
  text: string;
  start: number;
  end: number;
}

const PREPOSITION = /^(?:во?|на|по|у|из|от|до|со?|под|над|за)$/;
/** Endings that one word has and another may take over. */
const FORMS: [form: string, ending: RegExp][] = [
  ['preposition', PREPOSITION],
  [
    'direction',
    /^(?:к(?:переди|зади|наружи|нутри|верху|низу)|спереди|сзади|снаружи|изнутри|внутри|сверху|снизу|вверх|вниз|внутрь|наружу)$/,
  ],
  ['adjective of a man', /[а-я]{2}(?:ый|ий)$/],
  ['adjective of a woman', /[а-я]{2}(?:ая|яя)$/],
  ['adjective of a thing', /[а-я]{2}(?:ое|ее)$/],
  ['adjective of many', /[а-я]{2}(?:ые|(?<![нтлрвс])ие)$/],
  ['-ого', /[а-я]{2}(?:ого|его)$/],
  ['-ой', /[а-я]{2}(?:ой|ей)$/],
  ['-ом', /[а-я]{2}(?:ом|ем)$/],
  ['-ых', /[а-я]{2}(?:ых|их)$/],
  ['-ую', /[а-я]{2}(?:ую|юю)$/],
  ['participle', /[а-я]{3}(?:[еая]н|т)[аоы]?$|^цел[аоы]?$/],
];
const SUBJECT = 'noun by itself';
const ORDINAL = new RegExp(`^(?:${ORDINAL_STEMS.join('|')})[а-я]{2,3}$`);
const isAnyNoun = (form: string) => form.startsWith('noun');

function formOf(word: string): string {
  // «Жира» is said of «жир».
  if (isNoun(word) && !(word.endsWith('а') && isNamed(word.slice(0, -1)))) return SUBJECT;
  if (isSideOfPair(word)) return 'side of a pair';
  if (ORDINAL.test(word)) return 'ordinal';
  const form = FORMS.find(([, ending]) => ending.test(word))?.[0];
  return (
    form ??
    `noun with ${/[ая]$|[ыи]$|[оеё]$|[ую]$/.exec(word)?.[0].replace(/[яиёю]/, (end) => ({ я: 'а', и: 'ы', ё: 'е', ю: 'у' })[end]!) ?? ''}`
  );
}

const tokensOf = (text: string): Token[] =>
  Array.from(text.matchAll(TOKENS), ({ 0: found, index, groups }) => {
    const word = low(found);
    const kind = VALUES.find((name) => groups![name] !== undefined);
    return { form: kind ?? formOf(word), text: word, start: index, end: index + found.length };
  });

const countOf = ({ text }: Token) => numbersOf(dNum(text)).length;

/** «Очаги в лобных долях, ой, желудочки расширены» names no other finding. */
const isOrganForFinding = (now: Token, was: Token): boolean => isStructure(now.text) && tellsFinding(was.text);

/** «Каверна, ой, киста», also where a noun isn't known. */
const haveSameEnding = (now: Token, was: Token): boolean =>
  [now, was].every(({ form }) => isAnyNoun(form)) && now.text.at(-1) === was.text.at(-1);

/** Whether one may take the place of the other. */
const areAlike = (now: Token, was: Token): boolean =>
  now.text === was.text ||
  ((now.form === was.form || haveSameEnding(now, was)) &&
    !isOrganForFinding(now, was) &&
    (!/level|size/.test(now.form) || countOf(now) >= countOf(was)));

/** Words `from` to `to` give way to the correction's first words; the correction goes on at `next`. */
interface Exchange {
  from: Token;
  to: Token;
  next: number;
}

/** The last words of the same forms, as many as there are: «в правой почке, нет, в левой». */
function sameForms(before: Token[], after: Token[]): Exchange | undefined {
  // «Селезёнка 150 на 60 мм, нет, 140» doesn't tell which one, and no earlier size is meant.
  const [first] = after;
  const value = VALUES.includes(first?.form ?? '') && before.findLast(({ form }) => form === first!.form);
  if (value && !areAlike(first!, value)) return undefined;
  let [best, length] = [-1, 0];
  for (let start = before.length - 1; start >= 0; start--) {
    let count = 0;
    while (after[count] && before[start + count] && areAlike(after[count]!, before[start + count]!)) count++;
    const isOther = after
      .slice(0, count)
      .some(({ text, form }, i) => text !== before[start + i]!.text && form !== 'preposition');
    if (isOther && count > length) [best, length] = [start, count];
    // «Рога латерального, ой, медиального»: the very last word is the one meant.
    if (length && best + length === before.length) break;
  }
  return length ? { from: before[best]!, to: before[best + length - 1]!, next: length } : undefined;
}

/**
 * «Мениска, ой, связки», «в верхушке, нет, в средней трети»: one noun, or one place, for another. What was spoken of
 * `earlier` may be meant instead: «киста в правой почке» · «в печени гемангиома» · «нет, в левой почке».
 */
function otherNoun(before: Token[], after: Token[], earlier: string): Exchange | undefined {
  const isPlace = after[0]?.form === 'preposition';
  const noun = after.findIndex(({ form }) => isAnyNoun(form));
  // «Киста поджелудочной, ой, селезёнки»
  const last = before.at(-1);
  if (noun === 0 && after[0]!.form !== SUBJECT && last?.form.startsWith('-')) return { from: last, to: last, next: 1 };
  const alike = before.findLastIndex(({ form }) => form === after[noun]?.form);
  const at = isPlace
    ? before.findLastIndex(({ text }) => text === after[0]!.text)
    : alike >= 0 && noun > 0
      ? alike
      : before.findLastIndex(({ form }) => isAnyNoun(form));
  // «Растяжение, ой, полный разрыв»
  const isNamed = after.slice(0, noun).every(({ form }) => /^(?:adjective|ordinal|side of|-)/.test(form));
  if (at < 0 || noun < 0 || !(isPlace || isNamed)) return undefined;
  // «Разрыв, жировая дистрофия, нет, частичный разрыв» doesn't take back the dystrophy, and «асцита нет» denies.
  const isRepeated = before.some(({ text }) => text === after[noun]!.text);
  if (!isPlace && noun > 0 && (isRepeated || isSaidAbsent(before[at]!.text))) return undefined;
  if (isPlace && tokensOf(earlier).some(({ text }) => text === after[noun]!.text)) return undefined;
  const end = isPlace ? before.findIndex(({ form }, i) => i > at && isAnyNoun(form)) : at;
  // «Ой, желудочки расширены» says something new.
  const saysMore =
    after.some(({ form }, i) => i > noun && form === 'participle') && !before.some(({ form }) => form === 'participle');
  if (!isPlace && (saysMore || isOrganForFinding(after[noun]!, before[at]!))) return undefined;
  return end < 0 ? undefined : { from: before[at]!, to: before[end]!, next: noun + 1 };
}

/** «Очаг в теменной доле, нет, очаг в мозжечке»: the noun said again stands, and what follows it is corrected. */
function behindRepeated(before: Token[], after: Token[]): [Token[], Token[]] {
  const at = before.findLastIndex(({ text, form }) => text === after[0]!.text && isAnyNoun(form));
  return at >= 0 && before[at + 1] && after[1] ? [before.slice(at + 1), after.slice(1)] : [before, after];
}

/** «Полип шейки матки, ой, полип эндометрия»: all that the noun was said of. */
function otherOwner(before: Token[], after: Token[]): Exchange | undefined {
  const lengthOf = (tokens: Token[]) => {
    const end = tokens.findIndex(({ form }) => form === 'preposition' || VALUES.includes(form));
    return end < 0 ? tokens.length : end;
  };
  const [length, next] = [lengthOf(before), lengthOf(after)];
  const areOwners = [before[0], after[0]].every((one) => one && isAnyNoun(one.form));
  return areOwners && length && next ? { from: before[0]!, to: before[length - 1]!, next } : undefined;
}

/** «Не разрыв, а тендинит» names what gives way. */
function namedIn(head: string, tokens: Token[], named = ''): Token[] {
  const at = low(head).lastIndexOf(low(named));
  const meant = tokens.filter(({ start }) => at >= 0 && start >= at && start < at + named.length);
  return meant.length ? meant : tokens;
}

/** «Желудочки расширены, нет, не расширены», and the other way round. */
function deniedAnew(before: Token[], after: Token[]): Exchange | undefined {
  const was = before.at(-1);
  const isDenied = after[0]?.text === 'не';
  const wasDenied = before.at(-2)?.text === 'не';
  if (!was || after[isDenied ? 1 : 0]?.text !== was.text || isDenied === wasDenied) return undefined;
  return { from: wasDenied ? before.at(-2)! : was, to: was, next: isDenied ? 2 : 1 };
}

const WORDS = `(?:(?:ах|а|ну|так|э+|я|нет)[\\s,]+)*(?:${CORRECTION_WORDS})${WORD_END}(?:[\\s,.!]+(?:нет|${CORRECTION_WORDS})${WORD_END})*`;
const insteadOf = (name: string) => `не\\s+(?<${name}>[^,.;]{1,40}?)[\\s,]+а\\s+`;
const TURN = new RegExp(
  `[\\s,–—-]+${WORD_START}(?:(?:(?<said>${WORDS})|(?:(?:ах|ну|так|э+)[\\s,]+)?нет${WORD_END})[\\s,.:!–—-]+(?:это\\s+|вс[её]-?таки[\\s,]+)?(?:${insteadOf('denied')})?|${insteadOf('only')})(?=\\S)`,
  'gi',
);

const SIDES: Record<string, string> = { лев: 'прав', прав: 'лев' };
const SIDE_ADJECTIVE = new RegExp(`${WORD_START}(лев|прав)(?=[а-яё]{2,3}${WORD_END})`, 'gi');

/** «Киста левой доли 12 мм, нет, справа» */
function otherSide(head: string, tail: string): { text: string; correction: Correction } | undefined {
  const now = /^с(?:лева|права)(?=\s*$)/i.exec(tail)?.[0].toLowerCase();
  const [was, ...others] = head.matchAll(SIDE_ADJECTIVE);
  const turned = was && SIDES[was[0].toLowerCase()]!;
  if (!now || !turned || others.length > 0 || !now.includes(turned)) return undefined;
  const text =
    head.slice(0, was.index) +
    (/^[А-Я]/.test(was[0]) ? turned[0]!.toUpperCase() + turned.slice(1) : turned) +
    head.slice(was.index + was[0].length);
  return { text, correction: { was: was[0], now } };
}

/**
 * «Нет» denies what stands beside it in the genitive. In «разрыв полный нет частичный» and «медиального нет латерального
 * мениска» nothing does, and one word takes the place of another.
 */
function isOtherWord(before: readonly Token[], after: readonly Token[]): boolean {
  // «Киста в печени, нет в селезёнке» doesn't tell what isn't there.
  const [first] = after;
  if (first?.form === 'preposition' && before.some(({ text }) => text === first.text))
    return ![...before, ...after].some(({ text }) => isSaidAbsent(text));
  const [was, now] = [before.at(-1), after.find(({ form }) => form !== 'preposition')];
  if (!was || was.form !== now?.form || was.text === now.text) return false;
  // «В верхней нет в нижней доле»
  if (now !== after[0] && before.at(-2)?.form !== 'preposition') return false;
  return (
    /^(?:level|size|side|adjective|participle|ordinal|direction|-)/.test(now.form) &&
    !before.some(({ text }) => isSaidAbsent(text))
  );
}

/** «Киста правой почки», but neither «кист нет» nor «не увеличена» */
const tellsAnew = (tail: string): boolean =>
  !saysNormal(tail) &&
  tokensOf(tail).some(({ text }) => isFinding(text)) &&
  !tokensOf(tail).some(({ text }) => isSaidAbsent(text));

/**
 * «Почки не изменены, нет, киста правой почки» takes back what was said of the kidneys, and nothing before it. Gives where that
 * begins; -1 where it can't be told.
 */
function takenBackFrom(head: string, tail: string): number {
  const [before, after] = [tokensOf(head), tokensOf(tail)];
  const isSame = ({ text }: Token) => text.length > 3 && after.some((one) => one.text.slice(0, 4) === text.slice(0, 4));
  const named = before.findLastIndex(isSame);
  const attributes = before
    .slice(0, Math.max(named, 0))
    .filter(({ form }) => /^(?:adjective|side of|ordinal)/.test(form));
  // «Печень обычная, правая почка …»: whose the adjective is, can't be told.
  const start = attributes.length === named ? 0 : attributes.at(-1) === before[named - 1] ? -1 : named;
  return start >= 0 && saysNormal(head.slice(before[start]!.start)) ? before[start]!.start : -1;
}

/** The same for what was said in two breaths. */
export function namesOther(said: string, next: string): boolean {
  const [before, after] = [tokensOf(said), tokensOf(next.slice(3))];
  return (
    /^нет\s/i.test(next) &&
    (isOtherWord(before, after) ||
      deniedAnew(before, after) !== undefined ||
      (tellsAnew(next.slice(3)) && takenBackFrom(said, next.slice(3)) >= 0))
  );
}

const unitOf = (size: string) => new RegExp(`${UNIT}$`, 'i').exec(size)?.[0] ?? '';

function corrected(sentence: string, earlier: string): { text: string; correction: Correction } | undefined {
  for (const { 0: turn, index, groups } of sentence.matchAll(TURN)) {
    const { said = '', only } = groups!;
    const head = sentence.slice(0, index);
    const behind = sentence.slice(index + turn.length);
    // «Разрыв связки, ой, не разрыв, растяжение»
    const [no = '', named = ''] = (said && /^не\s+([^\s,]+(?:\s[мс]м)?)[\s,]+(?=[а-яё\d])/i.exec(behind)) || [];
    const isNamed = named !== '' && ` ${low(head)} `.includes(` ${low(named)} `);
    const denied = isNamed ? named : groups!.denied;
    const tail = isNamed ? behind.slice(no.length) : behind;
    if (only && !dNum(low(head)).includes(dNum(low(only)))) continue;
    const end = tail.search(/[,;](?!\d)/);
    const [before, after] = [tokensOf(head), tokensOf(end < 0 ? tail : tail.slice(0, end))];
    if (!before.length || !after.length) continue;
    // «Кист справа нет, слева 5 мм» denies; «справа нет слева» takes back.
    const isPlain = said || only || denied || turn.startsWith(',');
    // «Нет в левой» names a value, «нет в левой почке» a place.
    const isValue = after.every(({ form }) => [...VALUES, 'preposition', 'side of a pair', 'ordinal'].includes(form));
    // «Киста 12 мм нет узел», but not «камней нет киста 3 см»
    const was = before.findLast(({ form }) => form !== 'size');
    const now = after.find(({ form }) => !form.startsWith('adjective'));
    const isOther =
      [was, now].every((one) => one?.form === SUBJECT) && ![...before, now!].some(({ text }) => isSaidAbsent(text));
    if (!isPlain && !isValue && !isOtherWord(before, after) && !isOther && !deniedAnew(before, after)) continue;
    // «Аденомиоз, то есть эндометриоз» explains.
    if (/то есть$/i.test(said) && !isValue && !isOtherWord(before, after)) continue;

    const turned = otherSide(head, tail);
    if (turned) return turned;
    if (isPlain && !denied && tellsAnew(tail)) {
      const at = takenBackFrom(head, tail);
      if (at >= 0) return { text: head.slice(0, at) + tail, correction: { was: head.slice(at), now: tail } };
      // «Печень не увеличена, ой, киста почки» takes nothing back.
      if (saysNormal(head)) continue;
    }
    const [meant, words] = behindRepeated(namedIn(head, before, denied ?? only), after);
    const isRepeated = words.length < after.length;
    const exchange =
      (isRepeated ? otherOwner(meant, words) : undefined) ??
      deniedAnew(meant, words) ??
      sameForms(meant, words) ??
      otherNoun(meant, words, earlier);
    if (!exchange) continue;
    const { from, to, next } = exchange;
    const value = words[next - 1]!;
    const unit = to.form === 'size' && !unitOf(value.text) ? unitOf(to.text) : '';
    // «14 мм, вернее 2 кисты»
    if (unit && words[next]) continue;
    const taken = head.slice(from.start, to.end);
    const given = tail.slice(words[0]!.start, value.end) + (unit && ` ${unit}`);
    const begins = from.start === 0 && /^[А-ЯЁ]/.test(taken) ? given[0]!.toUpperCase() + given.slice(1) : given;
    // «По передней стенке 23 мм, нет, по задней 32»: the size is corrected next.
    const more = words[next];
    const others = before.filter(({ start }) => start < from.start || start >= to.end);
    const isSaidAgain = others.some(({ text }) => text === more?.text);
    const goesOn = more && VALUES.includes(more.form) && !isSaidAgain && others.some((one) => areAlike(more, one));
    const rest = tail.slice(more && VALUES.includes(more.form) && isSaidAgain ? more.end : value.end);
    const text = head.slice(0, from.start) + begins + head.slice(to.end) + (goesOn ? ', нет,' : '') + rest;
    return { text: text.replace(/(?<![а-яё])в (?=втор)/gi, 'во '), correction: { was: taken, now: given } };
  }
  return undefined;
}

/** A breath between «простите» and what is said instead. */
const AWAITS_VALUE = new RegExp(`(${WORD_START}(?:${CORRECTION_WORDS})${WORD_END})[\\s,.]*\\n\\s*`, 'gi');
/** A breath between a number and its unit. */
const AWAITS_UNIT = /(?<=[\dа-яё])\s*\n\s*(?=(?:(?:милли|санти)метр|миллилитр|процент|[мс]м(?![а-яё])))/gi;
/** Two sentences and their ends. */
const LOOKS_BACK = 4;
const SENTENCE_END = /((?<!\d)\.(?!\d)|\.(?=\s|$)|[;!?\n])/;

/** Those that no later one undid. */
export function standing(fixed: readonly Correction[], text: string): Correction[] {
  const holds = (where: string, words: string) => ` ${dPlain(where)} `.includes(` ${dPlain(words)} `);
  return fixed.filter(({ now }, i) => holds(text, now) || !fixed.slice(i + 1).some((later) => holds(later.was, now)));
}

/** The text with the corrections that are plain, and what they changed. */
export function withCorrectionsApplied(said: string): { text: string; fixed: Correction[] } {
  const fixed: Correction[] = [];
  const whole = withHyphens(said).replace(AWAITS_VALUE, '$1 ').replace(AWAITS_UNIT, ' ');
  const sentences = withCorrectionsJoined(whole).split(SENTENCE_END);
  const parts = sentences.map((sentence, i) => {
    const earlier = sentences.slice(Math.max(0, i - LOOKS_BACK), i).join('');
    let now = sentence;
    for (let next = corrected(now, earlier); next; next = corrected(now, earlier)) {
      now = next.text;
      fixed.push(next.correction);
    }
    return now;
  });
  const text = fixed.length > 0 ? parts.join('') : said;
  return { text, fixed: standing(fixed, text) };
}
