// no-i18n-file: spoken Russian
/**
 * Tells the words for the report from the orders to the program. Each breath comes through here before anything else reads
 * it, so that an order is obeyed or not understood, and never written.
 */
import type { Autotext, SectionHeading } from '../../base/records/report.ts';
import { correctedWords, onlyTakesBack, takesBack } from '../language/corrections.ts';
import { capitalised } from '../language/finishSentence.ts';
import { dWords } from '../language/forms.ts';
import { isFormOf } from '../language/nearWords.ts';
import { dOrd } from '../language/numbers.ts';
import { asWritten } from '../language/spelling.ts';
import { isFinding, isNoun, isStructure } from '../placing/learned.ts';
import { saysNormal } from '../placing/normal.ts';
import { namesOrgan } from '../placing/organNames.ts';
import { remarksOf } from '../placing/remarks.ts';
import { isAdjective, isPreposition } from '../placing/wordForms.ts';
import { type AssistantOrder, assistantOrder } from './assistantOrders.ts';
import { nominative } from './nominative.ts';
import { ordersIn, type SpokenOrder } from './orders.ts';
import { autoNamed, cleanPhrase, fixWords, norm, sectionCalled, sectionNamed } from './phrases.ts';
import { isName, longestName, withWhole } from './wholeOrders.ts';

export type VoiceCommand =
  Exclude<SpokenOrder['asks'], 'turn' | 'put' | 'auto' | 'talk'> | AssistantOrder | 'keep' | 'conclude' | 'move';

/** `said` by itself is not understood. */
export interface Order {
  said: string;
  command?: VoiceCommand;
  autotext?: Autotext;
  /** The words before an inserted size. */
  of?: string;
  /** The title of the section that takes what was said last. */
  to?: string;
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

/** «К правой почке»: the preposition before the name. */
const prepositionIn = ({ said, names }: SpokenOrder): string =>
  /[а-яё]+(?=\s*$)/i.exec(said.slice(0, said.indexOf(names)))?.[0] ?? '';

const asSubject = (order: SpokenOrder): string => nominative(asWritten(order.names), prepositionIn(order));

/** What turns to the section that an order names, or to something in it: what comes next is said of that. */
function turnTo(order: SpokenOrder, { sections }: Around): string {
  if (/^эт(?:о|а|и|у)/i.test(order.names)) return '';
  const name = asSubject(order);
  const called = sectionCalled(sections, name);
  const isOther = called?.aliases?.some((alias) => norm(alias) === norm(name));
  if (called && (!isOther || /раздел/i.test(order.said))) return `${called.t}:`;
  // «Перейди к холедоху» and «теперь левая», but «ну, теперь цифры»
  const words = dWords(name);
  if (words.some(isFinding)) return '';
  const isKnown = words.some((word) => isStructure(word) || namesOrgan(word) || /^(?:лев|прав)/.test(word));
  return isKnown || /^(?:ко?|до)$/.test(prepositionIn(order)) ? capitalised(`${name}:`) : '';
}

/** Only the last phrase can be taken back, and only when an order speaks of no other. */
function takesLast(names: string, before: string): boolean {
  // «Сотри второй узел»
  const named = dWords(names).filter((word) => (isOfReport(word) || isAdjective(word)) && !dOrd(word).length);
  const [last = '', another] = remarksOf(lastOf(before.trim(), /\n|[.!?]\s/));
  return named.length === 0 || (!another && named.every((word) => dWords(last).some((one) => isFormOf(one, word))));
}

/** What an order says for the report. */
function reportedIn(order: string): string {
  const said = order.replace(/(?<![а-яё])(?:туда|сюда)(?: же)?(?![а-яё])/gi, (there) => ' '.repeat(there.length));
  const words = Array.from(said.matchAll(/[^\s,.]+/g), ({ 0: word, index }) => ({
    word: norm(word),
    start: index,
    end: index + word.length,
  }));
  const [first, last] = [words.find(({ word }) => isOfPatient(word)), words.findLast(({ word }) => isOfPatient(word))];
  return first ? said.slice(first.start, last!.end).replace(/ +/g, ' ') : '';
}

/** What an order does, and which of its words are told of the patient. */
interface Obeyed {
  heard: Heard[];
  told?: string;
}

/** `before` was said before it, `rest` behind it in the same breath. */
function obeyed(order: SpokenOrder, before: string, rest: string, around: Around): Obeyed {
  const { asks, names, said } = order;
  // «Теперь левая не увеличена»
  const isStatement =
    rest && sectionNamed(around.sections, names) < 0 && dWords(names).every((word) => isAdjective(word));
  const place = names && !isStatement && turnTo(order, around);
  const heading = place ? [{ words: place }] : [];
  const { k, t: to } = (place && around.sections.find(({ t }) => place === `${t}:`)) || {};
  // What was concluded already stays.
  const isConclusion = k === 'concl';
  const isAlone = !rest && before === around.before;
  // «Стоп, нет, левая», «извините, не 15, а 22 мм»
  const [denial = ''] = (rest && /(?<![а-яё])(?:нет(?![а-яё])|не$)/i.exec(said)) || [];
  switch (asks) {
    case 'put': {
      // «Запиши его в рекомендации»
      if (to && isAlone && /(?:^| )(?:его|е[её]|их|эт[а-я]+|последн[а-я]+)(?= |$)/i.test(said))
        return { heard: [{ said, command: 'move', to }] };
      if (isConclusion) return { heard: [{ said, command: 'conclude' }] };
      if (place) return { heard: heading };
      // «И бурсит туда же добавь»
      const told = reportedIn(said);
      return names && (!told || /^(?:во?|на|ко?)$/.test(prepositionIn(order)))
        ? { heard: [{ said }] }
        : { heard: before === around.before ? [{ words: 'абзац' }] : [], told };
    }
    case 'turn':
      // «Нет, погоди, это слева» speaks of the last phrase.
      if (/(?:^| )(?:нет|это) /i.test(said) && /^с(?:лева|права)$/i.test(names)) return { heard: [] };
      if (isConclusion) return { heard: [{ said, command: 'conclude' }] };
      if (place || !names) return { heard: place ? heading : [{ said }] };
      // «Теперь обычная»
      if (dWords(names).some(isOfPatient) && !/^эт/i.test(names)) return { heard: [], told: names };
      return { heard: [{ said }] };
    case 'clear':
    case 'drop':
      return { heard: [...heading, { said, command: asks }] };
    case 'auto':
      return { heard: [{ said }] };
    case 'undo':
      if (/(?<![а-яё])слов[оа](?![а-яё])/i.test(said)) return { heard: [{ said, command: 'edit' }] };
      return { heard: [{ said, ...(takesLast(names, before) && { command: 'undo' }) }] };
    case 'size': {
      const isSize = /мер/i.test(said);
      // «Вставь холецистит» asks for a text that nobody has stored.
      if (!isSize && dWords(said).some(isFinding)) return { heard: [{ said }] };
      return {
        heard: [{ said, command: 'size', ...(isSize && !takesLast(names, before) && { of: `размер ${names}` }) }],
      };
    }
    case 'norm': {
      // Their ready text stands there already.
      if (/остальн|прочи|друг/i.test(said) || (!names && before !== around.before))
        return { heard: [{ said, command: 'keep' }] };
      const named = sectionCalled(around.sections, asSubject(order))
        ? [asSubject(order)]
        : asSubject(order).split(' и ');
      return { heard: names ? named.map((name) => ({ words: `${name} норма` })) : [{ said, command: 'norm' }] };
    }
    case 'edit':
      // «Допиши артроз сустава»
      if (/^(?:и )?(?:доп|доб|припи)/i.test(said) && !/ слов/.test(said))
        return { heard: [{ words: 'абзац' }], told: reportedIn(said) };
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
  (/talk|stop/.test(asks) || (asks === 'edit' && !/ на /.test(said)) || /^нет не /i.test(said)) &&
  (onlyTakesBack(said) ||
    (takesBack(said) && (dWords(correctedWords(said)).some(isOfPatient) || /^\d/.test(correctedWords(said)))));

const ONWARD = /(?:^| )(?:дальше|далее|теперь) (?=([а-яёa-z]+))/i;
/** «Печень обычная, дальше почки» turns there, but «просвет сужен, дальше обычный» and «дальше от печени» tell where. */
function withoutOnward(words: string, around: Around): string {
  const { before, sectionOf } = around;
  const onward = ONWARD.exec(words);
  if (!onward || isPreposition(onward[1]!)) return words;
  const [told, rest] = [words.slice(0, onward.index), words.slice(onward.index + onward[0].length)];
  if (!told && isName(rest, around.sections))
    return turnTo({ asks: 'turn', names: rest, said: words, start: 0, end: words.length }, around);
  // «Видны дальше сорок шестого среза»
  if (told && !dWords(rest).slice(0, 3).some(isStructure)) return words;
  const here = sectionOf(lastOf(told || before.trim(), /\n|[.!?]\s/));
  return sectionOf(rest, here) === here && (told || saysNormal(rest)) ? words : `${told} ${rest}`.trim();
}

/** «Печень норма и селезёнка тоже норма» says two things. */
function normsIn(words: string): string[] {
  const norms = words.split(/(?<= норма) (?:[иа] )?/);
  return norms.every((one) => /^[^\d]+ норма$/.test(one))
    ? norms.map((one) => one.replace(/ (?:тоже|также)(?= норма$)/, ''))
    : [words];
}

function wordsOf(piece: string): { words: string }[] {
  const words = cleanPhrase(piece.replace(/ +/g, ' ').replace(/^[\s,;]+|[\s,;]+$/g, ''), '');
  return dWords(words).every(isPreposition) && !/[\da-z]/i.test(words)
    ? []
    : normsIn(words).map((one) => ({ words: one }));
}

/** «Добавь в заключение протрузию и стеноз», «и консультацию в рекомендации» */
const asAdded = (words: string): string =>
  words.replace(
    /^( *)(?:и |а |ещё |плюс )*([^,]+?)(?= и |,|$)/,
    (_, blank: string, first: string) => blank + nominative(first),
  );

/** What else the conclusion is called. */
const CONCLUSION = /^(?:выводы?|итог|резюме)(?=[\s:.,]|$)/i;

const TO_LEVEL = /^((?:[а-яё]+ )*)((?:Th|[CLS])\d+-(?:Th|[CLS])\d+)$/;

/** «Аорта», «L3-L4» and «следующий уровень L3-L4» by themselves turn there, but neither «на уровне L3-L4» nor «справа L3-L4». */
function partNamed(words: string, sections: readonly SectionHeading[]): string | undefined {
  const [, lead = '', level] = TO_LEVEL.exec(words) ?? [];
  const isPlace = (word: string) =>
    !/^(?:с|выше|ниже|следующ.*|уров.*|диск.*|сегмент.*)$/.test(word) && (isPreposition(word) || isOfPatient(word));
  if (level) return dWords(lead).some(isPlace) ? undefined : (sections[sectionNamed(sections, level)]?.t ?? level);
  const isCalled = ({ k, aliases = [] }: SectionHeading) => !k && aliases.some((name) => norm(name) === norm(words));
  return !isFinding(norm(words)) && sections.some(isCalled) ? words : undefined;
}

/** The parts of one breath in the order in which they were said. */
export function heardIn(said: string, around: Around): Heard[] {
  const { before, autotexts, sections } = around;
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
  let [from, text, isAdded] = [0, '', false];
  const report = () => wordsOf(isAdded ? asAdded(text) : text);
  for (const found of ordersIn(phrase)) {
    if (found.start < from) continue;
    // «Ой», «стоп, нет, левая» correct what was said.
    if (correctsWords(found.asks, phrase.slice(found.start))) {
      text += phrase.slice(from, found.end).replace(/стоп,? ?/i, '');
      from = found.end;
      continue;
    }
    const order = withWhole(found, phrase, from, sections);
    text += phrase.slice(from, order.start);
    const isTold = text.trim() !== '' || parts.some((part) => 'words' in part);
    // «Вставь норма шейный, в печени киста»: the doctor may have given a text any name.
    const called =
      /^(?:встав|автотекст)/i.test(order.said) &&
      longestName(phrase.slice(order.start), (one) => autoNamed(autotexts, norm(one)) !== undefined);
    from = called ? order.start + called.length : order.end;
    const { heard, told = '' } = called
      ? { heard: [{ autotext: autoNamed(autotexts, norm(called))!, said: called }] }
      : obeyed(order, isTold ? phrase.slice(0, order.start).trim() : before, norm(phrase.slice(from)), around);
    // What is said around a mere aside is one phrase.
    if (heard.length) {
      // «Киста почки, запиши в дополнительно»
      const isBehind = (order.asks === 'put' || /^(?:это )?в /i.test(order.said)) && !phrase.slice(from).trim();
      isAdded ||= isBehind;
      parts.push(...(isBehind ? [...heard, ...report()] : [...report(), ...heard]));
      [text, isAdded] = ['', order.asks === 'put'];
    }
    text += ` ${told}`;
  }
  text += phrase.slice(from);
  if (from) return [...parts, ...report()];
  const words = withoutOnward(cleanPhrase(phrase, ''), around);
  const part = awaitsMore ? undefined : partNamed(words, sections);
  return part ? [{ words: `${part}:` }] : normsIn(words).map((one) => ({ words: one }));
}
