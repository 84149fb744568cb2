// no-i18n-file: spoken Russian
/**
 * Tells the words for the report from the orders to the program. Each breath comes through here before anything else reads
 * it, so that an order is obeyed or not understood, and never written.
 */
import type { Autotext, SectionHeading } from '../../base/records/report.ts';
import { tellsVolume, VOLUME_ORDER } from '../drafting/volume.ts';
import { correctedWords, onlyTakesBack, takesBack } from '../language/corrections.ts';
import { capitalised } from '../language/finishSentence.ts';
import { dWords } from '../language/forms.ts';
import { isFormOf } from '../language/nearWords.ts';
import { asWritten } from '../language/spelling.ts';
import { isFinding, isNoun, isStructure } from '../placing/learned.ts';
import { saysNormal } from '../placing/normal.ts';
import { namesOrgan } from '../placing/organNames.ts';
import { isAdjective, isPreposition } from '../placing/wordForms.ts';
import { type AssistantOrder, assistantOrder } from './assistantOrders.ts';
import { isToldIn } from './named.ts';
import { nominative } from './nominative.ts';
import { isOrdering, ordersIn, type SpokenOrder } from './orders.ts';
import { autoNamed, cleanPhrase, fixWords, norm, sectionCalled, sectionNamed, stretchOf } from './phrases.ts';
import { isName, longestName, withWhole } from './wholeOrders.ts';

export type VoiceCommand =
  | Exclude<SpokenOrder['asks'], 'turn' | 'put' | 'count' | 'auto' | 'talk'>
  | AssistantOrder
  | 'keep'
  | 'conclude'
  | 'move'
  | 'add';

/** `said` by itself is not understood. */
export interface Order {
  said: string;
  command?: VoiceCommand;
  autotext?: Autotext;
  /** What it speaks of: the words before a size, the finding that goes or gets more words. */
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
/** Not what is left of «это просто складка · от дыхания» and «гляну · в корональной» */
const saysSomething = (text: string): boolean => /\d/.test(text) || dWords(text).some(isOfPatient);
const lastOf = (text: string, end: RegExp): string => text.split(end).at(-1)!;

const TO_LEVEL = /^((?:[а-яё]+ )*)((?:Th|[CLS])\d+-(?:Th|[CLS])\d+)$/;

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
  const isKnown =
    TO_LEVEL.test(name) || words.some((word) => isStructure(word) || namesOrgan(word) || /^(?:лев|прав)/.test(word));
  return isKnown || /^(?:ко?|до)$/.test(prepositionIn(order)) ? capitalised(`${name}:`) : '';
}

/** «Туда же», «ещё» */
const BESIDE = /^(?:и|а|что|туда|сюда|же|еще|тоже|также|там|забыл|пожалуйста|впереди|сразу)$/;
const isReported = (word: string): boolean => !BESIDE.test(word) && !isOrdering(word);

/** What an order says for the report. */
const reportedIn = (order: string): string =>
  stretchOf(order.replace(/(?<= |^)к н[а-яё]+(?: же)?(?= |$)/i, ''), isReported);

const INDEX_ORDER = 'посчитай индекс селезёнки';
/** «Её объём», «мне» */
const isOf = (word: string): boolean => /^(?:его|ее|их|мне|нам|сам[аи]?|теперь|точно)$/.test(word);

/** What an order takes back: what it names, «первую фразу», «предыдущее» behind another phrase; else the last phrase. */
function phraseMeant({ said, names }: SpokenOrder, before: string, around: Around): string | undefined {
  const phrases = around.before.trim().split(/\n|(?<=[.!?])\s/);
  if (/(?:^| )перв(?:ую|ое|ый) (?:фраз|предлож|строк)/i.test(said)) return phrases[0];
  if (/(?:^| )(?:предыдущ|прошл)/i.test(said) && before !== around.before) return phrases.at(-1);
  if (names || /последн|фраз|предлож|строк|(?:^| )это(?: |$)/i.test(said)) return names;
  // «Анализ сотри, он его сдал»
  const last = dWords(lastOf(before.trim(), /\n|[.!?]\s/));
  return dWords(said)
    .filter((word) => word.length > 2 && !isOrdering(word) && last.some((one) => isFormOf(one, word)))
    .join(' ');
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
      const preposition = prepositionIn(order);
      // «Добавь, что в верхушке»
      const isAdded = / что /.test(said.slice(0, said.indexOf(names))) || (!place && /(?:доп|доб|припи)/i.test(said));
      const isPlace =
        k !== undefined || (/^(?:во?|на)$/.test(preposition) && !isAdded) || /^(?:ко?|про|у)$/.test(preposition);
      const speaksOfTold =
        /(?:^| )(?:его|е[её]|их|эт[а-я]+|последн[а-я]+|предыдущ[а-я]+|фраз[а-я]+|стро[а-я]+|сказ[а-я]+)(?= |$)/i.test(
          said,
        );
      // «Запиши его в рекомендации»
      if (to && isAlone && speaksOfTold) return { heard: [{ said, command: 'move', to }] };
      // «И спленомегалию впиши в заключение»
      const told = speaksOfTold ? '' : reportedIn(isPlace ? said.replace(`${preposition} ${names}`, '') : said);
      if (isConclusion) return { heard: [{ said, command: 'conclude' }], told };
      // «Добавь к очагу, что он с кальцинатом»
      const isBehind = /^(?:ко?|про|у)$/.test(preposition) && (!place || isToldIn(around.before, names));
      if (isBehind && k === undefined && (rest || told)) return { heard: [{ said, command: 'add', of: names }], told };
      if (isPlace && place) return { heard: heading, told };
      return (isPlace && names) || (names && !told)
        ? { heard: [{ said }], told }
        : { heard: before === around.before || !rest ? [{ words: 'абзац' }] : [], told };
    }
    case 'turn':
      // «Нет, погоди, это слева» speaks of the last phrase.
      if (/(?:^| )(?:нет|это) /i.test(said) && /^с(?:лева|права)$/i.test(names)) return { heard: [] };
      if (isConclusion) return { heard: [{ said, command: 'conclude' }] };
      if (place || !names) return { heard: place ? heading : [{ said }] };
      // «Теперь обычная»
      if (dWords(names).some(isOfPatient)) return { heard: [], told: names };
      return { heard: [{ said }] };
    case 'drop': {
      // «Почка норма» was said, and no ready text chosen yet.
      const norms = around.before.split('\n').filter((one) => / норма$/.test(one));
      const of = norms.findLast((one) => !names || /^с?(?:лев|прав)/i.test(names) || isToldIn(one, names));
      return { heard: of ? [{ said, command: 'undo', of }] : [...heading, { said, command: asks }] };
    }
    case 'clear':
      return { heard: [...heading, { said, command: asks }] };
    case 'auto':
      return { heard: [{ said }] };
    case 'undo':
      if (/(?<![а-яё])слов[оа](?![а-яё])/i.test(said))
        return { heard: [{ said: names ? `слово ${names}` : said, command: 'edit' }] };
      return { heard: [{ said, command: 'undo', of: phraseMeant(order, before, around) }] };
    case 'count': {
      const asked = dWords(reportedIn(said)).filter((word) => !isOf(word));
      if (asked.every((word) => /^(?:индекс|селезен)/.test(word))) return { heard: [], told: INDEX_ORDER };
      const canCount = asked.includes('объем') && tellsVolume(`${around.before}\n${before}`);
      return { heard: [canCount ? { words: VOLUME_ORDER } : { said }] };
    }
    case 'size': {
      const isSize = /мер/i.test(said);
      // «Вставь холецистит» asks for a text that nobody has stored.
      if (!isSize && dWords(said).some(isFinding)) return { heard: [{ said }] };
      const isOfOther = isSize && names && !isToldIn(`${around.before}\n${before}`, names);
      return { heard: [{ said, command: 'size', ...(isOfOther && { of: reportedIn(said) }) }] };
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
  const norms = words.split(/(?<= норм[ау]) (?:[иа] )?/).map((one) => one.replace(/норму$/, 'норма'));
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

/** «Добавь к очагу» takes the words behind it along. */
function withAdded(parts: readonly Heard[]): Heard[] {
  const at = parts.findIndex((part) => 'command' in part && part.command === 'add');
  const [order, next] = parts.slice(at) as [Order, Heard?];
  return at >= 0 && next && 'words' in next ? parts.toSpliced(at, 2, { ...order, said: next.words }) : [...parts];
}

/** What else the conclusion and the advice are called. */
const CONCLUSION = /^(в )?(?:вывод(?:ы|ах)?|итог|резюме)(?=[\s:.,]|$)/i;
const ADVICE = /^рекомендаци[яю](?=[\s:.,]|$)/i;

/** «Аорта», «L3-L4» and «следующий уровень L3-L4» by themselves turn there, but neither «на уровне L3-L4» nor «справа L3-L4». */
function partNamed(words: string, sections: readonly SectionHeading[]): string | undefined {
  const [, lead = '', level] = TO_LEVEL.exec(words) ?? [];
  const isOfName = (word: string) => /^(?:с|выше|ниже|следующ.*|уров.*|диск.*|сегмент.*)$/.test(word);
  if (level) return dWords(lead).every(isOfName) ? (sections[sectionNamed(sections, level)]?.t ?? level) : undefined;
  const isCalled = ({ k, aliases = [] }: SectionHeading) => !k && aliases.some((name) => norm(name) === norm(words));
  return !isFinding(norm(words)) && sections.some(isCalled) ? words : undefined;
}

/** The parts of one breath in the order in which they were said. */
export function heardIn(said: string, around: Around): Heard[] {
  const { before, autotexts, sections } = around;
  const phrase = fixWords(said.trim(), around.dictionary)
    .replace(CONCLUSION, '$1заключение')
    .replace(ADVICE, 'рекомендации');
  const normal = norm(phrase);
  // «Сагиттальный», «селезёнка»: what comes next belongs to it.
  const last = dWords(lastOf(before, /\n/));
  const awaitsMore = isAdjective(last.at(-1) ?? '') || (last.length > 0 && last.every((word) => isStructure(word)));
  if (awaitsMore && /^(?:размер|норма|короче|(?:лев|прав)[а-я]{2})$/.test(normal)) return [{ words: phrase }];
  // Reports say it as well, but not by itself.
  if (normal === 'норма') return [{ command: 'norm', said: phrase }];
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
    const order = withWhole(found, phrase, from, sections, before);
    text += phrase.slice(from, order.start);
    const isTold = text.trim() !== '' || parts.some((part) => 'words' in part);
    // «Вставь норма шейный, в печени киста»: the doctor may have given a text any name.
    const called =
      /^(?:встав|автотекст)/i.test(order.said) &&
      longestName(phrase.slice(order.start), (one) => autoNamed(autotexts, norm(one)) !== undefined);
    from = called ? order.start + called.length : order.end;
    if (/talk|undo/.test(order.asks) && !saysSomething(phrase.slice(from))) from = phrase.length;
    const { heard, told = '' } = called
      ? { heard: [{ autotext: autoNamed(autotexts, norm(called))!, said: called }] }
      : obeyed(order, isTold ? phrase.slice(0, order.start).trim() : before, norm(phrase.slice(from)), around);
    // What is said around a mere aside is one phrase.
    if (heard.length) {
      // «Киста почки, запиши в дополнительно»
      const isBehind = (order.asks === 'put' || /^(?:это )?в /i.test(order.said)) && !phrase.slice(from).trim();
      isAdded ||= isBehind;
      if (isBehind) text = text.replace(/ (?:тоже|также|ещ[её]) *$/i, '');
      parts.push(...(isBehind ? [...heard, ...report()] : [...report(), ...heard]));
      [text, isAdded] = ['', order.asks === 'put'];
    }
    text += ` ${told}`;
  }
  text += phrase.slice(from);
  if (from) return withAdded([...parts, ...report()]);
  const words = withoutOnward(cleanPhrase(phrase, ''), around);
  const part = awaitsMore ? undefined : partNamed(words, sections);
  return part ? [{ words: `${part}:` }] : normsIn(words).map((one) => ({ words: one }));
}
