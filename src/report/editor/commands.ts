// no-i18n-file: spoken Russian
/**
 * Tells the words for the report from the orders to the program. Each breath comes through here before anything else reads
 * it, so that an order is obeyed or not understood, and never written.
 */
import type { Autotext } from '../../base/records/report.ts';
import { low, wholeWord } from '../../base/wordEdges.ts';
import { dWords } from '../language/forms.ts';
import { goesOn } from '../placing/anyReport.ts';
import { isFinding, isStructure } from '../placing/learned.ts';
import { isAdjective } from '../placing/wordForms.ts';
import { autoNamed, cleanPhrase, fixWords, norm } from './phrases.ts';

export type VoiceCommand = keyof typeof ALONE;

/** What is a command when nothing else is said with it. */
const ALONE = {
  stop: /^(стоп|стоп диктовка|хватит)$/,
  undo: /^отмен[а-я]{0,3}$/,
  norm: /^(норма|(верни|вернуть) шаблон)$/,
  drop: /^((убери|убрать) (шаблон|норму)|без шаблона)$/,
  clear: /^очисти(ть)?( раздел)?$/,
  line: /^((с )?(новой|красной) строки|новая строка|(новый )?абзац)$/,
  next: /^(следующий раздел|дальше|далее)$/,
  prev: /^(предыдущий раздел|назад)$/,
  size: /^(встав(ь|ить) (размер|измерение)|размер)$/,
  settle: /^((встав(ь|ить) )?в описание|в обычный текст)$/,
  confirm: /^(подтверди(ть)?|подтверждаю|все (типичное )?верно)( (все|это|типичное|спасибо))*$/,
  short: /^(сжать|сожми|сжато|короче)$/,
  close: /^(закрой|закрыть|убери|убрать) помощник/,
};

/** No report holds these words, so they are commands in the middle of a sentence, too. */
const AMONG_WORDS = wholeWord(
  [
    'стоп диктовка',
    'отмени',
    '(?:верни|вернуть|убери|убрать) (?:шаблон|норму)',
    'без шаблона',
    'очисти(?:ть)? раздел',
    '(?:следующий|предыдущий) раздел',
    '(?:закрой|закрыть|убери|убрать) помощника?',
    // Also an autotext, whose name ends the breath.
    'встав(?:ь|ить) (?:размер|измерение|.+$)',
  ].join('|'),
  'gi',
);

const STOP = /[\s,.;]+(?:стоп|хватит)[.!\s]*$/i;
const NEXT = wholeWord('дальше|далее', 'gi');
/** «Прослеживается дальше» */
const LEADS_ON = /(?:прослеж|распростран|продолж|ид[её]т|идут|уход|проход|тян)[а-яё]*$/i;

export const commandOf = (normal: string): VoiceCommand | undefined =>
  (Object.keys(ALONE) as VoiceCommand[]).find((command) => ALONE[command].test(normal));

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
  return [...phrase.matchAll(NEXT)].flatMap(({ 0: word, index: start }) => {
    const end = start + word.length;
    const [said, rest] = [phrase.slice(0, start).trim() || before, phrase.slice(end).trim()];
    const last = said
      .split(/\n|[.!?]\s/)
      .at(-1)!
      .replace(/[\s,.;]+$/, '');
    const isCommand = rest ? !last || !goesOn(last, rest) : !LEADS_ON.test(last);
    const part: Heard[] = rest ? [] : [{ command: 'next', said: word }];
    return isCommand ? [{ start, end, part }] : [];
  });
}

function commandIn(said: string, autotexts: readonly Autotext[]): Heard {
  const command = commandOf(norm(said));
  return command ? { command, said } : { autotext: autoNamed(autotexts, norm(said)), said };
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
  const orders = [...told.matchAll(AMONG_WORDS)].map(
    ({ 0: order, index: start }): Cut => ({
      start,
      end: start + order.length,
      part: [commandIn(order, autotexts)],
    }),
  );
  const cuts = [...orders, ...cutsAtNext(told, before)].sort((a, b) => a.start - b.start);
  const wordsFrom = (start: number, end?: number): Heard[] => {
    const words = cleanPhrase(told.slice(start, end).replace(/^[\s,;]+|[\s,;]+$/g, ''), '');
    return words ? [{ words }] : [];
  };
  return [
    ...cuts.flatMap(({ start, part }, i) => [...wordsFrom(cuts[i - 1]?.end ?? 0, start), ...part]),
    ...wordsFrom(cuts.at(-1)?.end ?? 0),
    ...(stop ? [{ command: 'stop' as const, said: stop[0].trim() }] : []),
  ];
}
