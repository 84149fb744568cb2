// no-i18n-file: spoken Russian
/**
 * «Посчитай объём» says in the report what follows from the sizes that were told. The request stands in the dictation until the
 * report is written, so that the answer follows its sizes.
 */
import { low, WORD_START, wholeWord } from '../../base/wordEdges.ts';
import { decimals } from '../../kit/wording/numbers.ts';
import { isFormOf } from '../language/nearWords.ts';
import { UNIT } from '../language/units.ts';
import { isFinding, isNoun, isStructure } from '../placing/learned.ts';
import { isAdjective, isOblique, isPredicate, isPreposition } from '../placing/wordForms.ts';

/** Stands for a size that the doctor asked for before he measured it: «выпот ___ мм». */
export const gapFor = (unit: ' мм' | '°'): string => `___${unit}`;
/** Not «врач ______», which is filled in by hand. */
export const lacksSize = (text: string): boolean => /(?<!_)___(?:\sмм|°)/.test(text);

/** Characters for private use, each of which stands for an answer until the remarks are read. */
const MARKS = '\\ue000-\\uf8ff';
const FIRST_MARK = 0xe000;

const NUMBER = '\\d+(?:[.,]\\d+)?';
const AXIS = '(?:дли|шири|толщи|высо|передне|попереч|вертик|продол|размер)[а-яё-]* ';
const BETWEEN = `(?:\\s?[мс]м)?,?\\s?(?:на |[×хx]\\s?|и |(?:и )?(?:${AXIS})+)`;
/** One, or several of one thing: «34 на 20 мм», «высотой 34 мм шириной 27». Without a unit only where nothing else is counted. */
const SIZE = new RegExp(
  `(?<![\\d.,a-zа-яё])${NUMBER}(?:${BETWEEN}${NUMBER})*(?:\\s?[мс]м(?![а-яё²³])|(?=\\s?(?:[.,\\n${MARKS}]|$)|\\s(?:а|и|но|(?:лев|прав)[а-яё]+|с(?:лева|права|зади|переди)|выше|ниже|здесь|был[аои]?|раньше|ранее|сейчас|теперь)(?![а-яё])))`,
  'gi',
);
const FORMER = wholeWord(
  'был[аои]?|раньше|ранее|прошл[а-я]+|прежн[а-я]+|предыдущ[а-я]+|назад|вчера|до [а-я ]{0,9}(?:лечения|операции|терапии|химии)|исходн[а-я]+|в (?:янва|февра|мар|апре|ма|ию|авгус|сентяб|октяб|нояб|декаб)[нлтбр]*[ея]',
  'i',
);

interface Size {
  /** In millimetres. */
  sides: number[];
  unit: 'мм' | 'см';
  /** What was said on its line since the size before. */
  words: string;
  isFormer: boolean;
  end: number;
}

/** A number without a unit has that of the next, or else of the last. */
function sizesIn(said: string): Size[] {
  const found = [...said.matchAll(SIZE)];
  const units = found.map(([text]) => Array.from(text.matchAll(/([мс])м/gi), ([, unit]) => low(unit!)));
  return found.map(({ 0: text, index }, i) => {
    const last = found[i - 1];
    const from = Math.max(last ? last.index + last[0].length : 0, said.lastIndexOf('\n', index) + 1);
    const words = low(said.slice(from, index));
    const nearest = units[i]!.at(-1) ?? units.slice(i).flat()[0] ?? units.slice(0, i).flat().at(-1);
    const numbers = Array.from(text.matchAll(/(\d+(?:[.,]\d+)?)(?:\s?([мс])м)?/gi));
    const sides = numbers.map(([, number, unit], at) => {
      const own = unit ?? numbers.slice(at).find((one) => one[2])?.[2] ?? nearest;
      return Number(number!.replace(',', '.')) * (/с/i.test(own ?? '') ? 10 : 1);
    });
    const unit = nearest === 'с' ? 'см' : 'мм';
    return { sides, unit, words, isFormer: FORMER.test(words), end: index + text.length };
  });
}

interface Answer {
  text: string;
  /** Where the last size ends that it follows from. */
  end: number;
}

/** The share of an ellipsoid in the box around it. */
const ELLIPSOID = 0.52;
const volumeOf = ({ sides }: Size): number => sides.reduce((all, one) => (all * one) / 10, ELLIPSOID);

const wordsIn = (text: string): string[] => low(text).match(/[а-я]+/g) ?? [];
const names = (text: string, name: string): boolean => wordsIn(text).some((word) => isFormOf(word, name));

/** Of what was measured last in three directions, or of what the doctor names. */
function volume(said: string, asked: string): Answer | undefined {
  const sizes = sizesIn(said).filter(({ isFormer }) => !isFormer);
  const named = wordsIn(asked).filter((word) => word.length > 3 && !/^(?:объем|миллилитр|куб|сантим)/.test(word));
  const own = sizes.filter(({ words }) => named.some((name) => names(words, name)));
  const size = (own.length ? own : sizes).findLast(({ sides }) => sides.length > 1);
  if (size?.sides.length !== 3) return undefined;
  const value = volumeOf(size);
  const unit = /миллилитр|мл(?![а-яё])/i.test(asked) ? 'мл' : 'см³';
  return value > 0
    ? { text: `объём ${decimals(value, value < 1 ? 2 : value < 20 ? 1 : 0)} ${unit}`, end: size.end }
    : undefined;
}

/** «Отношение правого к левому», or of the last two sizes. */
function ratio(said: string, asked: string): Answer | undefined {
  const sizes = sizesIn(said).filter(({ sides }) => sides.length === 1);
  const sideNames = low(asked)
    .replace(/^.*отношение ?/, '')
    .split(/ к /);
  const lastTwo = sizes.slice(-2);
  const named = sideNames.map((all) =>
    wordsIn(all)
      .map((name) => sizes.findLast(({ words }) => names(words, name)))
      .find(Boolean),
  );
  // «Отношение бронха к артерии» of «бронхоэктаз 14 мм, артерия 6 мм»
  const otherThan = (size?: Size) => (size && lastTwo.includes(size) ? lastTwo.find((one) => one !== size) : undefined);
  const [one, other] =
    sideNames.length === 2 ? [named[0] ?? otherThan(named[1]), named[1] ?? otherThan(named[0])] : lastTwo;
  if (!one || !other || one === other) return undefined;
  const value = one.sides[0]! / other.sides[0]!;
  return { text: `${asked} ${decimals(value, value < 1 ? 2 : 1)}`, end: Math.max(one.end, other.end) };
}

const GROWS = /увелич|рос(?:л|т|$| )|больше|прибав|расшир|удлин|утолщ/i;
const SHRINKS = /суж|сниж|умен|меньше|сокра|прос[еа]|потер|стеноз|уплощ|компресс|сдавл|спа[лд]|укоро|истонч|ниже|уже/i;
/** What is measured, and not what it is measured of. */
const MEASURE = /^(?:размер|диаметр|просвет|высот|ширин|толщин|длин|норм|уров|с(?:лева|права)$)/;

/** The last size and the one that it is compared with: another of the same, and not «стенка 5 мм» behind «просвет 2 мм». */
function compared(said: string): [Size, Size] | undefined {
  const sizes = sizesIn(said);
  const last = sizes.at(-1);
  const before = sizes.slice(0, -1);
  const isSubject = (word: string, i: number, all: string[]) =>
    isNoun(word) &&
    (isFinding(word) || isStructure(word)) &&
    !MEASURE.test(word) &&
    !/[жш]е$/.test(word) &&
    !isPreposition(all[i - 1] ?? '');
  const subjects = wordsIn(last?.words ?? '').filter(isSubject);
  const same = before.findLast(({ words }) => subjects.some((name) => names(words, name)));
  const isPlain = !subjects.length || last?.isFormer || before.at(-1)?.isFormer;
  const other = same ?? (isPlain ? before.at(-1) : undefined);
  return last && other && [other, last];
}

const QUESTION = wholeWord(
  '(?:на |во )?сколько|насколько|(?:в )?процент(?:а|ы|ов|ах)?|(?:в )?(?:милли|санти)метр(?:а|ы|ов|ах)?|раза?',
  'gi',
);

/** «Процент сужения», «в процентах прироста» */
const ofPercent = (asked: string): string =>
  asked.replace(/(?:в )?процент(?:ах|ы)? ([а-яё]+)/i, (_, word: string) =>
    word
      .replace(/ия$/, 'ие')
      .replace(/(?<=[а-яё][зктр])а$/, '')
      .replace(/и$/, 'я'),
  );

/** «Уменьшился больший размер узла»: the subject comes first. */
function withSubjectFirst(words: string): string {
  const [first = '', ...others] = words.split(' ');
  const isOfSubject = (word: string) =>
    !/[ую]$/.test(word) && (isNoun(word) || isAdjective(word) || MEASURE.test(word) || /^объем/.test(word));
  if (isOfSubject(low(first)) || !isOfSubject(low(others[0] ?? ''))) return words;
  const end = others.findIndex((word) => isPreposition(low(word)));
  const subject = others.slice(0, end < 0 ? undefined : end);
  return [...subject, first, ...others.slice(subject.length)].join(' ');
}

/** «На сколько изменился», «динамику в процентах»: what has become of it. */
const asGrown = (words: string, hasGrown: boolean): string =>
  words
    .replace(/измен(?=[еи])/i, hasGrown ? 'увелич' : 'уменьш')
    .replace(/^(?:динамика|разница)(?= |$)/i, hasGrown ? 'увеличение' : 'уменьшение');

const amountIn = ({ unit }: Size, mm: number): string => `${decimals(unit === 'см' ? mm / 10 : mm, 1)} ${unit}`;

/** «На сколько процентов уменьшился», «сужение в процентах», «во сколько раз вырос», «разницу» */
function change(said: string, asked: string): Answer | undefined {
  const pair = compared(said);
  // «На сколько уменьшился» and «как уменьшился», but «сколько прибавилось»
  const isSaid =
    /на ?сколько|сколько раз/i.test(asked) || (!/сколько/i.test(asked) && wordsIn(asked).some(isPredicate));
  const isTimes = /сколько раз/i.test(asked);
  const isPercent = !isTimes && (/процент/i.test(asked) || !/сколько|разниц|метр/i.test(asked));
  const asks = (isSaid ? asked : ofPercent(asked)).replace(QUESTION, '').replace(/ +/g, ' ').trim();
  const isOfVolume = /объ[её]м/i.test(asks);
  if (!pair || !asks || /площад/i.test(asks)) return undefined;
  if (isOfVolume && pair.some(({ sides }) => sides.length !== 3)) return undefined;
  const [one, other] = pair.map((size) => (isOfVolume ? volumeOf(size) : Math.max(...size.sides))) as [number, number];
  const [least, most] = [Math.min(one, other), Math.max(one, other)];
  const isThen = pair.filter(({ isFormer }) => isFormer).length === 1;
  const hasGrown = pair[0].isFormer ? other > one : one > other;
  // «Посчитай потерю высоты»
  const named = isSaid ? asks : asks.replace(/^([а-яё]+)у(?= |$)/i, '$1а').replace(/^([а-яё]+)ю(?= |$)/i, '$1я');
  const words = isThen && (isSaid || isPercent) ? asGrown(named, hasGrown) : named;
  const grows = GROWS.test(words);
  const isKnown = grows || SHRINKS.test(words);
  if (!least || least === most || (isKnown ? isThen && grows !== hasGrown : isPercent || isTimes)) return undefined;
  const times = decimals(most / least, 1);
  const share = decimals((100 * (most - least)) / (grows ? least : most), 0);
  const amount = isPercent ? `${share} %` : amountIn(pair[1], most - least);
  const end = pair[1].end;
  if (!isSaid) return { text: `${words} ${amount}`, end };
  const by = isTimes ? `в ${times} ${/,|^[234]$/.test(times) ? 'раза' : 'раз'}` : `на ${amount}`;
  return { text: `${withSubjectFirst(words)} ${by}`, end };
}

function answerTo(asked: string, said: string): Answer | undefined {
  if (/процент|на ?сколько|сколько раз|разниц/i.test(asked)) return change(said, asked);
  if (/отношени/i.test(asked)) return ratio(said, asked.replace(/^индекс отношения/i, 'отношение'));
  return /объ[её]м|литр|мл(?![а-яё])|куб/i.test(asked) ? volume(said, asked) : change(said, asked);
}

const VERB = wholeWord(
  '(?<!(?<![а-яё])не )(?:[а-яё]{0,4}счита(?:й(?:те)?|е(?:шь|те))|вычисли(?:те)?|прикинь(?:те)?)(?:-?ка)?',
  'i',
);
const QUANTITY =
  '(?:на |во )?сколько|насколько|какой|каков|объ[её]м(?:чик)?|(?:в )?процент[а-яё]*|(?:в )?(?:милли)?литр[а-яё]*|мл|(?:в )?куб[а-яё]*|индекс|(?:со)?отношени[ея]|разниц[ау]';
const ASKS = wholeWord(QUANTITY, 'i');
const ASKS_CHANGE = wholeWord(`${QUANTITY}|степень|прирост|рост|сужение|снижение|уменьшение|увеличение|стеноз`, 'i');
/** What belongs to a request and not to its answer. */
const ASIDE =
  'и|а|ну|ты|вы|мне|нам|пожалуйста|сам[аи]?|будь(?:те)? (?:добр[аы]?|любезн[аы]?)|если можно|спасибо|тоже|также|ещ[её]|теперь|сразу|заодно|надо|что|как|быстро|примерно|это|там|тут|нуж(?:ен|но|на)|какой|каков|он[аои]?|его|е[её]|их|(?:у|к|в) (?:него|не[её]|ней|н[её]м|нему|них|ним)|(?:по|из) (?:этим|тр[её]м) размерам|эт(?:от|а|и|у|ого|ой|их)';
const ASIDES = wholeWord(ASIDE, 'gi');
const LEADS = new RegExp(`(?:${WORD_START}(?:${ASIDE}|селез[её]ночн[а-яё]+|общ[а-яё]+)[,\\s]+)+$`, 'i');

/** A request that was understood, as it stands in the dictation. */
const OWN = /^посчитай: (.+?)[.\s]*$/;

export interface Request {
  start: number;
  end: number;
  /** «Объём», «на сколько процентов сужен» */
  asked: string;
}

/** Where another remark begins behind a request: «посчитай объём · выпота нет». */
function endOfRequest(rest: string, told: string): number {
  const words = Array.from(rest.matchAll(/[а-яёa-z\d][^\s,.]*/gi), ({ 0: text, index }) => ({
    word: low(text),
    index,
  }));
  const first = words.findIndex(({ word }) => ASKS_CHANGE.test(word));
  const isQuestion = /сколько/i.test(rest);
  let predicates = 0;
  const says = words.findIndex(({ word }, i) => {
    if (i <= first || ASKS_CHANGE.test(word)) return false;
    if (/^(?:нет|не)$|^\d/.test(word) || (isFinding(word) && !names(told, word))) return true;
    // «Дальше пузырь без камней», but «объём без капсулы»
    if (word === 'без') return words.slice(first + 1, i).some((one) => isNoun(one.word));
    // «Клиновидно снижено»
    if (isPredicate(word)) return !isPredicate(words[i - 1]?.word ?? '') && ++predicates > (isQuestion ? 1 : 0);
    const next = words[i + 1]?.word ?? '';
    return isAdjective(word) && ![isNoun(next), MEASURE.test(next), SHRINKS.test(next), GROWS.test(next)].some(Boolean);
  });
  if (says < 0) return rest.length;
  // «Посчитай объём · кисты правой почки 40 на 35 на 38 мм»
  if (!isQuestion && /^\d/.test(words[says]!.word)) return words[first + 1]!.index;
  const isFree = (i: number) => i > first && !isPreposition(words[i - 1]?.word ?? '');
  // «Просел позвонок» and «объём скопления» name what is asked about.
  const subjects = words.flatMap(({ word }, i) =>
    i <= says && isFree(i) && isNoun(word) && (isQuestion || i > first + 1) ? [i] : [],
  );
  let from = subjects[isQuestion ? 1 : 0] ?? says;
  if (from === says && !isFinding(words[from]!.word) && isFree(from - 1)) from--;
  while (isFree(from - 1) && [isAdjective, isOblique].some((is) => is(words[from - 1]!.word))) from--;
  return words[from]!.index;
}

/** Up to the last value, with its unit. */
const MEASURED = new RegExp(`^.*\\d(?:\\s?${UNIT})?`, 'is');

/** The request around a verb; `asks` may stand before it. */
function requestAt(
  { 0: verb, index }: RegExpExecArray,
  phrase: string,
  told: string,
  asks: RegExp,
): Request | undefined {
  const [head, behind] = [phrase.slice(0, index), phrase.slice(index + verb.length)];
  const rest = behind.slice(0, endOfRequest(behind, `${told} ${head}`));
  const saysWhat = asks.test(rest) && /[а-яё]/i.test(rest.replace(ASIDES, '').replace(QUESTION, ''));
  const measured = MEASURED.exec(head)?.[0].length ?? 0;
  const found = (saysWhat ? ASKS : asks).exec(head.slice(measured));
  const before = found ? head.slice(measured + found.index) : '';
  // «Объём пузыря обычный, посчитай …» tells it.
  const isAsked = before !== '' && endOfRequest(before, told) === before.length;
  if (!isAsked && !asks.test(rest)) return undefined;
  const from = head.length - (isAsked ? before.length : 0);
  const start = from - (LEADS.exec(head.slice(0, from))?.[0].length ?? 0);
  const asked = `${head.slice(from)} ${rest}`
    .replace(ASIDES, '')
    .replace(/[\s,.]+/g, ' ')
    .trim();
  return { start, end: index + verb.length + rest.length, asked };
}

/** What a phrase asks to work out; `told` was said before it. */
export function requestIn(phrase: string, told = ''): Request | undefined {
  const [, own] = OWN.exec(phrase) ?? [];
  if (own) return { start: 0, end: phrase.length, asked: own };
  const verb = VERB.exec(phrase);
  return verb ? requestAt(verb, phrase, told, ASKS_CHANGE) : undefined;
}

/** «Впиши её объём», «объём надо посчитать»: other verbs ask for it at the end of a phrase, where the sizes answer it. */
export function answerableIn(phrase: string, told: string, isOrdering: (word: string) => boolean): Request | undefined {
  const verb = Array.from(phrase.matchAll(/[а-яё]+/gi)).findLast(
    ({ 0: word, index }) =>
      (isOrdering(low(word)) || /(?:счита|числи)ть$|^скажи(?:те)?$/i.test(word)) &&
      !/(?:^| )не $/i.test(phrase.slice(0, index)),
  );
  // «И её объём тоже» needs no verb.
  const anchor = verb ?? /(?<= )(?:тоже|также)$/i.exec(phrase);
  const request = anchor && requestAt(anchor, phrase, told, ASKS);
  if (request?.end !== phrase.length) return undefined;
  return answerTo(request.asked, `${told}\n${phrase.slice(0, request.start)}`) ? request : undefined;
}

/** «Индекс», which the spleen has. */
const asksForIndex = (asked: string): boolean => /^(?:(?:индекс|селез[её]н)[а-яё]* ?)+$/i.test(asked);

/** The request as it stands in the dictation; undefined where the sizes that were told don't answer it. */
export function calculation(asked: string, told: string): string | undefined {
  if (asksForIndex(asked)) return 'посчитай индекс селезёнки';
  return answerTo(asked, told) && `посчитай: ${asked}`;
}

export interface Answered {
  text: string;
  answers: string[];
}

/**
 * With a mark for each answer behind its sizes: no comma of the speaker's, and no words that tell where a remark belongs. What
 * these don't answer is left out, or left as it is where they may stand elsewhere.
 */
export function answered(said: string, isPart = false): Answered {
  const answers: string[] = [];
  let text = '';
  for (const line of said.split('\n')) {
    const request = requestIn(line, text);
    const told = `${text}\n${line.slice(0, request?.start)}`;
    const answer = request && answerTo(request.asked, told);
    if (!request || asksForIndex(request.asked) || (!answer && isPart)) {
      text += `\n${line}`;
      continue;
    }
    const left = line.slice(request.end).replace(/^[\s.,]+/, '');
    const mark = answer ? String.fromCharCode(FIRST_MARK + answers.push(answer.text) - 1) : '';
    const [before, behind] = answer ? [told.slice(0, answer.end), told.slice(answer.end)] : [told, ''];
    text = `${before}${mark}${behind}`.trimEnd() + (left && `\n${left}`);
  }
  return { text: text.slice(1), answers };
}

/** With the answers in place of their marks. */
export const withoutMarks = (text: string, answers: readonly string[]): string =>
  text.replace(new RegExp(`([${MARKS}])(?=( *[а-яёa-z\\d])?)`, 'gi'), (_, mark: string, next?: string) => {
    const answer = answers[mark.charCodeAt(0) - FIRST_MARK];
    return answer ? `, ${answer}${next ? ',' : ''}` : mark;
  });

export function withAnswers(said: string, isPart = false): string {
  const { text, answers } = answered(said, isPart);
  return withoutMarks(text, answers);
}
