// no-i18n-file: spoken Russian
/**
 * «Посчитай объём» says in the report what follows from the sizes that were told. The request stands in the dictation until the
 * report is written, so that the answer follows its sizes.
 */
import { low, WORD_START, wholeWord } from '../../base/wordEdges.ts';
import { decimals } from '../../kit/wording/numbers.ts';
import { isFormOf } from '../language/nearWords.ts';
import { isFinding, isNoun } from '../placing/learned.ts';
import { isAdjective, isPredicate, isPreposition, OF_PLACE } from '../placing/wordForms.ts';

/** Stands for a size that the doctor asked for before he measured it: «выпот ___ мм». */
export const gapFor = (unit: ' мм' | '°'): string => `___${unit}`;
/** Not «врач ______», which is filled in by hand. */
export const lacksSize = (text: string): boolean => /(?<!_)___(?:\sмм|°)/.test(text);

/** Characters for private use, each of which stands for an answer until the remarks are read. */
const MARKS = '\\ue000-\\uf8ff';
const FIRST_MARK = 0xe000;

/** Neither a part of a date nor of another number. */
const NUMBER = '\\d{1,3}(?:[.,]\\d+)?(?![.,]?\\d)';
const AXIS = '(?:дли|шири|толщи|высо|передне|попереч|вертик|продол|размер)[а-яё-]* ';
const BETWEEN = `(?:\\s?[мс]м)?,?\\s?(?:на |[×хx]\\s?|(?:и )?(?:${AXIS})+)`;
/** One, or several of one thing: «34 на 20 мм», «высотой 34 мм шириной 27». Without a unit only where nothing else is counted. */
const SIZE = new RegExp(
  `(?<![\\d.,a-zа-яё])${NUMBER}(?:${BETWEEN}${NUMBER})*(?:\\s?[мс]м(?![а-яё²³])|(?=\\s?(?:[.,\\n${MARKS}]|$)|\\s(?:а|и|но|(?:лев|прав)[а-яё]+|с(?:лева|права|зади|переди)|выше|ниже|здесь|был[аои]?|раньше|ранее|сейчас|теперь)(?![а-яё])))`,
  'gi',
);
const NO_LENGTH = /(?:плотност|индекс|давлени|градиент|балл|степен|стади|угол|[лк]ифоз|лордоз|пса|[a-z]{2,})[а-яё]* $/;
const FORMER = wholeWord(
  'был[аои]?|раньше|ранее|прошл[а-я]+|прежн[а-я]+|предыдущ[а-я]+|назад|вчера|до [а-я ]{0,9}(?:лечения|операции|терапии|химии)|исходн[а-я]+|(?:19|20)\\d\\d|в (?:янва|февра|мар|апре|ма|ию|авгус|сентяб|октяб|нояб|декаб)[нлтбр]*[ея]',
  'i',
);
const LATER = /(?:сейчас|теперь|динамик|контрол|через|после)/;

interface Size {
  /** In millimetres. */
  sides: number[];
  unit?: string;
  /** What was said on its line since the size before. */
  words: string;
  isFormer: boolean;
  end: number;
}

/** A number without a unit has that of its neighbours, first of those on its line. */
function sizesIn(said: string): Size[] {
  const unitsIn = (from: number, to?: number) => low(said.slice(from, to)).match(/(?<=\d\s?)[мс]м(?![²³])/g) ?? [];
  let last = 0;
  return Array.from(said.matchAll(SIZE)).flatMap(({ 0: text, index }) => {
    const end = index + text.length;
    const line = said.lastIndexOf('\n', index) + 1;
    const words = low(said.slice(Math.max(last, line), index));
    last = end;
    const near = [unitsIn(line, index).at(-1), unitsIn(end, `${said}\n`.indexOf('\n', end))[0]];
    const unitAt = (at: number) => [unitsIn(index + at, end)[0], ...near, unitsIn(0, line).at(-1)].find(Boolean);
    const sides = Array.from(text.matchAll(/\d+(?:[.,]\d+)?/g), ({ 0: number, index: at }) => {
      return Number(number.replace(',', '.')) * (unitAt(at) === 'см' ? 10 : 1);
    });
    const unit = unitsIn(index, end).at(-1);
    if (!unit && NO_LENGTH.test(words)) return [];
    return { sides, unit: unit ?? near.find(Boolean), words, isFormer: FORMER.test(words), end };
  });
}

interface Answer {
  text: string;
  /** Where the last size ends that it follows from. */
  end: number;
}

/** «S6» tells one node from another. */
const wordsIn = (text: string): string[] => low(text).match(/[a-z]+\d+|[а-я]+/g) ?? [];
const names = (text: string, name: string): boolean => wordsIn(text).some((word) => isFormOf(word, name));

/** The sizes of what is named: those with most of its words. */
function sizesOf(name: string, sizes: Size[]): Size[] {
  const all = wordsIn(name).filter((word) => !isPreposition(word));
  const shared = sizes.map(({ words }) => all.filter((word) => names(words, word)).length);
  const most = Math.max(1, ...shared);
  return sizes.filter((_, i) => shared[i] === most);
}

/** Those on the last line that has any, or with the line before if that has but one. */
function lastSizes(said: string, sizes: Size[]): Size[] {
  const lineOf = ({ end }: Size) => said.lastIndexOf('\n', end - 1);
  const near = sizes.filter((size) => lineOf(size) === lineOf(sizes.at(-1)!));
  const before = sizes.slice(0, -near.length);
  return near.length === 1 ? [...before.filter((size) => lineOf(size) === lineOf(before.at(-1)!)), ...near] : near;
}

/** The share of an ellipsoid in the box around it. */
const ELLIPSOID = 0.52;
const volumeOf = ({ sides }: Size): number => sides.reduce((all, one) => (all * one) / 10, ELLIPSOID);

/** Of what was measured last in three directions, or of what the doctor names. */
function volume(said: string, asked: string): Answer | undefined {
  const sizes = sizesIn(said).filter(({ isFormer, sides }) => !isFormer && sides.length > 1);
  const named = sizesOf(asked, sizes);
  const size = (named.length ? named : sizes).at(-1);
  const isOfSeveral = sizes.length > 1 && /кажд|об(?:еи|ои)х|общ|сумм/i.test(asked);
  // «3 на 4 на 5» may be either.
  const isUnsure = !size?.unit && (/\dсм/i.test(said.replaceAll(' ', '')) || size?.sides.some((side) => side < 10));
  if (size?.sides.length !== 3 || isOfSeveral || isUnsure) return undefined;
  const value = volumeOf(size);
  const unit = /миллилитр|мл(?![а-яё])/i.test(asked) ? 'мл' : 'см³';
  return value > 0
    ? { text: `объём ${decimals(value, value < 1 ? 2 : value < 20 ? 1 : 0)} ${unit}`, end: size.end }
    : undefined;
}

/** «Отношение правого к левому», or of the last two sizes. */
function ratio(said: string, asked: string): Answer | undefined {
  const sizes = sizesIn(said).filter(({ sides }) => sides.length === 1);
  const near = lastSizes(said, sizes);
  const sideNames = low(asked)
    .replace(/^.*отношение ?/, '')
    .split(/ к /);
  const named = sideNames.map((name) => {
    const [size, ...others] = [near, sizes].map((among) => sizesOf(name, among)).find(({ length }) => length) ?? [];
    return others.length ? undefined : size;
  });
  // «Отношение бронха к артерии» of «бронхоэктаз 14 мм, артерия 6 мм»
  const otherThan = (size?: Size) => (size && near.length === 2 ? near.find((one) => one !== size) : undefined);
  const [one, other] =
    sideNames.length === 2 ? [named[0] ?? otherThan(named[1]), named[1] ?? otherThan(named[0])] : near;
  if (!one || !other || one === other || (sideNames.length < 2 && near.length > 2)) return undefined;
  const value = one.sides[0]! / other.sides[0]!;
  return { text: `${asked} ${decimals(value, value < 1 ? 2 : 1)}`, end: Math.max(one.end, other.end) };
}

const GROWS = /увелич|рос(?:л|т|$| )|больше|прибав|расшир|шире|удлин|утолщ/i;
const SHRINKS = /суж|сниж|умен|меньше|сокра|прос[еа]|потер|стеноз|уплощ|компресс|сдавл|спа[лд]|укоро|истонч|ниже|уже/i;
/** These tell what became of one thing. */
const OVER_TIME = /рос(?:л|т|$| )|(?:увелич|уменьш|сократ)ил|прибав|измен|динамик/i;

/** The only two sizes that may be meant: another of the same, and not «стенка 5 мм» behind «просвет 2 мм». */
function compared(said: string, asked: string): Size[] {
  const near = lastSizes(said, sizesIn(said));
  const named = sizesOf(asked, near);
  // «Узел S6 12 мм, был 8, узел S3 …»
  const next = near[near.indexOf(named[0]!) + 1];
  const pair = near.length === 2 ? near : named.length === 1 && next?.isFormer ? [named[0]!, next] : named;
  const [subject = ''] = wordsIn(pair[1]?.words ?? '');
  const isOther =
    isNoun(subject) &&
    !/(?:лева|права|ше|высота|размер)$/.test(subject) &&
    !names(pair[0]!.words, subject) &&
    !pair.some(({ isFormer }) => isFormer);
  return pair.length === 2 && !isOther ? pair : [];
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
      .replace(/(?<=[зктр])а$/, '')
      .replace(/ии$/, 'ия'),
  );

/** «На сколько процентов уменьшился», «сужение в процентах», «во сколько раз вырос», «разницу» */
function change(said: string, asked: string): Answer | undefined {
  const [one, other] = compared(said, asked);
  const isTimes = /сколько раз/i.test(asked);
  // «На сколько уменьшился» and «как уменьшился», but «сколько прибавилось»
  const isSaid = isTimes || /на ?сколько/i.test(asked) || (!/сколько/i.test(asked) && wordsIn(asked).some(isPredicate));
  const isPercent = !isTimes && (/процент/i.test(asked) || !/сколько|разниц|метр/i.test(asked));
  const asks = (isSaid ? asked : ofPercent(asked)).replace(QUESTION, '').replace(/ +/g, ' ').trim();
  const isOfVolume = /объ[её]м/i.test(asks);
  if (!one || !other || !asks || /площад/i.test(asks)) return undefined;
  if (isOfVolume && [one, other].some(({ sides }) => sides.length !== 3)) return undefined;
  const sizeOf = (size: Size) => (isOfVolume ? volumeOf(size) : Math.max(...size.sides));
  const [first, last] = [sizeOf(one), sizeOf(other)];
  const [least, most] = [Math.min(first, last), Math.max(first, last)];
  const isThen = one.isFormer !== other.isFormer || LATER.test(other.words);
  const hasGrown = other.isFormer ? first > last : last > first;
  // «Посчитай потерю высоты», «на сколько изменился», «динамику»
  const words = (isSaid ? asks : asks.replace(/^([а-яё]+)у(?= |$)/i, '$1а').replace(/^([а-яё]+)ю(?= |$)/i, '$1я'))
    .replace(/измен(?=[еи])/i, hasGrown ? 'увелич' : 'уменьш')
    .replace(/^динамик[ау]/i, hasGrown ? 'увеличение' : 'уменьшение');
  const grows = GROWS.test(words);
  const isKnown = grows || SHRINKS.test(words);
  if (!least || least === most || (isKnown ? isThen && grows !== hasGrown : isPercent || isTimes)) return undefined;
  // So much tells of different units.
  if ((!isThen && OVER_TIME.test(asks)) || most > 10 * least) return undefined;
  const times = decimals(most / least, 1);
  const isInCm = other.unit === 'см';
  const amount = isPercent
    ? `${decimals((100 * (most - least)) / (grows ? least : most), 0)} %`
    : `${decimals((most - least) / (isInCm ? 10 : 1), 1)} ${isInCm ? 'см' : 'мм'}`;
  if (!isSaid) return { text: `${words} ${amount}`, end: other.end };
  const by = isTimes ? `в ${times} ${/,|^[234]$/.test(times) ? 'раза' : 'раз'}` : `на ${amount}`;
  return { text: `${words} ${by}`, end: other.end };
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
  'и|а|ну|ты|вы|мне|нам|пожалуйста|сам[аи]?|будь(?:те)? (?:добр[аы]?|любезн[аы]?)|если можно|спасибо|тоже|также|ещ[её]|теперь|сейчас|сразу|заодно|надо|что|как|быстро|примерно|это|там|тут|сюда|туда|нуж(?:ен|но|на)|какой|каков|он[аои]?|его|е[её]|их|(?:у|к|в) (?:него|не[её]|ней|н[её]м|нему|них|ним)|(?:по|из) (?:этим|тр[её]м) размерам|эт(?:от|а|и|у|ого|ой|их)';
const ASIDES = wholeWord(ASIDE, 'gi');
const OF_REQUEST = new RegExp(`^(?:${ASIDE}|процент.*|раза?|.*метр(?:а|ы|ов|ах)|(?:наи)?больш.*|размер)$`);
const LEADS = new RegExp(`(?:${WORD_START}(?:${ASIDE}|селез[её]ночн[а-яё]+|общ[а-яё]+)[,\\s]+)+$`, 'i');

/** A request that was understood, as it stands in the dictation. */
const OWN = /^посчитай: (.+?)[.\s]*$/;

export interface Request {
  start: number;
  end: number;
  /** «Объём», «на сколько процентов сужен» */
  asked: string;
}

/** «Посчитай объём · выпота нет»: another remark begins with the first word that asks nothing and wasn't told before. */
function endOfRequest(rest: string, told: string): number {
  const found = [...rest.matchAll(/[а-яёa-z\d][^\s,.]*/gi)];
  const words = found.map(([word]) => low(word));
  const near = told.split('\n').slice(-2).join(' ');
  const changes = (word: string) => GROWS.test(word) || SHRINKS.test(word);
  // «Объём абсцесса» and «уменьшилась опухоль», but «объём · выпота нет»
  const isItsOwner = (i: number) =>
    i === first + 1 &&
    (/^объ[её]м/.test(words[first] ?? '') || (isQuestion && i === words.length - 1)) &&
    isFinding(words[i]!) &&
    words[i + 1] !== 'нет';
  const isOfRequest = (i: number) =>
    i <= first ||
    isItsOwner(i) ||
    ASKS_CHANGE.test(words[i]!) ||
    OF_REQUEST.test(words[i]!) ||
    (changes(words[i]!) && !isPredicate(words[i]!));
  const isQuestion = /сколько/i.test(rest);
  const change = isQuestion ? words.findIndex(changes) : words.findIndex((word) => ASKS_CHANGE.test(word));
  const first = change < 0 ? words.findIndex(isPredicate) : change;
  const belongs = (i: number): boolean =>
    isOfRequest(i) || names(near, words[i]!) || (isPreposition(words[i]!) && i + 1 < words.length && belongs(i + 1));
  const saysMore = (word: string) => /^(?:нет|не|без|заключени[ея])$|^\d/.test(word) || isPredicate(word);
  const says = (word: string, i: number, all: string[]) =>
    saysMore(word) ||
    isFinding(word) ||
    (!isQuestion && isNoun(word) && !/ния$/.test(word)) ||
    (isAdjective(word) && !isNoun(all[i + 1] ?? ''));
  let from = words.findIndex((_, i) => !belongs(i));
  if (from < 0 || !words.slice(from).some(says)) return rest.length;
  // «Узел · не накапливает», «в печени · метастазы», «слева · киста»: what was told before may be told of again.
  const asked = words.findLastIndex((_, i) => i < from && isOfRequest(i));
  const lastOf = (is: (word: string) => boolean) => words.findLastIndex((word, i) => i > asked && i < from && is(word));
  if (saysMore(words[from]!)) from = Math.max(lastOf(isNoun), from - 1, asked + 1);
  while (from - 1 > asked && /^с(?:лева|права)$|[ая]я$|[ыи]е$/.test(words[from - 1]!)) from--;
  const place = lastOf((word) => OF_PLACE.test(word));
  return found[place < 0 ? from : place]!.index;
}

/** The request around a verb; `asks` may stand before it. */
function requestAt(
  { 0: verb, index }: RegExpExecArray,
  phrase: string,
  told: string,
  asks: RegExp,
): Request | undefined {
  const [head, behind] = [phrase.slice(0, index), phrase.slice(index + verb.length)];
  const rest = behind.slice(0, endOfRequest(behind, `${told} ${head}`));
  // «Объём посчитай», but «объём пузыря обычный, посчитай …» tells it.
  const isAsked = (from: number) =>
    !/^\d (?:[мкл]|проц)/i.test(head.slice(from - 2)) &&
    endOfRequest(head.slice(from), `${told}\n${head.slice(0, from)}`) === head.length - from;
  const before = Array.from(head.matchAll(new RegExp(asks, 'gi')), (found) => found.index).find(isAsked);
  if (before === undefined && !asks.test(rest)) return undefined;
  const from = before ?? head.length;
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
      !/(?:^| )(?:не|рекоменд[а-яё]+|целесообразно|следует|можно) $/i.test(phrase.slice(0, index)),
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

/**
 * With a mark for each answer behind its sizes: no comma of the speaker's, and no words that tell where a remark belongs. What
 * these don't answer is left out, or left as it is where they may stand elsewhere.
 */
export function answered(said: string, isPart = false): { text: string; answers: string[] } {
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
