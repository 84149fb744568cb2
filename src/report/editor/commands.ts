// no-i18n-file: spoken Russian
/**
 * Tells the words for the report from the orders to the program. Each breath comes through here before anything else reads
 * it, so that an order is obeyed or not understood, and never written.
 */
import type { Autotext } from '../../base/records/report.ts';
import { low, wholeWord } from '../../base/wordEdges.ts';
import { dWords } from '../language/forms.ts';
import { PARAGRAPH } from '../language/spokenMarks.ts';
import { goesOn } from '../placing/anyReport.ts';
import { isFinding, isStructure } from '../placing/learned.ts';
import { remarksOf } from '../placing/remarks.ts';
import { isAdjective, OF_PLACE } from '../placing/wordForms.ts';
import { autoNamed, cleanPhrase, fixWords, norm } from './phrases.ts';

export type VoiceCommand = keyof typeof COMMANDS;

const LAST = '(?: (?:последн[а-яё]+|это|эту|фразу|предложение|слово)(?![а-яё]))+';
const ONWARD = '(?:(?:ид|пойд|ед|перейд)[её]м|переходим|двигаемся|смотрим|поехали|пошли)';

/**
 * No report holds the words of `anywhere`: only the program is told to do something. The others are commands when nothing else
 * is said with them.
 */
const COMMANDS = {
  stop: {
    anywhere:
      'стоп (?:диктовка|запись)|хватит (?:диктовать|на сегодня)|(?:останови|закончи|выключи)(?:ть)? (?:диктовку|запись|микрофон)',
    alone: 'стоп|хватит',
  },
  norm: { anywhere: '(?:верни|вернуть) (?:шаблон|норму)', alone: 'норма' },
  drop: { anywhere: '(?:убери|убрать) (?:шаблон|норму)|без шаблона' },
  clear: { anywhere: '(?:очисти(?:ть)?|сотри|удали|убери) (?:раздел|вс[её]|текст)|очисти', alone: 'очистить' },
  undo: { anywhere: `(?:отмени|сотри|удали|убери)${LAST}|отмени|сотри`, alone: 'отмен[а-я]{0,3}' },
  line: { alone: PARAGRAPH },
  next: { anywhere: 'следующий раздел', alone: `(?:${ONWARD} )?(?:дальше|далее)` },
  prev: { anywhere: 'предыдущий раздел', alone: 'назад' },
  size: { anywhere: 'встав(?:ь|ьте|ить) (?:последн[а-яё]+ )?(?:размеры?|измерени[ея])', alone: 'размер' },
  settle: { anywhere: 'встав(?:ь|ить) в описание', alone: 'в описание|в обычный текст' },
  confirm: {
    alone: '(?:подтверди(?:ть)?|подтверждаю|все (?:типичное )?верно)(?: (?:все|это|типичное|спасибо))*',
  },
  short: { alone: 'сжать|сожми|сжато|короче' },
  close: { anywhere: '(?:закрой|закрыть|убери|убрать) помощника?' },
} satisfies Record<string, { anywhere?: string; alone?: string }>;

const patterns = Object.entries(COMMANDS) as [VoiceCommand, { anywhere?: string; alone?: string }][];
const WHOLE = patterns.map(
  ([command, { anywhere, alone }]) =>
    [command, new RegExp(`^(?:${[anywhere, alone].filter(Boolean).join('|')})$`)] as const,
);
/** An autotext's name follows «вставь». */
const ORDER = wholeWord(
  [...patterns.flatMap(([, { anywhere }]) => anywhere ?? []), '(встав(?:ь|ьте|ить))'].join('|'),
  'gi',
);

/** «Так, стоп», «ой, отмени, пожалуйста» */
const BESIDE = '(?:ну|так|вот|э+|ой|вс[её]|давай(?:те)?|теперь|ладно|хорошо|значит|итак|пожалуйста|спасибо)';
const BESIDE_BEFORE = new RegExp(`^(?:[\\s,.;]*${wholeWord(BESIDE).source})+`, 'i');
const BESIDE_BEHIND = new RegExp(`(?:${wholeWord(BESIDE).source}[\\s,.;]*)+$`, 'i');
/** «Нет, отмени» denies nothing, unlike «жидкости нет, отмени». */
const withoutTalk = (text: string): string =>
  text
    .replace(BESIDE_BEFORE, '')
    .replace(BESIDE_BEHIND, '')
    .replace(/^[\s,.;]*нет[\s,.;]*$/i, '');

const STOP = /[\s,.;]+(?:стоп|хватит)[.!\s]*$/i;
const NEXT = wholeWord(`(${ONWARD} )?(?:дальше|далее)`, 'gi');
const LEADS_ON = /(?:прослеж|распростран|продолж|ид[её]т|идут|уход|проход(?:ит|ят)|тян)[а-яё]*$/i;
const WHERE_TO =
  /^(?:к(?:низу|верху|зади|переди|наружи|нутри)|вниз|вверх|вглубь|(?:кауд|крани|латер|меди|дист|проксим|вентр|дорс)ально)(?![а-яё])/i;
const AND = /(?:^|\s)и(?: так)?$/i;
/** «Прослеживается дальше на 9 мм», «кпереди и далее», «далее книзу» */
const isOnItsWay = (last: string, rest: string): boolean =>
  AND.test(last) || WHERE_TO.test(rest) || (LEADS_ON.test(last) && (!rest || OF_PLACE.test(rest.split(' ', 1)[0]!)));

export function commandOf(normal: string): VoiceCommand | undefined {
  const bare = withoutTalk(normal).trim();
  return WHOLE.find(([, pattern]) => pattern.test(normal) || pattern.test(bare))?.[0];
}

export type Heard = { words: string } | { command: VoiceCommand; said: string } | { autotext?: Autotext; said: string };

export interface Around {
  /** What was said last where the phrase goes. */
  before: string;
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

/** «Печень» by itself names the organ: only «вставь печень» calls the autotext of that name. */
const isDescription = (phrase: string): boolean =>
  dWords(phrase).every((word) => isStructure(word) || isFinding(word) || isAdjective(word));

interface Cut {
  start: number;
  end: number;
  /** What stands there in place of the words; nothing where only a sentence ends. */
  part: Heard[];
}

/** Where the doctor goes on to something else; not in «просвет сужен, дальше обычный». */
function cutsAtNext(phrase: string, before: string): Cut[] {
  return [...phrase.matchAll(NEXT)].flatMap(({ 0: word, 1: onward, index: start }) => {
    const end = start + word.length;
    const [said, rest] = [withoutTalk(phrase.slice(0, start)).trim() || before, phrase.slice(end).trim()];
    const last = said
      .split(/\n|[.!?]\s/)
      .at(-1)!
      .replace(/[\s,.;]+$/, '');
    const isText = !onward && (isOnItsWay(last, rest) || (rest !== '' && last !== '' && goesOn(last, rest)));
    const part: Heard[] = rest ? [] : [{ command: 'next', said: word }];
    return isText ? [] : [{ start, end, part }];
  });
}

/** The autotext whose name the words begin with, and what they say of it. Of an unknown one the name is the first remark. */
function autotextIn(words: string, autotexts: readonly Autotext[]): { name: string; autotext?: Autotext } {
  const ends = [...words.matchAll(/[\p{L}\d]+/gu)].map(({ 0: word, index }) => index + word.length).reverse();
  for (const end of ends) {
    const name = words.slice(0, end);
    const autotext = autoNamed(autotexts, norm(name));
    if (autotext) return { name, autotext };
  }
  return { name: words.slice(0, words.indexOf(remarksOf(words)[0] ?? '') + (remarksOf(words)[0]?.length ?? 0)) };
}

function orderAt(
  { 0: order, 1: insert, index: start }: RegExpExecArray,
  phrase: string,
  autotexts: readonly Autotext[],
) {
  const end = start + order.length;
  const command = insert ? undefined : commandOf(norm(order));
  if (command) return { start, end, part: [{ command, said: order }] };
  const { name, autotext } = autotextIn(phrase.slice(end), autotexts);
  return { start, end: end + name.length, part: [{ autotext, said: order + name }] };
}

/** The parts of one breath in the order in which they were said. */
export function heardIn(said: string, { before, ready, autotexts, dictionary }: Around): Heard[] {
  const phrase = fixWords(said.trim(), dictionary);
  const normal = norm(phrase);
  const command = commandOf(normal);
  if (command && !(/^(?:размер|норма|короче)$/.test(normal) && awaitsMore(before))) return [{ command, said: phrase }];
  const autotext = isDescription(normal) ? undefined : autoNamed(autotexts, normal);
  if (autotext) return [{ autotext, said: phrase }];

  const ending = STOP.exec(phrase);
  const stop = ending && !wholeWord('стоп[ыуеа]?').test(low(ready())) ? ending : null;
  const told = phrase.slice(0, stop?.index);
  const orders: Cut[] = [...told.matchAll(ORDER)].map((found) => orderAt(found, told, autotexts));
  const cuts = [...orders, ...cutsAtNext(told, before)]
    .sort((a, b) => a.start - b.start)
    // «Дальше» may be a word of an autotext's name.
    .filter(({ start }, i, all) => start >= (all[i - 1]?.end ?? 0));
  const wordsFrom = (start: number, end?: number): Heard[] => {
    const piece = told.slice(start, end);
    const words = cleanPhrase((piece === phrase ? piece : withoutTalk(piece)).replace(/^[\s,;]+|[\s,;]+$/g, ''), '');
    return words ? [{ words }] : [];
  };
  return [
    ...cuts.flatMap(({ start, part }, i) => [...wordsFrom(cuts[i - 1]?.end ?? 0, start), ...part]),
    ...wordsFrom(cuts.at(-1)?.end ?? 0),
    ...(stop ? [{ command: 'stop' as const, said: stop[0].trim() }] : []),
  ];
}
