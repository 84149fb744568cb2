// no-i18n-file: spoken Russian
/**
 * Tells the words for the report from the orders to the program. Each breath comes through here before anything else reads
 * it, so that an order is obeyed or not understood, and never written.
 */
import type { Autotext, SectionHeading } from '../../base/records/report.ts';
import { low, wholeWord } from '../../base/wordEdges.ts';
import { dWords, sentencesOf } from '../language/forms.ts';
import { isFormOf } from '../language/nearWords.ts';
import { leadingMark, PARAGRAPH } from '../language/spokenMarks.ts';
import { isFinding, isNoun, isStructure } from '../placing/learned.ts';
import { remarksOf } from '../placing/remarks.ts';
import { isNamedIn } from '../placing/reportSubjects.ts';
import { isAdjective, isPreposition, OF_PLACE } from '../placing/wordForms.ts';
import { autoNamed, cleanPhrase, fixWords, norm, sectionNamed } from './phrases.ts';

export type VoiceCommand = keyof typeof COMMANDS;

const LAST =
  '(?: (?:последн[а-яё]+|это|эту|его|е[её]|фразу|предложение|слово|вставку|размер|измерение|автотекст)(?![а-яё]))+';
const BACK = '(?:отмени|сотри|удали|убери|зачеркни|вычеркни)';
const ONWARD = '(?:(?:ид|пойд|ед|перейд)[её]м|переходим|двигаемся|смотрим|поехали|пошли|пишем)';
const GO = '(?:перей(?:ди(?:те)?|д[её]м)|переходи(?:те|м)?|верн(?:ись|итесь|[её]мся)|иди(?:те)?|(?:ид|пойд)[её]м)';
const WAIT =
  '(?:пауза|минутк[уи]|секунд(?:у|очку)|подожди(?:те)?|продолж(?:аем|аю|им|или|ить)|дикт(?:овку|овать|ую)|пишем)';
const HERE = '(?: (?:сюда|туда|здесь))?';
const SIZE = '(?:размеры?|измерени[ея])';

/**
 * No report holds the words of `anywhere`: only the program is told to do something. The others are commands when nothing else
 * is said with them.
 */
const COMMANDS = {
  stop: {
    anywhere:
      'стоп (?:диктовка|запись)|хватит (?:диктовать|на сегодня)|(?:останови|закончи|выключи)(?:ть)? (?:диктовку|запись|микрофон)',
    alone: 'стоп|хватит|закончили|диктовка (?:за|о)кончена|на этом вс[её]',
  },
  norm: { anywhere: '(?:в остальном )?(?:верни|вернуть) (?:шаблон|норму)', alone: '(?:раздел )?норма' },
  drop: { anywhere: '(?:убери|убрать) (?:шаблон|норму)|шаблон убери|без шаблона' },
  clear: {
    anywhere: '(?:очисти(?:ть)?|сотри|удали|убери) (?:этот )?(?:раздел|вс[её]|текст)|очисти',
    alone: 'очистить',
  },
  close: { anywhere: '(?:закрой|закрыть|убери|убрать) помощника?' },
  undo: {
    anywhere: `${BACK}(?:${LAST})?|не пиши(?: это)?`,
    alone: `(?:отмен[а-я]{0,3}|отменяем|удалить|убрать)(?:${LAST})?`,
  },
  line: { alone: `(?:начни(?:те)? )?${PARAGRAPH}` },
  next: { anywhere: '(?:следующий|очередной) раздел', alone: `(?:${ONWARD} )?(?:дальше|далее)|следующий(?: сегмент)?` },
  prev: { anywhere: `(?:${GO} (?:в|на) )?предыдущий раздел`, alone: `(?:${GO} )?(?:назад|обратно)` },
  size: {
    anywhere: `встав(?:ь|ьте|ить)${HERE} (?:последн[а-яё]+ )?${SIZE}${HERE}|${SIZE} вставь${HERE}`,
    alone: 'размер',
  },
  settle: { anywhere: 'встав(?:ь|ить) в описание', alone: 'в описание|в обычный текст' },
  confirm: {
    alone: '(?:подтверди(?:ть)?|подтверждаю|все (?:типичное )?верно)(?: (?:все|это|типичное|спасибо))*',
  },
  /** The other sections have their ready text already. */
  keep: { alone: '(?:дальше )?(?:в )?(?:остальн(?:ое|ом)|вс[её])(?: вс[её]| тут)*(?: по)? шаблону?' },
  wait: { alone: `${WAIT}(?: ${WAIT})*` },
  spleen: { alone: '(?:измени|замени|исправь)(?:те)? \\S+ размер селезенки .+' },
  /** Nothing can do that yet: «замени окклюзия на стеноз». */
  edit: { alone: '(?:измени|замени|исправь|пропусти|отставить) .+' },
  short: { alone: 'сжать|сожми|сжато|короче' },
} satisfies Record<string, { anywhere?: string; alone?: string }>;

const patterns = Object.entries(COMMANDS) as [VoiceCommand, { anywhere?: string; alone?: string }][];
const WHOLE = patterns.map(
  ([command, { anywhere, alone }]) =>
    [command, new RegExp(`^(?:${[anywhere, alone].filter(Boolean).join('|')})$`)] as const,
);
/** «Так, стоп», «ой, отмени, пожалуйста» */
const BESIDE =
  '(?:ну|так|вот|э+|ой|вс[её]|давай(?:те)?|теперь|ладно|хорошо|значит|итак|пожалуйста|спасибо|можно|подожди|пишу|запиши)';
const BESIDE_BEFORE = new RegExp(`^(?:[\\s,.;]*${wholeWord(BESIDE).source})+`, 'i');
const BESIDE_BEHIND = new RegExp(`(?:${wholeWord(BESIDE).source}[\\s,.;]*)+$`, 'i');
const withoutTalk = (text: string): string => text.replace(BESIDE_BEFORE, '').replace(BESIDE_BEHIND, '');
/** «Нет, стоп, не то, отмени» denies nothing, unlike «жидкости нет, отмени». */
const ONLY_TALK = new RegExp(
  `^(?:[\\s,.;]*${wholeWord(`${BESIDE}|стоп|нет|не|то|это|неверно|неправильно|и|его|е[её]|назад|надо`).source})+[\\s,.;]*$`,
  'i',
);

/** «Мне звонят»: no report speaks of the doctor. */
const OF_DOCTOR = wholeWord('я|мне|меня');

/** A section's name follows «перейди к», and an autotext's «вставь». Infinitives and «раздел» may be words of a report. */
const ORDER = wholeWord(
  [
    ...patterns.flatMap(([, { anywhere }]) => anywhere ?? []),
    '(встав(?:ь|ьте|ить))',
    `((?:${GO}|(?<=^(?:(?:${BESIDE}|дальше|далее) )*)(?:перейти|вернуться|назад(?= [кв] )|раздел))(?! (?:дальше|далее))(?: (?:сразу|сначала|назад|обратно))*(?: (?:ко?|во?|на))?(?: раздел[ау]?)?)`,
    `((?<=^(?:${BESIDE} )*)(?:теперь|потом|назад|следующ(?:ий|ая|ее|ие)))`,
  ].join('|'),
  'gi',
);

const STOP = /[\s,.;]+(?:стоп|хватит)[.!\s]*$/i;
/** «Стоп, телефон» */
const STOP_FIRST = new RegExp(`^(?:${BESIDE} )*стоп `, 'i');
const NEXT = wholeWord(`(${ONWARD} )?(?:дальше|далее)`, 'gi');
const LEADS_ON = /(?:прослеж|распростран|продолж|ид[её]т|идут|уход|проход(?:ит|ят)|тян)[а-яё]*$/i;
const WHERE_TO =
  /^(?:от|по ходу|к(?:низу|верху|зади|переди|наружи|нутри)|вниз|вверх|вглубь|(?:кауд|крани|латер|меди|дист|проксим|вентр|дорс)ально)(?![а-яё])/i;
const AND = /(?:^|\s)(?:и(?: так)?|не)$/i;
/** «Прослеживается дальше на 9 мм», «кпереди и далее», «далее книзу» */
const isOnItsWay = (last: string, rest: string): boolean =>
  AND.test(last) || WHERE_TO.test(rest) || (LEADS_ON.test(last) && (!rest || OF_PLACE.test(rest.split(' ', 1)[0]!)));

export function commandOf(normal: string): VoiceCommand | undefined {
  const bare = withoutTalk(normal)
    .replace(/^(?:нет|стоп) /, '')
    .trim();
  return WHOLE.find(([, pattern]) => pattern.test(normal) || pattern.test(bare))?.[0];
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

/** «Сагиттальный», «селезёнка»: what comes next belongs to it, even «размер» or «норма». */
function awaitsMore(before: string): boolean {
  const words = dWords(before.split('\n').at(-1)!);
  return (
    isAdjective(words.at(-1) ?? '') ||
    (words.length > 0 && words.every((word) => isAdjective(word) || isStructure(word)))
  );
}

const isDescriptive = (word: string): boolean => isStructure(word) || isFinding(word) || isAdjective(word);
/** «Печень» by itself names the organ: only «вставь печень» calls the autotext of that name. */
const isDescription = (phrase: string): boolean => dWords(phrase).every(isDescriptive);
const tellsOfImages = (phrase: string): boolean =>
  /\d/.test(phrase) || dWords(withoutTalk(phrase)).some((word) => isDescriptive(word) || isNoun(word));

interface Cut {
  start: number;
  end: number;
  /** What stands there in place of the words; nothing where only a sentence ends. */
  part: Heard[];
}

/** «Дальше всё без особенностей» */
const OTHERS = /^(?:вс[её]|остальн[а-яё]+)(?![а-яё])/i;

/** Where the doctor goes on to another section; not in «просвет сужен, дальше обычный». */
function cutsAtNext(phrase: string, { before, sections, sectionOf }: Around): Cut[] {
  const namesSection = (rest: string): boolean =>
    sections.some((section) => isNamedIn(section, rest)) || sectionNamed(sections, rest.split(' ', 2).join(' ')) >= 0;
  const staysAt = (last: string, rest: string): boolean => {
    const at = sectionOf(last);
    return sectionOf(rest, at) === at && !namesSection(rest);
  };
  return [...phrase.matchAll(NEXT)].flatMap(({ 0: word, 1: onward, index: start }): Cut[] => {
    const end = start + word.length;
    const [said, rest] = [withoutTalk(phrase.slice(0, start)).trim() || before, phrase.slice(end).trim()];
    const last = said
      .split(/\n|[.!?]\s/)
      .at(-1)!
      .replace(/[\s,.;]+$/, '');
    const then = commandOf(norm(rest));
    const isText =
      !onward &&
      (isOnItsWay(last, rest) || (rest !== '' && !then && last !== '' && !OTHERS.test(rest) && staysAt(last, rest)));
    return isText ? [] : [{ start, end, part: !rest || then === 'next' ? [{ command: 'next', said: word }] : [] }];
  });
}

/** The longest name that the words begin with, and what it is called by. Of an unknown one the name is the first remark. */
function nameIn<T>(words: string, named: (name: string) => T | undefined): { name: string; found?: T } {
  const ends = [...words.matchAll(/[\p{L}\d]+/gu)].map(({ 0: word, index }) => index + word.length).reverse();
  for (const end of ends) {
    const name = words.slice(0, end);
    const found = named(name);
    if (found !== undefined) return { name, found };
  }
  return { name: words.slice(0, words.indexOf(remarksOf(words)[0] ?? '') + (remarksOf(words)[0]?.length ?? 0)) };
}

/** «Сотри про капсулу» means the last sentence if that is about it. A word alone, «сотри однородная», can't be taken back. */
function isAbout(text: string, what: string): boolean {
  const said = dWords(sentencesOf(text).at(-1) ?? '');
  const subject = said.find((word) => !isAdjective(word) && !isPreposition(word));
  const named = dWords(what).filter((word) => !/^(?:про|строчку)$/.test(word));
  const isSaid = (word: string, words: readonly string[]) => words.some((other) => isFormOf(word, other));
  return subject !== undefined && isSaid(subject, named) && named.every((word) => isSaid(word, said));
}

function orderAt(
  { 0: order, 1: insert, 2: turn, 3: then, index: start }: RegExpExecArray,
  phrase: string,
  { before, autotexts, sections, sectionOf }: Around,
): Cut | undefined {
  const end = start + order.length;
  const rest = phrase.slice(end);
  if (turn || then) {
    const { name, found } = nameIn(rest, (one) => sections[sectionNamed(sections, one)]);
    // «К бицепсу» is no title. What else is said there tells its section by itself.
    const section = found ?? (turn && name === rest ? sections[sectionOf(rest)] : undefined);
    if (section) return { start, end: end + name.length, part: [{ words: `${section.t}:` }] };
    return turn ? { start, end, part: [] } : undefined;
  }
  if (insert) {
    const { name, found: autotext } = nameIn(rest, (one) => autoNamed(autotexts, norm(one)));
    return { start, end: end + name.length, part: [{ autotext, said: order + name }] };
  }
  const command = commandOf(norm(order))!;
  if (command !== 'undo' || order.includes(' ') || !rest.trim() || ONLY_TALK.test(rest))
    return { start, end, part: [{ command, said: order }] };
  const isLast = isAbout(withoutTalk(phrase.slice(0, start)).trim() || before, rest);
  return { start, end: phrase.length, part: [{ ...(isLast && { command }), said: order + rest }] };
}

/** The parts of one breath in the order in which they were said. */
export function heardIn(said: string, around: Around): Heard[] {
  const { before, ready, autotexts, dictionary } = around;
  const phrase = fixWords(said.trim(), dictionary);
  const normal = norm(phrase);
  const command = commandOf(normal);
  if (command && !(/^(?:размер|норма|короче)$/.test(normal) && awaitsMore(before))) return [{ command, said: phrase }];
  const autotext = isDescription(normal) ? undefined : autoNamed(autotexts, normal);
  if (autotext) return [{ autotext, said: phrase }];

  const isOfFeet = () => wholeWord('стоп[ыуеа]?').test(low(ready()));
  const ending = STOP.exec(phrase);
  const stop = ending && !isOfFeet() ? ending : null;
  const told = phrase.slice(0, stop?.index);
  const orders = [...told.matchAll(ORDER)].flatMap((found) => orderAt(found, told, around) ?? []);
  if (!orders.length && STOP_FIRST.test(normal) && !tellsOfImages(normal) && !isOfFeet())
    return [{ command: 'stop', said: phrase }];
  const cuts = [...orders, ...cutsAtNext(told, around)]
    .sort((a, b) => a.start - b.start)
    // «Дальше» may be a word of an autotext's name.
    .filter(({ start }, i, all) => start >= (all[i - 1]?.end ?? 0));
  const wordsFrom = (from: Cut | undefined, to: Cut | undefined): Heard[] => {
    const piece = told.slice(from?.end, to?.start);
    if ((from?.part.length || to?.part.length) && ONLY_TALK.test(piece)) return [];
    const order = from || to ? commandOf(norm(piece)) : undefined;
    if (order) return [{ command: order, said: piece.trim() }];
    if (OF_DOCTOR.test(low(piece)) && !tellsOfImages(piece)) return [{ said: piece.trim() }];
    const spoken = withoutTalk(piece);
    const isWhole = piece === phrase && !leadingMark(spoken);
    const words = cleanPhrase((isWhole ? piece : spoken).replace(/^[\s,;]+|[\s,;]+$/g, ''), '');
    return words ? [{ words }] : [];
  };
  return [
    ...cuts.flatMap((cut, i) => [...wordsFrom(cuts[i - 1], cut), ...cut.part]),
    ...wordsFrom(cuts.at(-1), undefined),
    ...(stop ? [{ command: 'stop' as const, said: stop[0].trim() }] : []),
  ];
}
