// no-i18n-file: spoken Russian
/**
 * Tells the words for the report from the orders to the program. Each breath comes through here before anything else reads
 * it, so that an order is obeyed or not understood, and never written.
 */
import type { Autotext, SectionHeading } from '../../base/records/report.ts';
import { low, wholeWord } from '../../base/wordEdges.ts';
import { takesBack } from '../language/corrections.ts';
import { dWords } from '../language/forms.ts';
import { isFormOf } from '../language/nearWords.ts';
import { asWritten } from '../language/spelling.ts';
import { leadingMark, PARAGRAPH } from '../language/spokenMarks.ts';
import { isFinding, isNoun, isSaidAbsent, isStructure } from '../placing/learned.ts';
import { remarksOf } from '../placing/remarks.ts';
import { isNamedIn } from '../placing/reportSubjects.ts';
import { isAdjective, isPreposition } from '../placing/wordForms.ts';
import { autoNamed, cleanPhrase, fixWords, norm, sectionNamed } from './phrases.ts';

/** «Сотри», «отменяй», «вернёмся»: no report speaks to anybody. */
const asks = (verbs: string): string => `(?:${verbs})(?:и|й|ь|ем|им)(?:те|ся|сь)?`;

/**
 * What a word asks for. Thousands of real reports have none of those with an exclamation mark. The others are orders only beside
 * these, and where nothing else is said.
 */
const ROLES = Object.entries({
  'takeBack!': `${asks('отменя?|сотр|удал|убира?|убер|вычеркн|зачеркн|сним')}|стереть`,
  'empty!': `${asks('очист')}|очистить`,
  'insert!': `${asks('встав')}|вставить|автотекст`,
  'turn!': `${asks('верн|возвраща|перейд|переход|перескоч|перенес|ид|пойд|двига')}|перейти|вернуться|поехали`,
  'section!': 'раздел[уе]?|секци[яюи]|пункт',
  'template!': 'шаблон[уае]?',
  'wait!': `пауз[ау]|продолжаю|${asks('продолжа?')}`,
  'stop!': `${asks('законч|заканчива|заверша|останов|выключ')}|закончил[аи]?|закончить|хватит|диктовк[ауи]|запис[ьи]|микрофон`,
  'write!': `${asks('пиш|напиш|запиш|скаж|постав|сдела|остав')}|пишу|диктую`,
  takeBack: 'отмен[а-я]{0,3}|удалить|убрать',
  wait: 'перерыв|минут(?:к?у|очку)|секунд(?:у|очку)',
  stop: 'стоп',
  section: 'сегмент',
  onward: 'дальше|далее',
  next: 'следующ(?:ий|ее|ая)|очередной',
  back: 'назад|обратно|предыдущий',
  norm: 'норм[ау]',
  size: 'размеры?|измерени[ея]|замер',
  rest: 'все|текст|остальн(?:ое|ом|ые)',
  last: 'последн[а-я]+|предыдущ(?:ее|ую)|эт(?:о|у|от|ом)|его|ее|слово|число|фраз[уы]|предложение|строчку|абзац|вставку|дв(?:а|е|ух)|сюда|туда|здесь|тут|то',
  without: 'без',
  not: 'нет|не|неверно|неправильно|надо',
  link: 'по|как|в|во|на|к|ко',
  talk: `и|ну|так|вот|э+|ой|ай|ах|ага|да|теперь|потом|сначала|ладно|значит|итак|пожалуйста|спасибо|прошу|можно|конец|компьютер|курсор|начну|${asks('дава|начн|подожд|погод')}`,
}).map(([role, words]) => [role, new RegExp(`^(?:${words})$`)] as const);

/** What the words of an order ask for together, in whatever order they are said. The first that fits counts. */
const MEANINGS = [
  ['size', /insert/, /size/],
  ['insert', /insert/],
  ['drop', /takeBack|without/, /template|norm/],
  ['norm', /turn/, /template|norm/],
  /** The other sections have their ready text already. */
  ['keep', /template/],
  ['keep', /rest/, /norm/],
  ['clear', /empty/, /section/],
  ['undo', /takeBack|empty/, /last/],
  ['clear', /takeBack/, /section|rest/],
  ['clear', /empty/],
  ['undo', /takeBack/],
  ['undo', /not/, /write/],
  ['turn', /back/, /link/],
  ['next', /next|onward/],
  ['prev', /back/],
  ['turn', /turn|section/],
  ['wait', /wait/],
  ['stop', /stop/],
  ['norm', /norm/],
  ['size', /size/],
] as const;

/** What is said to the assistant, and what nothing can do yet: «замени окклюзия на стеноз». */
const PHRASES = {
  settle: 'вставь в описание|вставить в описание|в описание|в обычный текст',
  close: '(?:закрой|закрыть|убери|убрать) помощника?',
  confirm: '(?:подтверди(?:ть)?|подтверждаю|все (?:типичное )?верно)(?: (?:все|это|типичное|спасибо))*',
  spleen: '(?:измени|замени|исправь)(?:те)? \\S+ размер селезенки .+',
  edit: '(?:измени|замени|пропусти|отставить) .+',
  short: 'сжать|сожми|сжато|короче',
  line: PARAGRAPH,
  undo: 'стоп (?:это )?не(?: то| туда)?',
};

type Meaning = (typeof MEANINGS)[number][0];
export type VoiceCommand = Exclude<Meaning, 'insert' | 'turn'> | keyof typeof PHRASES;

/** `means` is what a word asks for, what an order asks for, or what stands in the report in place of its words. */
interface Stretch<Means = string> {
  means: Means;
  start: number;
  end: number;
}

const wordsIn = (text: string): Stretch[] =>
  Array.from(low(text).matchAll(/[а-яa-z\d]+/g), ({ 0: word, index: start }) => {
    const means = ROLES.find(([, pattern]) => pattern.test(word))?.[0] ?? '';
    return { means, start, end: start + word.length };
  });

/** What some words ask for one after another. */
function meaningsOf(words: readonly Stretch[]): Stretch<Meaning>[] {
  const placeOf = (asked: RegExp) => words.findIndex(({ means }) => asked.test(means));
  const found = MEANINGS.find(([, ...asked]) => asked.every((one) => placeOf(one) >= 0));
  if (!found) return [];
  const [meaning, ...asked] = found;
  let [from, to] = [Math.min(...asked.map(placeOf)), Math.max(...asked.map(placeOf)) + 1];
  // «Ну всё, стоп», but «жидкости нет · следующий раздел»
  while (/talk|write|rest|turn/.test(words[from - 1]?.means ?? '')) from--;
  while (/talk|write|last|size|insert|section|stop|wait/.test(words[to]?.means ?? '')) to++;
  return [{ means: meaning, start: words[from]!.start, end: words[to - 1]!.end }, ...meaningsOf(words.slice(to))];
}

/** All that a breath asks for. */
function ordersIn(words: readonly Stretch[]): Stretch<Meaning>[] {
  const others = [-1, ...words.flatMap(({ means }, i) => (means ? [] : i)), words.length];
  return others.slice(1).flatMap((to, n) => {
    const stretch = words.slice(others[n]! + 1, to);
    const last = stretch.at(-1)?.means ?? '';
    const begins =
      !n && (to === words.length || last === 'stop' || /back,link/.test(`${stretch.map(({ means }) => means)}`));
    const ends = to === words.length && /takeBack|stop|next/.test(last);
    const isOrder = begins || ends || stretch.some(({ means }) => means.endsWith('!'));
    return meaningsOf(isOrder ? stretch : stretch.filter(({ means }) => means === 'onward'));
  });
}

/** The text without the words of some kind around it. */
function inside(text: string, around: RegExp): string {
  const words = wordsIn(text);
  const last = words.findLastIndex(({ means }) => !around.test(means));
  const first = words.find(({ means }) => !around.test(means));
  return first ? text.slice(first === words[0] ? 0 : first.start, words[last + 1] && words[last]!.end) : '';
}
const withoutTalk = (text: string): string => inside(text, /talk|write/);

export function commandOf(normal: string): VoiceCommand | undefined {
  const said = withoutTalk(normal);
  const phrase = Object.entries(PHRASES).find(([, one]) => new RegExp(`^(?:${one})$`).test(said));
  if (phrase) return phrase[0] as VoiceCommand;
  const words = wordsIn(normal);
  const [order, another] = words.every(({ means }) => means) ? meaningsOf(words) : [];
  return order && !another && order.means !== 'insert' && order.means !== 'turn' ? order.means : undefined;
}

/** `said` by itself is an order that was not understood. */
export type Heard = { words: string } | { command?: VoiceCommand; autotext?: Autotext; said: string };

export interface Around {
  /** What was said last where the phrase goes. */
  before: string;
  sections: readonly SectionHeading[];
  /** The section that a phrase belongs to when it was said in the one at `last`, or by default in the active one. */
  sectionOf(phrase: string, last?: number): number;
  /** The ready text of the report: «стоп» is a word of those on feet. */
  ready(): string;
  autotexts: readonly Autotext[];
  /** The doctor's corrections of what is heard. */
  dictionary: string;
}

const isPlace = (word: string): boolean => isStructure(word) || isAdjective(word);
const tellsOfFinding = (text: string): boolean => /\d/.test(text) || dWords(text).some(isFinding);
const tellsOfImages = (text: string): boolean =>
  tellsOfFinding(text) || dWords(withoutTalk(text)).some((word) => isPlace(word) || isNoun(word) || isSaidAbsent(word));

/** Whether «дальше» is a word of the report: «просвет сужен, дальше обычный», but not «печень обычная, дальше почки». */
function staysHere(said: string, rest: string, { before, sections, sectionOf }: Around): boolean {
  if (!rest) return /(?:[еи]тся|ид[её]т|ходит| и| не) $/i.test(said);
  // «Просвет дальше по ходу артерии ровный»
  if (said && !remarksOf(`${said}дальше ${rest}`).some((remark) => remark.startsWith('дальше'))) return true;
  const last = (withoutTalk(said).trim() || before).split(/\n|[.!?]\s/).at(-1)!;
  const leaves =
    sections.some((section) => isNamedIn(section, rest)) || sectionOf(rest, sectionOf(last)) !== sectionOf(last);
  return last !== '' && !leaves && wordsIn(rest)[0]?.means !== 'rest';
}

const GOES_TO = /turn|section|onward|next|back|write|wait|talk|link/;

function cutFor({ means, start, end }: Stretch<Meaning>, phrase: string, around: Around): Stretch<Heard[]>[] {
  const { before, autotexts, sections, sectionOf } = around;
  const [order, rest] = [phrase.slice(start, end), phrase.slice(end)];
  if (means === 'insert') {
    const autotextIn = (name: string) => autoNamed(autotexts, norm(name));
    const unknown = remarksOf(rest)[0] ?? '';
    const names = wordsIn(rest).map((word) => rest.slice(0, word.end));
    const name = names.findLast(autotextIn) ?? rest.slice(0, rest.indexOf(unknown) + unknown.length);
    return [{ start, end: end + name.length, means: [{ autotext: autotextIn(name), said: order + name }] }];
  }
  const isOnward = /(?:дальше|далее)$/i.test(order) && wordsIn(phrase).some(({ means: role }) => !role);
  if (isOnward && staysHere(phrase.slice(0, start), asWritten(rest.trim()), around)) return [];
  const part = means === 'turn' || (isOnward && rest) ? [] : [{ command: means, said: order }];
  // «Раздел печень», «перейди к бицепсу»
  const name = asWritten(inside(rest, GOES_TO).trim());
  const isPlace = /(?:^| )(?:ко?|во?|на)(?: \S+){1,3}$/.test(phrase) && !dWords(name).some(isFinding);
  const section = sections[sectionNamed(sections, name)] ?? (means === 'turn' && isPlace && sections[sectionOf(name)]);
  if (section && /turn|clear|drop|norm/.test(means))
    return [{ start, end: phrase.length, means: [{ words: `${section.t}:` }, ...part] }];
  if (!/undo|stop|wait/.test(means)) return [{ start, end, means: part }];
  const words = dWords(rest).filter((word) => word !== 'про');
  // «Сотри кисту» means the last sentence if that is about it. A word alone, «сотри однородная», can't be taken back.
  if (means === 'undo' && words.length && (/^ про /.test(rest) || !order.includes(' '))) {
    const [last = ''] = (phrase.slice(0, start).trim() || before).split('\n').slice(-1);
    const subject = dWords(last).find((word) => !isAdjective(word) && !isPreposition(word)) ?? '';
    const isAbout = /^ не /.test(rest) || (words.some((word) => isFormOf(word, subject)) && !/\d/.test(rest));
    return [{ start, end: phrase.length, means: [{ ...(isAbout && { command: means }), said: order + rest }] }];
  }
  // «Пауза, телефон», «удали это, сосуд»; but «стоп контраста» is no order
  const isShort = words.length < 3 && !/\d/.test(rest) && !isAdjective(words.at(-1) ?? '');
  const isTalk = !tellsOfImages(rest) || (means === 'undo' && isShort);
  return isTalk || means === 'undo' ? [{ start, end: isTalk ? phrase.length : end, means: part }] : [];
}

/** What is said beside the orders, of which the next one is `next`. */
function wordsOf(piece: string, isWhole: boolean, next?: string): Heard[] {
  // «Ой, это сосуд, сотри» takes back what was said before, and «плевра по шаблону» keeps what stands there.
  if (next === 'undo' && (takesBack(piece) || !tellsOfImages(piece))) return [];
  if (next === 'keep' && !tellsOfFinding(piece)) return [];
  if (!isWhole && wordsIn(piece).every(({ means }) => /talk|not|link|last|rest|onward|stop/.test(means))) return [];
  // «Мне звонят»: no report speaks of the doctor.
  if (/(?<![а-яё])(?:я|мне|меня)(?![а-яё])/i.test(piece) && !tellsOfImages(piece)) return [{ said: piece.trim() }];
  const spoken = withoutTalk(piece);
  const isPlain = isWhole && !leadingMark(spoken) && !wordsIn(piece).some(({ means }) => means.endsWith('!'));
  const words = cleanPhrase((isPlain ? piece : spoken).replace(/^[\s,;]+|[\s,;]+$/g, ''), '');
  return words ? [{ words }] : [];
}

/** The parts of one breath in the order in which they were said. */
export function heardIn(said: string, around: Around): Heard[] {
  const { before, ready, autotexts, dictionary, sections } = around;
  const phrase = fixWords(said.trim(), dictionary);
  const normal = norm(phrase);
  const command = commandOf(normal);
  // «Сагиттальный», «селезёнка»: what comes next belongs to it.
  const last = dWords(before.split('\n').at(-1)!);
  const awaitsMore = isAdjective(last.at(-1) ?? '') || (last.length > 0 && last.every(isPlace));
  if (command && awaitsMore && /^(?:размер|норма|короче)$/.test(normal)) return [{ words: phrase }];
  if (command) return [{ command, said: phrase }];
  // «Печень» by itself names the organ: only «вставь печень» calls the autotext of that name.
  const isDescription = dWords(normal).every((word) => isPlace(word) || isFinding(word));
  const autotext = isDescription ? undefined : autoNamed(autotexts, normal);
  if (autotext) return [{ autotext, said: phrase }];
  // «Печень раздел», «теперь конус»; «к костям» needs another word, and «аорта» is one of several in its section.
  const place = asWritten(inside(phrase, GOES_TO).trim());
  const section = sections[sectionNamed(sections, place)];
  const isTitle = section && !section.aliases?.some((alias) => norm(alias) === norm(place));
  const isTurnedTo =
    place !== asWritten(phrase) && !/^и /i.test(phrase) && !wordsIn(phrase).some(({ means }) => means === 'link');
  if (place && isTurnedTo && (section || dWords(place).every(isStructure)))
    return [{ words: isTitle ? `${section.t}:` : place }];

  const isOfFeet = wholeWord('стоп[ыуеа]?').test(low(ready()));
  const orders = ordersIn(wordsIn(phrase)).filter(({ means }) => means !== 'stop' || !isOfFeet);
  const parts: Heard[] = [];
  let from = 0;
  for (const { start, end, means } of orders.flatMap((order) => cutFor(order, phrase, around))) {
    // An order may have taken the words behind it.
    if (start < from) continue;
    const [next] = means;
    parts.push(...wordsOf(phrase.slice(from, start), false, next && 'command' in next ? next.command : ''), ...means);
    from = end;
  }
  return [...parts, ...wordsOf(phrase.slice(from), !from && !parts.length)];
}
