// no-i18n-file: spoken Russian
/** Which parts of what was told some words mean, where these are to go: «последние две», «размер кисты», «в красной зоне», «про пазухи». */
import { isFormOf } from '../language/nearWords.ts';
import { ordinalIn, sideOf, type Word, wordsIn } from '../placing/changedWords.ts';
import { isFinding, isNoun, isStructure } from '../placing/learned.ts';
import { namesOrgan } from '../placing/organNames.ts';
import { isAdverb } from '../placing/wordForms.ts';
import { withoutNamed } from './toldOf.ts';

export interface Span {
  start: number;
  end: number;
}
/** What was said in one breath. */
interface Line extends Span {
  text: string;
  words: Word[];
}

function linesOf(told: string): Line[] {
  let end = -1;
  return told.split('\n').flatMap((text) => {
    const start = end + 1;
    end = start + text.length;
    return text.trim() ? { text, start, end, words: wordsIn(text) } : [];
  });
}

const isSame = ({ bare: told }: Word, { bare: named }: Word): boolean =>
  told === named ||
  (named.length > 2 && isFormOf(told, named)) ||
  (sideOf(named) !== undefined && sideOf(told) === sideOf(named));

/** «Лакуну» of «лакунарная», «фенестрацию» of «фенестрирована» */
function isLike(told: Word, named: Word): boolean {
  const end = [...named.bare].findIndex((letter, i) => letter !== told.bare[i]);
  return isSame(told, named) || (end >= 5 && end >= Math.min(7, named.bare.length - 3));
}

const tells = ({ words }: Line, named: readonly Word[], is = isSame): boolean =>
  named.every((word) => words.some((told) => is(told, word)));

/** Whether something was told in these words, in whatever form. */
export const isTold = (told: string, word: Word): boolean => linesOf(told).some((line) => tells(line, [word]));

const PHRASE = /^(?:фраз|предложени|стро[кч]|пункт|слов[ао])/;
/** Neither «про» nor «последнюю фразу» */
export const isThing = ({ bare, kind }: Word): boolean =>
  kind !== 'prep' && !/^(?:про|вс[ея])$/.test(bare) && !PHRASE.test(bare);

const isOrgan = ({ bare, kind }: Word): boolean => kind === 'word' && (isStructure(bare) || namesOrgan(bare));
/** Also «очаги» */
export const isNamed = ({ bare, kind }: Word): boolean =>
  kind === 'word' &&
  ['', 'а', 'ь', 'я'].some((end) => [isFinding, isNoun].some((is) => is(bare.replace(/[ыи]$/, end))));
const saysSomething = (words: readonly Word[]): boolean =>
  words.some((word) => /number|pred/.test(word.kind) || isNamed(word));

const LAST = /^(?:последн|предыдущ|об[ае]$)/;
const LAST_BUT_ONE = /^(?:предпоследн|средн)/;
const countIn = ({ bare }: Word): number => (/^об[ае]$/.test(bare) ? 2 : /^[2-9]$/.test(bare) ? Number(bare) : 0);

/** «Последние две фразы», «предпоследнее», «вторую протрузию» */
function byPlace(lines: readonly Line[], words: readonly Word[]): Line[] | undefined {
  const isPlace = ({ bare, kind }: Word) =>
    kind === 'ordinal' || LAST.test(bare) || (LAST_BUT_ONE.test(bare) && (words.length === 1 || /^пред/.test(bare)));
  const places = words.filter(isPlace).map(({ bare }) => bare);
  const [place] = places;
  if (!place) return undefined;
  const named = words.filter((word) => isThing(word) && !isPlace(word) && !countIn(word));
  const among = lines.filter((line) => tells(line, named));
  const count = Math.max(1, ...words.map(countIn));
  // «Последнее и предпоследнее»
  if (places.some((one) => LAST_BUT_ONE.test(one))) return among.slice(-2, places.length > 1 ? undefined : -1);
  if (LAST.test(place)) return among.slice(-count);
  const ordinal = ordinalIn(place);
  if (ordinal === 1) return among.slice(0, count);
  // «Вторая на правой сонной»
  const called = among.findLast((line) => line.words.some(({ bare }) => ordinalIn(bare) === ordinal));
  return called ? [called] : among.slice(ordinal - 1, ordinal);
}

const NUMBER = '\\d[\\d.,]*(?: на \\d[\\d.,]*)*';
const BEFORE =
  '(?<![а-яёa-z\\d-])(?:(?:(?:размер|диаметр|длин|ширин|толщин|поперечник|протяжени|сло)[а-яё]*|до|около|примерно|на|в|по|под углом|это) )*';
/** What a doctor calls a value, and how it stands in the report. */
const VALUES: [name: RegExp, value: RegExp][] = [
  [
    /^(?:(?:раз|за)мер|миллиметр|длин|ширин|толщин|глубин|диаметр|протяж)/,
    new RegExp(`${BEFORE}${NUMBER} ?[мс]м(?![а-яё³²\\d])`, 'gi'),
  ],
  [/^процент/, new RegExp(`${BEFORE}${NUMBER} ?(?:%|процент[а-яё]*)`, 'gi')],
  [/^угол$/, new RegExp(`${BEFORE}${NUMBER} ?(?:°|градус[а-яё]*)`, 'gi')],
  [/^степен/, /(?<![а-яё])(?:\d\S*|[а-яё]+[ое]й) степени/gi],
  [/^сторон[ау]$/, /(?<![а-яё])(?:с(?:лева|права)|(?:лев|прав)[а-яё]+)(?![а-яё])/gi],
];
export const namesValue = ({ bare }: Word): boolean => VALUES.some(([name]) => name.test(bare));

/** «Размер кисты», «у аппендикса размер» */
function byValue(lines: readonly Line[], words: readonly Word[]): Span[] | undefined {
  const own = words.find(namesValue);
  if (!own) return undefined;
  const [, value] = VALUES.find(([name]) => name.test(own.bare))!;
  const which = words.find(({ kind }) => kind === 'ordinal');
  const named = words.filter((word) => isThing(word) && word !== own && word !== which);
  // «Длина 42 мм, толщина 7 мм»
  const isCalled = !/мер/.test(own.bare) && lines.some((line) => tells(line, [own]));
  const valuesIn = ({ text, start }: Line): Span[] =>
    Array.from(text.matchAll(value), ({ 0: found, index }) => ({ found, start: start + index }))
      .filter(({ found }) => !isCalled || wordsIn(found).some((told) => isSame(told, own)))
      .map(({ found, start }) => ({ start, end: start + found.length }));
  const valued = lines.filter((line) => valuesIn(line).length > 0);
  const ofNamed = valued.filter((line) => tells(line, named));
  const from = lines.findIndex((line) => tells(line, named));
  const behind = from < 0 ? [] : valued.filter((line) => lines.indexOf(line) >= from);
  // «У второго очага»
  if (which) return behind.slice(ordinalIn(which.bare) - 1, ordinalIn(which.bare)).flatMap(valuesIn);
  // «Толщина нерва 6 мм» goes as anything that has a name.
  if (isCalled && !behind.length) return undefined;
  const isAll = named.length > 0 && /размеры/.test(own.bare);
  // «Киста справа · длина 42 мм»
  return (isAll ? ofNamed : ofNamed.length ? ofNamed.slice(-1) : behind.slice(0, 1)).flatMap(valuesIn);
}

const QUOTED = /^(?:.* )?слова (?!про |об? )/i;

/** «В красной зоне», «слова скорее сосудистого характера»: just these words */
function byWords(lines: readonly Line[], names: string): Span[] | undefined {
  const own = names.replace(QUOTED, '').toLowerCase();
  const words = wordsIn(own);
  if (!words.length) return undefined;
  // «Удали · подозрение на»
  const isQuoted = own.length < names.length || words.at(-1)?.kind === 'prep';
  const found = lines.flatMap(({ text, start }) => {
    const at = text.toLowerCase().lastIndexOf(own);
    const isWhole = at >= 0 && !/[а-яёa-z\d-]/i.test((text[at - 1] ?? ' ') + (text[at + own.length] ?? ' '));
    const describes = words[0]?.kind === 'prep' || (!isNamed(words[0]!) && saysSomething(wordsIn(text.slice(0, at))));
    const isRest = at > 0 && words.length > 1 && describes;
    return isWhole && (isQuoted || isRest) ? { start: start + at, end: start + at + own.length } : [];
  });
  return found.length ? found.slice(-1) : undefined;
}

/** «У узла · кальцинат», «перегородки · в кисте» */
const OF_THING = /(?:^| )(?:у|из|в) \S+(?= |$)/i;

/** What of a line goes so that so much is left, which has to say something by itself: neither «клина 12°» nor «может быть это». */
function cutFrom({ text, start, end }: Line, left: string): Span | undefined {
  const same = [...left].findIndex((letter, i) => letter !== text[i]);
  const before = same < 0 ? left.length : left.lastIndexOf(' ', same) + 1;
  const [head, [next]] = [left.slice(0, before), left.slice(before)].map(wordsIn) as [Word[], Word[]];
  const isEnd = /^(?:заключение|рекомендации)/i.test(left);
  const isWhole = head.length > 0 && !/number|prep/.test(head.at(-1)!.kind) && (isEnd || saysSomething(head));
  return isWhole || (next && isNamed(next)) ? { start: start + before, end: end - (left.length - before) } : undefined;
}

/** All of a line that tells of something, unless it tells of something else, too. */
function partOf(line: Line, named: readonly Word[]): Span {
  // «Протрузии C3-C4, · C4-C5»
  const levels = line.words.filter(({ kind }) => kind === 'level');
  const level = levels.find((told) => named.some((word) => isSame(told, word)));
  if (level && levels.length > 1) return { start: line.start + level.start, end: line.start + level.end };
  const left = withoutNamed(line.text, named.map(({ bare }) => bare).join(' '));
  const at = line.words.findIndex((told) => named.some((word) => isLike(told, word)));
  const link = line.words[at - 1];
  // «Полип 13 мм · на ножке»
  if (!left && link?.kind === 'prep' && line.words.slice(0, at).some(({ kind }) => kind === 'unit'))
    return { start: line.start + link.start, end: line.end };
  return (left && !/^(?:заключение|рекомендаци)/.test(named[0]!.bare) && cutFrom(line, left)) || line;
}

/** «Стенка его не видна» and «левый меньше» go on with what was told before. */
const goesOn = ({ words }: Line): boolean =>
  !words.some(isOrgan) || words.some(({ bare }) => /^(?:его|ее|их)$/.test(bare));

function byName(lines: readonly Line[], names: string, isAll: boolean): Span[] {
  const named = wordsIn(names).filter(isThing);
  if (!named.some(({ bare }) => /[а-яa-z]{3}|\d/.test(bare))) return [];
  const own = wordsIn(names.replace(OF_THING, '')).filter(isThing);
  const exact = lines.filter((line) => tells(line, named));
  const found = exact.length ? exact : lines.filter((line) => tells(line, named, isLike));
  const behind = isAll && found.length ? lines.slice(lines.indexOf(found.at(-1)!) + 1) : [];
  const next = behind.findIndex((line) => !goesOn(line));
  // «Сотри кисту» may mean either of two.
  if (found.length > 1 && !isAll && !/^(?:про|об?) /i.test(names)) return [];
  return [
    ...found.map((line) => partOf(line, own.length ? own : named)),
    ...behind.slice(0, next < 0 ? undefined : next),
  ];
}

/** «Всё · после толщины» */
const BEHIND = /^(?:после|начиная с) /i;

export function partsNamed(told: string, names: string, isAll: boolean): Span[] {
  const [lines, words] = [linesOf(told), wordsIn(names)];
  if (BEHIND.test(names)) {
    const at = lines.findLastIndex((line) => tells(line, words.filter(isThing)));
    return at < 0 ? [] : lines.slice(/^после/i.test(names) ? at + 1 : at);
  }
  return (
    (QUOTED.test(names) ? byWords(lines, names) : undefined) ??
    byValue(lines, words) ??
    byPlace(lines, words) ??
    byWords(lines, names) ??
    byName(lines, names, isAll)
  );
}

/** «Срединная», «третий размер», «справа» where the other side is told beside it: a single word goes, or a value. */
export function isOneWord(told: string, names: string): boolean {
  const words = wordsIn(names.replace(OF_THING, ''));
  const [first] = words;
  const isOfBoth = (line: Line) =>
    words.length === 1 &&
    first!.kind === 'side' &&
    new Set(line.words.flatMap(({ bare }) => sideOf(bare) ?? [])).size > 1;
  const describes = words.length === 1 && (/adj|pred/.test(first!.kind) || isAdverb(first!.bare));
  return (
    linesOf(told).some(
      (line) => isOfBoth(line) || (describes && line.words.some(({ text }) => text === first!.text)),
    ) || words.some(({ kind }, i) => kind === 'ordinal' && /^размер/.test(words[i + 1]?.bare ?? ''))
  );
}

/** Of a line that says nothing more nothing stays. */
export const withoutParts = (told: string, parts: readonly Span[]): string =>
  linesOf(told)
    .flatMap(({ text, start, end }) => {
      const own = parts.filter((part) => part.start < end && part.end > start).sort((a, b) => b.start - a.start);
      if (!own.length) return text;
      const cut = (left: string, part: Span) =>
        `${left.slice(0, Math.max(0, part.start - start)).replace(/[ ,]+$/, '')} ${left.slice(part.end - start).trim()}`;
      const left = own
        .reduce(cut, text)
        .replace(/ (?=,)/g, '')
        .replace(/^[\s,]+|\s+$/g, '');
      const isRest = (word: Word) =>
        isThing(word) && !/unit|not/.test(word.kind) && !/^(?:вероятн|возможн)/.test(word.bare);
      return wordsIn(left).some(isRest) ? left : [];
    })
    .join('\n');
