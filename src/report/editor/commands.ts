// no-i18n-file: spoken Russian
/**
 * Tells the words for the report from the orders to the program. Each breath comes through here before anything else reads
 * it, so that an order is obeyed or not understood, and never written.
 */
import type { Autotext, SectionHeading } from '../../base/records/report.ts';
import { correctedWords, onlyTakesBack, takesBack } from '../language/corrections.ts';
import { dWords } from '../language/forms.ts';
import { isFormOf } from '../language/nearWords.ts';
import { asWritten } from '../language/spelling.ts';
import { isFinding, isNoun, isStructure } from '../placing/learned.ts';
import { saysNormal } from '../placing/normal.ts';
import { namesOrgan } from '../placing/organNames.ts';
import { remarksOf } from '../placing/remarks.ts';
import { isAdjective, isPreposition } from '../placing/wordForms.ts';
import { type AssistantOrder, assistantOrder } from './assistantOrders.ts';
import { ordersIn, type SpokenOrder } from './orders.ts';
import { autoNamed, cleanPhrase, fixWords, norm, sectionCalled, sectionNamed } from './phrases.ts';

export type VoiceCommand = Exclude<SpokenOrder['asks'], 'turn' | 'put' | 'auto' | 'talk'> | AssistantOrder | 'keep';

/** `said` by itself is not understood. */
export interface Order {
  said: string;
  command?: VoiceCommand;
  autotext?: Autotext;
  /** The words before an inserted size. */
  of?: string;
}
export type Heard = { words: string } | Order;

export interface Around {
  /** What was said last where the phrase goes. */
  before: string;
  sections: readonly SectionHeading[];
  /** The section that a phrase belongs to when it was said in the one at `last`, or by default in the active one. */
  sectionOf(phrase: string, last?: number): number;
  autotexts: readonly Autotext[];
  /** The doctor's corrections of what is heard. */
  dictionary: string;
}

const isOfReport = (word: string): boolean => isStructure(word) || isFinding(word) || isNoun(word);
const isOfPatient = (word: string): boolean => isOfReport(word) || isAdjective(word) || /^с?(?:лев|прав)/.test(word);
const lastOf = (text: string, end: RegExp): string => text.split(end).at(-1)!;

/** What turns to the section that an order names, or to the named organ in it. */
function turnTo({ names, said }: SpokenOrder, { sections, sectionOf }: Around): string {
  const name = asWritten(names);
  const called = sectionCalled(sections, name);
  const isOrgan = called?.aliases?.some((alias) => norm(alias) === norm(name)) && norm(called.t) !== norm(name);
  // What comes next is said of it, and not of the others in its section.
  if ((isOrgan && !/раздел/i.test(said)) || (!called && isStructure(norm(name)))) return name;
  // «Перейди к холедоху», but «ну, теперь цифры»
  const isKnown = called ?? (dWords(name).some(namesOrgan) || /(?:^| )(?:ко?|до) /.test(said.replace(names, '')));
  return isKnown ? `${(called ?? sections[sectionOf(name)]!).t}:` : '';
}

/** Only the last phrase can be taken back, and only when an order speaks of no other. */
function takesLast(names: string, before: string): boolean {
  const named = dWords(names).filter((word) => isOfReport(word) || isAdjective(word));
  const [last = '', another] = remarksOf(lastOf(before.trim(), /\n|[.!?]\s/));
  return named.length === 0 || (!another && named.every((word) => dWords(last).some((one) => isFormOf(one, word))));
}

/** What an order does, and which of its words are told of the patient. */
interface Obeyed {
  heard: Heard[];
  told?: string;
}

/** `before` was said before it, `rest` behind it in the same breath. */
function obeyed(order: SpokenOrder, before: string, rest: string, around: Around): Obeyed {
  const { asks, names, said } = order;
  const place = names && turnTo(order, around);
  const heading = place ? [{ words: place }] : [];
  const isAlone = !rest && before === around.before;
  // «Стоп, нет, левая», «извините, не 15, а 22 мм»
  const [denial = ''] = (rest && /(?<![а-яё])(?:нет(?![а-яё])|не$)/i.exec(said)) || [];
  switch (asks) {
    case 'turn':
    case 'put':
      // «Теперь обычная»
      return place || !names ? { heard: place ? heading : [{ said }] } : { heard: [], told: names };
    case 'clear':
    case 'drop':
      return { heard: [...heading, { said, command: asks }] };
    case 'auto':
      return { heard: [{ said }] };
    case 'undo':
      return { heard: [{ said, ...(takesLast(names, before) && { command: 'undo' }) }] };
    case 'size': {
      const isSize = /мер/i.test(said);
      // «Вставь холецистит» asks for a text that nobody has stored.
      if (!isSize && dWords(said).some(isFinding)) return { heard: [{ said }] };
      return {
        heard: [{ said, command: 'size', ...(isSize && !takesLast(names, before) && { of: `размер ${names}` }) }],
      };
    }
    // The ready text of what is named stands there already.
    case 'norm':
      return { heard: [{ said, command: names || /остальн/i.test(said) ? 'keep' : 'norm' }] };
    case 'edit':
      return { heard: [{ said, command: 'edit' }] };
    case 'talk':
      return { heard: [], told: `${denial} ${names}` };
    // A new paragraph within a breath only ends the sentence before.
    case 'line':
      return { heard: [isAlone && !names ? { said, command: 'line' } : { words: 'абзац' }], told: names };
    case 'stop':
      return rest || names ? { heard: [], told: `${denial} ${names}` } : { heard: [{ said, command: 'stop' }] };
    default:
      return { heard: [{ said, command: asks }], told: names };
  }
}

/** Whether a report reads right only with these words. What comes next may say what is meant. */
const correctsWords = (asks: SpokenOrder['asks'], said: string): boolean =>
  /talk|stop|edit/.test(asks) &&
  (onlyTakesBack(said) || (takesBack(said) && dWords(correctedWords(said)).some(isOfPatient)));

const ONWARD = /(?:^| )(?:дальше|далее|теперь) (?=([а-яёa-z]+))/i;
/** «Печень обычная, дальше почки» turns there, but «просвет сужен, дальше обычный» and «дальше от печени» tell where. */
function withoutOnward(words: string, { before, sectionOf }: Around): string {
  const onward = ONWARD.exec(words);
  if (!onward || isPreposition(onward[1]!)) return words;
  const [told, rest] = [words.slice(0, onward.index), words.slice(onward.index + onward[0].length)];
  // «Видны дальше сорок шестого среза»
  if (told && !dWords(rest).slice(0, 3).some(isStructure)) return words;
  const here = sectionOf(lastOf(told || before.trim(), /\n|[.!?]\s/));
  return sectionOf(rest, here) === here && (told || saysNormal(rest)) ? words : `${told} ${rest}`.trim();
}

function wordsOf(piece: string): { words: string }[] {
  const words = cleanPhrase(piece.replace(/ +/g, ' ').replace(/^[\s,;]+|[\s,;]+$/g, ''), '');
  return dWords(words).every(isPreposition) && !/[\da-z]/i.test(words) ? [] : [{ words }];
}

/** The longest beginning of a text, in whole words, that is a name. */
function longestName(text: string, isName: (beginning: string) => boolean): string {
  const ends = Array.from(text.matchAll(/[^\s,.]+/g), ({ 0: word, index }) => index + word.length);
  return text.slice(0, ends.findLast((end) => isName(text.slice(0, end))) ?? 0);
}

/** With all of the section's name: «к жёлчному · пузырю, стенка 5 мм». */
function withWholeName(order: SpokenOrder, phrase: string, { sections }: Around): SpokenOrder {
  const start = order.end - order.names.length;
  const name = longestName(phrase.slice(start), (one) => sectionNamed(sections, one) >= 0);
  const isMore = order.said.endsWith(order.names) && name.length > order.names.length;
  return isMore ? { ...order, names: name, end: start + name.length } : order;
}

/** What else the conclusion is called. */
const CONCLUSION = /^(?:выводы?|итог|резюме)(?=[\s:.,]|$)/i;

/** The parts of one breath in the order in which they were said. */
export function heardIn(said: string, around: Around): Heard[] {
  const { before, autotexts } = around;
  const phrase = fixWords(said.trim(), around.dictionary).replace(CONCLUSION, 'заключение');
  const normal = norm(phrase);
  // «Сагиттальный», «селезёнка»: what comes next belongs to it.
  const last = dWords(lastOf(before, /\n/));
  const awaitsMore = isAdjective(last.at(-1) ?? '') || (last.length > 0 && last.every((word) => isStructure(word)));
  if (awaitsMore && /^(?:размер|норма|короче|(?:лев|прав)[а-я]{2})$/.test(normal)) return [{ words: phrase }];
  const command = assistantOrder(normal);
  if (command) return [{ command, said: phrase }];
  // «Печень» by itself names the organ: only «вставь печень» calls the autotext of that name.
  const autotext = dWords(phrase).every((word) => isOfReport(word) || isAdjective(word))
    ? undefined
    : autoNamed(autotexts, normal);
  if (autotext) return [{ autotext, said: phrase }];

  const parts: Heard[] = [];
  let [from, text] = [0, ''];
  for (const found of ordersIn(phrase)) {
    if (found.start < from) continue;
    // «Ой», «стоп, нет, левая» correct what was said.
    if (correctsWords(found.asks, phrase.slice(found.start))) {
      text += phrase.slice(from, found.end).replace(/стоп,? ?/i, '');
      from = found.end;
      continue;
    }
    // «Щитовидная железа норма поставь»
    const named = dWords(text + phrase.slice(from, found.start));
    if (found.asks === 'norm' && named.length && named.every((word) => isStructure(word) || isAdjective(word))) {
      text += `${phrase.slice(from, found.start)}${found.names} норма`;
      from = found.end;
      continue;
    }
    const order = /turn|put|clear|drop/.test(found.asks) ? withWholeName(found, phrase, around) : found;
    text += phrase.slice(from, order.start);
    // «Вставь норма шейный, в печени киста»: the doctor may have given a text any name.
    const called =
      /^(?:встав|автотекст)/i.test(order.said) &&
      longestName(phrase.slice(order.start), (one) => autoNamed(autotexts, norm(one)) !== undefined);
    from = called ? order.start + called.length : order.end;
    const { heard, told = '' } = called
      ? { heard: [{ autotext: autoNamed(autotexts, norm(called))!, said: called }] }
      : obeyed(order, phrase.slice(0, order.start).trim() || before, norm(phrase.slice(from)), around);
    // What is said around a mere aside is one phrase.
    if (heard.length) {
      // «Киста почки, запиши в дополнительно»
      parts.push(...(order.asks === 'put' ? [...heard, ...wordsOf(text)] : [...wordsOf(text), ...heard]));
      text = '';
    }
    text += ` ${told}`;
  }
  if (from) return [...parts, ...wordsOf(text + phrase.slice(from))];
  return [{ words: withoutOnward(cleanPhrase(phrase, ''), around) }];
}
