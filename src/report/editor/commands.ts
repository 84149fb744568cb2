// no-i18n-file: spoken Russian
/**
 * Tells the words for the report from the orders to the program. Each breath comes through here before anything else reads
 * it, so that an order is obeyed or not understood, and never written.
 */
import type { Autotext, SectionHeading } from '../../base/records/report.ts';
import { answerableIn, calculation, requestIn } from '../drafting/calculated.ts';
import { correctedWords, leadingBack, onlyTakesBack, takesBack } from '../language/corrections.ts';
import { capitalised } from '../language/finishSentence.ts';
import { dWords } from '../language/forms.ts';
import { isFormOf } from '../language/nearWords.ts';
import { asWritten } from '../language/spelling.ts';
import { withCorrectionsApplied } from '../placing/appliedCorrections.ts';
import { isFinding, isNoun, isSaidAbsent, isStructure } from '../placing/learned.ts';
import { saysNormal } from '../placing/normal.ts';
import { namesOrgan } from '../placing/organNames.ts';
import { isAdjective, isPredicate, isPreposition } from '../placing/wordForms.ts';
import { type AssistantOrder, assistantOrder } from './assistantOrders.ts';
import { takingIn } from './named.ts';
import { nominative } from './nominative.ts';
import { ADDING, ADDS, isOrdering, ordersIn, type SpokenOrder, usualness } from './orders.ts';
import { autoNamed, cleanPhrase, fixWords, norm, sectionCalled, sectionNamed, stretchOf } from './phrases.ts';
import { isToldIn } from './toldOf.ts';
import { endOfNewWords, longestName, WHERE, withWhole } from './wholeOrders.ts';

export type VoiceCommand =
  | Exclude<SpokenOrder['asks'], 'turn' | 'put' | 'count' | 'auto' | 'talk'>
  | AssistantOrder
  | 'keep'
  | 'conclude'
  | 'advise'
  | 'add';

/** `said` by itself is not understood. */
export interface Order {
  said: string;
  command?: VoiceCommand;
  autotext?: Autotext;
  /** What it speaks of: the words before a size, the finding that goes or gets more words. */
  of?: string;
}
export type Heard = { words: string } | Order;

export interface Around {
  /** What was said last where the phrase goes. */
  before: string;
  /** All that was dictated, where that is more. */
  dictated?: string;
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
/** «Класс u2a», «ymrt2 n0»: nobody talks so. */
const CODE = /[a-z]+\d|\d[a-z]/i;
const lastOf = (text: string, end: RegExp): string => text.split(end).at(-1)!;

/** «Её объём», «мне» */
const isOf = (word: string): boolean => /^(?:его|ее|их|мне|нам|сам[аи]?|теперь|точно)$/.test(word);

const TO_LEVEL = /^((?:[а-яё]+ )*)((?:Th|[CLS])\d+(?:-(?:Th|[CLS])\d+)?)$/;

/** What else the conclusion and the advice are called. */
const CONCLUSION = /^(в )?(?:вывод(?:ы|ах|у|ам)?|итогу?|резюме)(?=[\s:.,]|$)(?: так(?:ой|ов|ое|ие)(?= ))?/i;
const ADVICE = /^рекомендаци[яюи](?:(?=[:.,]|$)| (?=[а-яё\d]))/i;
/** «Рекомендации · консультация хирурга» names the section, and says what belongs there. */
const withAdviceNamed = (words: string): string =>
  words.replace(ADVICE, (name) => `рекомендации${name.endsWith(' ') ? ': ' : ''}`);

/** «К правой почке»: the preposition before the name. */
const prepositionIn = ({ said, names }: SpokenOrder): string =>
  /[а-яё]+(?=\s*$)/i.exec(said.slice(0, said.indexOf(names)))?.[0] ?? '';

/** «Краниовертебральный переход допиши сама» */
const withoutOrdering = (names: string): string =>
  stretchOf(names, (word) => !isOrdering(word) && !isOf(word)) || names;

function asSubject(order: SpokenOrder): string {
  const before = prepositionIn(order);
  // «Давай теперь правую ногу»
  const names = withoutOrdering(asWritten(order.names).replace(CONCLUSION, 'заключение'));
  return nominative(names, isPreposition(before) ? before : '');
}

/** What turns to the section that an order names, or to something in it: what comes next is said of that. */
function turnTo(order: SpokenOrder, { sections }: Around): string {
  const name = asSubject(order);
  const called = sectionCalled(sections, name);
  const isOther = called?.aliases?.some((alias) => norm(alias) === norm(name));
  if (called && (!isOther || /раздел/i.test(order.said))) return `${called.t}:`;
  // «Перейди к холедоху» and «теперь левая», but «ну, теперь цифры»
  const words = dWords(name);
  if (words.some((word) => isFinding(word) && usualness(word) === 3)) return '';
  const isKnown =
    TO_LEVEL.test(name) ||
    words.some((word) => isStructure(word) || namesOrgan(word) || /^(?:лев|прав)/.test(word)) ||
    /[ую]ю$/.test(order.names);
  return isKnown ? capitalised(`${name}:`) : '';
}

/** «Туда же», «ещё» */
const BESIDE = /^(?:и|а|что|туда|сюда|же|еще|тоже|также|там|забыл|пожалуйста|впереди|сразу)$/;
const isReported = (word: string): boolean => !BESIDE.test(word) && !isOrdering(word);

/** What an order says for the report. */
const reportedIn = (order: string): string =>
  stretchOf(order.replace(/(?<= |^)(?:к|вместо) (?:н|эт)[а-яё]+(?: же)?(?= |$)/i, ''), isReported);

/** What is to be added stands behind the order's verb, or else before it: «в самый конец допиши контроль», «камень впиши». */
function addedIn(order: string): string {
  const words = order.replace(WHERE, '').split(' ');
  const verb = words.findIndex((word) => isOrdering(norm(word)) || /^(?:вн|зан|вын)[её]с/i.test(word));
  const [before, behind] = [words.slice(0, Math.max(0, verb)), words.slice(verb + 1)].map((some) =>
    reportedIn(some.join(' ')),
  ) as [string, string];
  // «Стадию впиши T2»
  return /[а-яё]{3}/i.test(behind) ? behind : `${before} ${behind}`.trim();
}

const EARLIER = /(?:^| )(?:предыдущ|прошл)/i;

/** What an order takes back: what it names, else the last phrase. */
function phraseMeant({ said, names }: SpokenOrder, before: string, told: string): string {
  if (names || /последн|фраз|предлож|строк/i.test(said)) return names;
  // «Анализ сотри, он его сдал», but «сотри, это складка»
  const named = dWords(said.replace(/(?:^| )это(?: .*|$)/i, '')).filter((word) => word.length > 2 && !isOrdering(word));
  if (isToldIn(told, named.join(' '))) return named.join(' ');
  const last = dWords(lastOf(before.trim(), /\n|[.!?]\s/));
  return named.filter((word) => last.some((one) => isFormOf(one, word))).join(' ');
}

/** «Впиши, что дообследование не нужно», but neither «не пиши» nor «не надо» by itself */
const asksPlainly = (order: string): boolean =>
  dWords(order).some((word, i, words) => isOrdering(word) && words[i - 1] !== 'не');

const toldIn = ({ before, dictated }: Around): string => dictated || before;

/** What is to be worked out from the sizes that were told. */
function counted(asked: string, said: string, told: string): Heard {
  const words = calculation(asked, withCorrectionsApplied(asWritten(told)).text);
  return words ? { words } : { said };
}

/** «Про диск вычеркни и напиши: не выступает» */
const INSTEAD = /(?<! не) (?:[внз]а?)?пиши(?:те)?(?: так| что)? (.+)$/i;
/** «Нет, жидкость есть, предыдущее про жидкость убери» */
const CORRECTS_EARLIER = /^(?:(?:а|ой|ну|хотя) )*нет,? (.+ есть(?: .+)?) (?:предыдущ|прошл)[а-яё]+ /i;
const THERE = /^ (?:там|тут|здесь)(?: (?:ещ[её]|у нас|просто|только|всего))?(?= )/;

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
    rest && /[а-яё]/i.test(names) && sectionNamed(around.sections, names) < 0 && dWords(names).every(isAdjective);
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
      // «Кисту в заключение не надо»
      if (/(?:^| )не (?:надо|нужно|стоит|пиши|вноси|выноси|добавляй|включай)/i.test(said) && !asksPlainly(said))
        return { heard: [] };
      const preposition = prepositionIn(order);
      // «Добавь, что в верхушке»
      const isAdded = / что /.test(said.slice(0, said.indexOf(names))) || (!place && ADDS.test(said));
      // «Узлу допиши»
      const isToThing = /[ую]$/.test(names) && said.startsWith(`${names} `);
      const isOfTold =
        (isToThing || /^(?:ко?|про|у|где|слова)$/.test(preposition)) && !/(?:^| )(?:туда|сюда)(?= |$)/i.test(said);
      const isPlace = k !== undefined || (/^(?:во?|на)$/.test(preposition) && !isAdded) || isOfTold;
      const speaksOfTold =
        /(?:^| )(?:его|е[её]|их|эт[а-я]+|последн[а-я]+|предыдущ[а-я]+|фраз[а-я]+|стро[а-я]+|сказ[а-я]+)(?= |$)/i.test(
          said,
        );
      // «Запиши его в рекомендации»
      if (to && isAlone && speaksOfTold) return { heard: [{ said }] };
      // «И спленомегалию впиши в заключение»
      const own =
        speaksOfTold || (isOfTold && rest)
          ? ''
          : addedIn(isPlace ? said.replace(`${preposition} ${names}`.trim(), '') : said);
      // «В самый конец допиши контроль» says where it is to stand.
      const told = rest && !dWords(own).some((word) => isFinding(word) || isStructure(word)) ? '' : own;
      // «Запиши перелом в заключение»
      const command = k === 'rec' ? 'advise' : 'conclude';
      if (k && told && !rest) return { heard: [{ said, command, of: asAdded(told, said) }] };
      if (k === 'rec' && !isAlone) return { heard: [{ said, command }], told };
      if (isConclusion) return { heard: [{ said, command: 'conclude' }], told };
      // «Добавь к очагу, что он с кальцинатом»
      const isBehind = isOfTold && (!place || preposition === 'слова' || isToldIn(toldIn(around), names));
      if (isBehind && k === undefined && (rest || told)) return { heard: [{ said, command: 'add', of: names }], told };
      if (isPlace && place) return { heard: to ? heading : [{ words: 'абзац' }, ...heading], told };
      return (isPlace && names) || (names && !told)
        ? { heard: [{ said }], told }
        : { heard: before === around.before || !rest ? [{ words: 'абзац' }] : [], told };
    }
    case 'turn':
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
    case 'undo': {
      if (/(?<![а-яё])слов[оа](?![а-яё])/i.test(said))
        return { heard: [{ said: names ? `слово ${names}` : said, command: 'edit' }] };
      const [, instead = ''] = INSTEAD.exec(said) ?? CORRECTS_EARLIER.exec(said) ?? [];
      const of = phraseMeant(order, before, toldIn(around));
      return { heard: [{ said: said.replace(INSTEAD, ''), command: 'undo', of }], told: instead };
    }
    case 'count': {
      if (/(?:^| )не /i.test(said)) return { heard: [] };
      const answer = counted(reportedIn(said), said, `${toldIn(around)}\n${before}`);
      // «ПСА 7,8 посчитай плотность» tells a value, whatever follows from it.
      const [value = ''] = ('words' in answer ? undefined : /^.*?\d\S*(?: [мс]м)?(?= )/.exec(said)) ?? [];
      return { heard: [answer], told: dWords(value).some(isOrdering) ? '' : value };
    }
    case 'size': {
      const isSize = /мер/i.test(said);
      // «Вставь холецистит» asks for a text that nobody has stored.
      if (!isSize && dWords(said).some(isFinding)) return { heard: [{ said }] };
      // «Очаги до 3 мм, вставь, в лобных долях»
      if (rest && /^вставь(?:те)?(?: что)?$/i.test(said)) return { heard: [], told: names };
      // «Вставь измерение · смещён»
      if (dWords(names).some(isPredicate) && said.endsWith(names))
        return { heard: [{ said: said.slice(0, -names.length).trim(), command: 'size' }], told: names };
      const told = `${around.before}\n${before}`;
      if (!isSize || !names || isToldIn(lastOf(told.trim(), /\n/), names))
        return { heard: [{ said, command: 'size' }] };
      // «Последний замер в выпот», but «размер выпота в кармане»
      const isPlace = isToldIn(told, names) || /замер|измер|последн/i.test(said);
      return { heard: [{ said, command: 'size', of: isPlace ? names : reportedIn(said) }] };
    }
    case 'norm': {
      // Their ready text stands there already, as does that of all «что я не назвала».
      if (/остальн|прочи|друг/i.test(said) || (!names && (before !== around.before || / не /i.test(said))))
        return { heard: [{ said, command: 'keep' }] };
      const named = partsNamed(asWritten(withoutOrdering(names)), around.sections, prepositionIn(order));
      return { heard: names ? named.map((name) => ({ words: `${name} норма` })) : [{ said, command: 'norm' }] };
    }
    case 'edit':
      // «Поменяй на 23, я перемерила»
      return { heard: [{ said: said.replace(/(?<=\d(?:\s?[мс]м)?),? я [а-яё ]+$/i, ''), command: 'edit' }] };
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

/** «Извините, в 7 сегменте гемангиома 24 мм»: the right value comes next, however much is said behind it. */
const VALUE_NEXT = /^(?:(?:во?|на|по) )?(?:[св]?лев|[св]?прав|(?:th|[cls])?\d)/i;
const namesValue = (said: string): boolean => {
  const turn = leadingBack(said);
  return turn !== '' && VALUE_NEXT.test(said.slice(turn.length));
};

/** Whether a report reads right only with these words. What comes next may say what is meant. */
const correctsWords = (asks: SpokenOrder['asks'], said: string): boolean =>
  (/talk|stop|wait/.test(asks) || /^нет не /i.test(said)) &&
  (onlyTakesBack(said) ||
    (takesBack(said) &&
      (dWords(correctedWords(said)).some(isOfPatient) ||
        /^(?:\d|(?:во? )?(?:[clst]|th)\d)/i.test(correctedWords(said)))));

const ONWARD = /(?:^| )(?:дальше|далее|теперь) (?=([а-яёa-z]+))/i;
/** «Печень обычная, дальше почки» turns there, but «просвет сужен, дальше обычный» and «дальше от печени» tell where. */
function withoutOnward(words: string, around: Around): string {
  const { before, sectionOf } = around;
  const onward = ONWARD.exec(words);
  if (!onward || isPreposition(onward[1]!)) return words;
  const [told, rest] = [words.slice(0, onward.index), words.slice(onward.index + onward[0].length)];
  // Nothing goes on behind «смещения нет».
  if (/ нет$/i.test(told) && dWords(rest).some(isPredicate)) return `${told} ${rest}`;
  // «Видны дальше сорок шестого среза»
  if (told && !dWords(rest).slice(0, 3).some(isStructure)) return words;
  const last = sectionOf(lastOf(before.trim(), /\n|[.!?]\s/));
  // «С уровнями жидкости» goes on with the bowel.
  const here = told ? sectionOf(told, last) : last;
  return sectionOf(rest, here) === here && (told || saysNormal(rest)) ? words : `${told} ${rest}`.trim();
}

const isOrgan = (name: string): boolean =>
  dWords(name).some((word) => isStructure(word) || namesOrgan(word)) && !isAdjective(dWords(name).at(-1)!);

/**
 * «Хрящ и костный мозг», «печень селезёнка почки», but neither «почки и мочеточники» where one section describes both nor
 * «сухожилия сгибателей и разгибателей».
 */
function partsNamed(names: string, sections: readonly SectionHeading[], preposition = ''): string[] {
  const isCalled = (name: string) =>
    !name.endsWith(' и') && sectionCalled(sections, nominative(name, preposition)) !== undefined;
  const parts: string[] = [];
  for (let rest = names; rest; ) {
    const name = longestName(rest, isCalled);
    if (!name) {
      const [first = '', ...others] = names.split(' и ');
      const organs = nominative(names, preposition).split(' и ');
      // «Лобные и клиновидные пазухи» are of one noun.
      return organs.every(isOrgan) ? organs : [[nominative(first, preposition), ...others].join(' и ')];
    }
    parts.push(nominative(name, preposition));
    rest = rest.slice(name.length).replace(/^[\s,]+(?:и )?/, '');
  }
  return parts;
}

/** «Печень норма и селезёнка тоже норма» says two things, and «хрящ и костный мозг норма» does. */
function normsIn(words: string, sections: readonly SectionHeading[]): string[] {
  const norms = words.split(/(?<= норм[ау]) (?:[иа] )?/).map((one) => one.replace(/норму$/, 'норма'));
  if (!norms.every((one) => /^[^\d]+ норма$/.test(one))) return [words];
  return norms.flatMap((one) => {
    const names = one.replace(/(?: (?:тоже|также))? норма$/, '');
    return partsNamed(names, sections).map((part) => `${part} норма`);
  });
}

function wordsOf(piece: string, sections: readonly SectionHeading[]): { words: string }[] {
  const words = withAdviceNamed(
    cleanPhrase(piece.replace(/ +/g, ' ').replace(/^[\s,;]+|(?: (?:сюда|туда))?[\s,;]*$/g, ''), ''),
  );
  return dWords(words).every(isPreposition) && !/[\da-z]/i.test(words)
    ? []
    : normsIn(words, sections).map((one) => ({ words: one }));
}

/** «Добавь в заключение протрузию и стеноз», «и консультацию в рекомендации» */
const asAdded = (words: string, order: string): string =>
  words.replace(
    /^( *)(?:и |а |ещё |плюс |про )*([^,]+?)(?= и |,|$)/,
    // «Где отёк, допиши и на затылочную». «Дополни консультацией» names it as «над» does.
    (whole: string, blank: string, first: string) =>
      isPreposition(norm(first).split(' ')[0]!)
        ? whole
        : blank + nominative(first, /(?:^| )дополни(?:те)? (?:заключени|рекоменд)/i.test(order) ? 'над' : ''),
  );

const ADDS_TO_CONCLUSION = new RegExp(`(?:^| )(?:${ADDING}|впи|вн[её]с|зан[её]с|вын[её]с|тоже|также|ещё|это)`, 'i');

/** «Добавь к очагу» and «допиши в заключение» take the words behind them along. */
function withAdded(parts: readonly Heard[]): Heard[] {
  const takesWords = (part: Heard) =>
    'command' in part &&
    (part.command === 'add' ||
      (part.command === 'advise' && !part.of) ||
      (part.command === 'conclude' && !part.of && ADDS_TO_CONCLUSION.test(part.said)));
  const at = parts.findIndex(takesWords);
  const order = parts[at] as Order;
  // «В заключении артроз · упомяни» needs no new sentence.
  const next = parts.slice(at + 1).find((part) => !('words' in part && part.words === 'абзац'));
  if (at < 0 || !next || !('words' in next)) return [...parts];
  const isAdded = order.command !== 'add';
  // «Дополни заключение рекомендацией консультации»
  const [, advice] = /^рекомендации: (.+)/.exec(next.words) ?? [];
  const added: Order = !isAdded
    ? { ...order, said: next.words }
    : { ...order, ...(advice && { command: 'advise' }), of: advice ?? next.words };
  return [...parts.slice(0, at), added, ...withAdded(parts.slice(parts.indexOf(next) + 1))];
}

/** «L3-L4» and «следующий уровень L3-L4» by themselves turn there, but neither «на уровне L3-L4» nor «справа L3-L4». */
function partNamed(words: string, sections: readonly SectionHeading[]): string | undefined {
  const [, lead = '', level] = TO_LEVEL.exec(words) ?? [];
  const isOfName = (word: string) => /^(?:с|выше|ниже|следующ.*|уров.*|диск.*|сегмент.*)$/.test(word);
  return level && dWords(lead).every(isOfName) ? (sections[sectionNamed(sections, level)]?.t ?? level) : undefined;
}

/** «Гемартроз, нет, напиши синовит» */
const WRITE_INSTEAD = /([а-яё]+),? нет,? (?:на)?пиши(?:те)? (?=[а-яё]{4,}$)/i;

/** «Корешки свободны, теперь L5-S1» is taken for words of the report. */
const NOW_LEVEL = /(?<![а-яё])теперь ((?:th|[cls])\d+(?:-(?:th|[cls])?\d+)?)(?![\d-])/i;
function levelAhead(phrase: string): SpokenOrder[] {
  const found = NOW_LEVEL.exec(phrase);
  if (!found) return [];
  const [said, names = ''] = found;
  return [{ asks: 'turn', said, names, start: found.index, end: found.index + said.length }];
}

/** «Последние три убери · и пиши, левый в норме», «грыже поставь 60 и · жидкость сотри» */
const LINKS = /^(?:а|и) (?:(?:на)?пиши(?:те)?,? )?|,? (?:а|и)$/gi;

const ASKS_WHAT = /(?:^| )(?:какой|сколько)(?= |$)/i;

/** The parts of one breath in the order in which they were said. */
export function heardIn(said: string, around: Around): Heard[] {
  const { before, autotexts, sections } = around;
  const phrase = fixWords(said.trim(), around.dictionary)
    .replace(CONCLUSION, '$1заключение')
    .replace(/(?<=^| )к описанию (?=[а-яё])/i, 'у ')
    .replace(/^(?:тьфу|блин),? (?=[а-яё\d])/i, 'ой ')
    .replace(WRITE_INSTEAD, (whole, was: string) => (isNoun(was) && !isSaidAbsent(was) ? '' : whole));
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

  const known = ordersIn(phrase).filter(({ asks, said }) => asks !== 'talk' || !CODE.test(said));
  const orders = known.length ? known : levelAhead(phrase);
  // «Объём сотри» asks for none.
  const mayAsk = orders.every(({ asks }) => /count|size|put/.test(asks) || (asks === 'talk' && ASKS_WHAT.test(phrase)));
  const request =
    requestIn(phrase, toldIn(around)) ??
    (mayAsk ? answerableIn(phrase, asWritten(toldIn(around)), isOrdering) : undefined);
  if (request) {
    const [head, rest] = [phrase.slice(0, request.start), phrase.slice(request.end).trim()];
    const told = `${toldIn(around)}\n${head}`;
    const heardOf = (text: string, before: string) =>
      /[а-яёa-z\d]/i.test(text) ? heardIn(text, { ...around, before, dictionary: '' }) : [];
    const asked = phrase.slice(request.start, request.end).trim();
    return [...heardOf(head, before), counted(request.asked, asked, told), ...heardOf(rest, `${before}\n${head}`)];
  }

  const taking = takingIn(phrase, orders, toldIn(around));
  if (taking) {
    const { start, end } = taking;
    const said = phrase.slice(start, end).trim();
    const heardOf = (text: string) =>
      saysSomething(text) ? heardIn(text.trim().replace(LINKS, ''), { ...around, dictionary: '' }) : [];
    return [...heardOf(phrase.slice(0, start)), { said, command: 'undo', of: said }, ...heardOf(phrase.slice(end))];
  }

  // «Замени 13 на 18 · вернись к почке»
  const change = orders.find(({ asks }) => asks === 'edit');
  const end = change ? change.start + endOfNewWords(phrase.slice(change.start)) : phrase.length;
  if (change && end < phrase.length && dWords(phrase.slice(change.start, end)).some(isOrdering)) {
    const [head, rest] = [phrase.slice(0, end), phrase.slice(end).trim()];
    const behind = { ...around, before: `${before}\n${head}`, dictionary: '' };
    return [...heardIn(head, { ...around, dictionary: '' }), ...heardIn(rest, behind)];
  }

  const parts: Heard[] = [];
  let [from, text, isAdded] = [0, '', false];
  const report = () => wordsOf(isAdded ? asAdded(text, phrase) : text, sections);
  for (const found of orders) {
    // «Ой», «стоп, нет, левая» correct what was said.
    const behind = phrase.slice(found.start);
    if (correctsWords(found.asks, behind) || (found.asks === 'talk' && found.start > 0 && namesValue(behind))) {
      text += phrase.slice(from, found.end).replace(/стоп,? ?(нет,? ?)?/i, 'нет ');
      from = found.end;
      continue;
    }
    const order = withWhole(found, phrase, from, sections, toldIn(around));
    text += phrase.slice(from, order.start);
    const isTold = text.trim() !== '' || parts.some((part) => 'words' in part);
    // «Вставь норма шейный, в печени киста»: the doctor may have given a text any name.
    const called =
      /^(?:встав|автотекст)/i.test(order.said) &&
      longestName(phrase.slice(order.start), (one) => autoNamed(autotexts, norm(one)) !== undefined);
    from = called ? order.start + called.length : order.end;
    // «Допиши к надостной · что головка стоит высоко», «вернись к L4-L5 · там ещё утолщены связки»
    const isNamedUndo = order.asks === 'undo' && order.names !== '';
    const [lead = ''] = (order.asks === 'turn' || isNamedUndo ? THERE : /^ что(?= )/).exec(phrase.slice(from)) ?? [];
    from += lead.length;
    const rest = phrase.slice(from);
    if (/talk|undo/.test(order.asks) && !saysSomething(rest)) from = phrase.length;
    const { heard, told = '' } = called
      ? { heard: [{ autotext: autoNamed(autotexts, norm(called))!, said: called }] }
      : obeyed(order, isTold ? phrase.slice(0, order.start).trim() : before, norm(phrase.slice(from)), around);
    // What is said around a mere aside is one phrase.
    if (heard.length) {
      // «Киста почки, запиши в дополнительно», «узел внеси в заключение · и посоветуй УЗИ»
      const next = phrase.slice(from, orders.find(({ asks, start }) => asks === 'put' && start >= from)?.start);
      const saysWhat = heard.some(
        (part) => 'command' in part && /^(?:conclude|advise)$/.test(part.command!) && part.of,
      );
      const isBehind = !saysWhat && (order.asks === 'put' || /^(?:это )?в /i.test(order.said)) && !next.trim();
      isAdded ||= isBehind;
      // «Нет, жидкость есть, предыдущее про жидкость убери»
      const isInstead = order.asks === 'undo' && order.names !== '' && EARLIER.test(order.said);
      if (isInstead) text = text.replace(/^\s*(?:(?:а|ой|ну|хотя) )*нет,? /i, '');
      parts.push(...(isBehind || isInstead ? [...heard, ...report()] : [...report(), ...heard]));
      [text, isAdded] = ['', order.asks === 'put'];
    }
    text += ` ${told}`;
  }
  text += phrase.slice(from);
  if (from) return withAdded([...parts, ...report()]);
  const words = withAdviceNamed(withoutOnward(cleanPhrase(phrase, ''), around));
  // «L4-L5 здесь грыжа»
  const [name = words, rest = ''] = / (?:здесь|тут|там) /.test(words) ? words.split(/ (?:здесь|тут|там) (.*)/s) : [];
  const part = awaitsMore || (rest && !TO_LEVEL.test(name)) ? undefined : partNamed(name, sections);
  if (part) return [{ words: `${part}:` }, ...(rest ? [{ words: rest }] : [])];
  return normsIn(words, sections).map((one) => ({ words: one }));
}
