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
import { leadingMark } from '../language/spokenMarks.ts';
import { isFinding, isNoun, isSaidAbsent, isStructure } from '../placing/learned.ts';
import { remarksOf } from '../placing/remarks.ts';
import { isAdjective, isOblique, isPredicate } from '../placing/wordForms.ts';
import {
  inside,
  type Meaning,
  ordersIn,
  phraseOrder,
  type VoiceCommand,
  withoutAsking,
  withoutTalk,
  wordsIn,
} from './orders.ts';
import { autoNamed, cleanPhrase, fixWords, norm, sectionCalled } from './phrases.ts';
import { takenBack } from './takenBack.ts';
import { beginsAnew, isPlace, lastOf, says, tells, tellsOf, tellsOfFinding, tellsOfImages } from './toldBeside.ts';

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
  /** The ready text of the report: «стоп» is a word of those on feet. */
  ready(): string;
  autotexts: readonly Autotext[];
  /** The doctor's corrections of what is heard. */
  dictionary: string;
}

/** The words of an order, and those before and behind it in the breath. */
export type SaidOrder = Record<'order' | 'said' | 'rest', string> & { means: Meaning };
/** What is heard in place of an order, and how many letters behind it belong to that. */
export type Cut = readonly [heard: Heard[], taken?: number];

const GOES_TO = /turn|next|back|write|wait|talk|link|fresh/;

/** What turns to the section that some words name. `isSection`: they were said to. */
function turnTo(said: string, sections: readonly SectionHeading[], isSection = false): string {
  const name = asWritten(inside(said, GOES_TO).trim());
  const { t = '', aliases = [] } = sectionCalled(sections, name) ?? {};
  // What comes next is said of the organ that is one of several in its section.
  const organs = [...aliases, t.includes(' и ') ? t.split(' ')[0]! : ''].map(norm);
  return t && (!isSection && organs.includes(norm(name)) && norm(t) !== norm(name) ? name : `${t}:`);
}

/** «Дальше сосуды, левая артерия сужена»: a name that is said for itself turns there. «Печень, селезёнка обычные» is a list. */
function namedFirst(rest: string, { sections, sectionOf }: Around): Cut {
  const end = wordsIn(rest).find(({ start, end }) => {
    const word = low(rest.slice(start, end));
    // «Мочевой» is no name yet, and «капсула, капсула слева тонкая» begins a sentence with the second one.
    const isName = !isAdjective(word) && !isOblique(word) && !low(rest.slice(0, start)).includes(word);
    const place = isName ? turnTo(rest.slice(0, end), sections) : '';
    const behind = asWritten(rest.slice(end).trim());
    const to = sections.findIndex(({ t }) => place === `${t}:`);
    return place && (!behind || (to >= 0 && beginsAnew(behind) && sectionOf(behind, to) === to));
  })?.end;
  if (end) return [[{ words: turnTo(rest.slice(0, end), sections) }], end];
  // «Дальше к менискам», of which each has a section
  return /^ ко? /.test(rest) && !says(rest)
    ? [[{ words: `${sections[sectionOf(asWritten(rest))]!.t}:` }], rest.length]
    : [[]];
}

/** Whether «дальше» is a word of the report: «просвет сужен, дальше обычный», but not «печень обычная, дальше почки». */
function staysHere({ order, said, rest }: SaidOrder, told: string, leaves: boolean, { sections }: Around): boolean {
  const phrase = asWritten(rest.trim());
  if (/^пожалуйста/.test(phrase)) return false;
  if (!phrase) return /(?:[еи]тся|ид[её]т|ходит| и| не) $/i.test(said);
  if (/^(?:от|до|по|вниз|вверх) /.test(phrase) || (/^ко? /.test(phrase) && says(phrase) && !turnTo(phrase, sections)))
    return true;
  // «Ну дальше», «так, барышня, дальше», «дальше, голубушка, дальше»
  if (
    /^(?:ну|хорошо|ладно|так(?! далее)) /i.test(order) ||
    (said && (!tells(said) || wordsIn(said).every(({ means }) => means)))
  )
    return false;
  if (!tells(phrase) && ordersIn(wordsIn(phrase)).length) return false;
  // «Просвет дальше развилки ровный»
  const begins = (words: string, behind: string) => remarksOf(said + words).some((remark) => behind.startsWith(remark));
  if (said && !begins(`дальше ${phrase}`, `дальше ${phrase}`) && !begins(phrase, phrase)) return true;
  const subject = dWords(phrase).slice(0, 4).find(isStructure);
  // «Была увеличена · теперь обычная», «назад не смещён»
  if (!subject && /(?:теперь|назад)$/i.test(order)) return true;
  const lately = told.split('\n').slice(-3).join(' ');
  // «Медиальный мениск разорван · дальше латеральный мениск целый»
  const ofIt = dWords(phrase).slice(0, subject ? dWords(phrase).indexOf(subject) + 1 : 0);
  const isToldOf =
    ofIt.length > 0 && ofIt.every((word) => (word !== subject && !isAdjective(word)) || tellsOf(lately, word));
  return told !== '' && (isToldOf || !leaves) && wordsIn(phrase)[0]?.means !== 'rest';
}

function calledAutotext({ order, rest }: SaidOrder, { autotexts }: Around): Cut {
  const autotextIn = (name: string) => autoNamed(autotexts, norm(name));
  const unknown = remarksOf(rest)[0] ?? '';
  const names = wordsIn(rest).map((word) => rest.slice(0, word.end));
  const name = names.findLast(autotextIn) ?? rest.slice(0, rest.indexOf(unknown) + unknown.length);
  return [[{ autotext: autotextIn(name), said: order + name }], name.length];
}

/** «Вставь размер кисты» says what was measured, which may not be what was said last. */
function measured({ order, said, rest }: SaidOrder, { before }: Around): Cut {
  const [, of = '', owner = ''] = /^ (?:после )?((?!с(?:лева|права))([а-яё]+[аяыи])(?: по \S+)?)$/.exec(rest) ?? [];
  const isKnown = isNoun(owner) || isStructure(owner) || isSaidAbsent(owner) || tellsOf(before, owner);
  if (!isKnown || wordsIn(owner)[0]?.means) return [[{ command: 'size', said: order }]];
  const isLast = tellsOf(said.trim() || lastOf(before, /\n|[.,!?]\s/), owner);
  return [[{ command: 'size', said: order, ...(!isLast && { of: `размер ${of}` }) }], rest.length];
}

function cutFor(one: SaidOrder, around: Around): Cut | undefined {
  const { means, order, said, rest } = one;
  const { before, sections, sectionOf } = around;
  const heard: Heard[] = [{ command: means as VoiceCommand, said: order }];
  const roles = wordsIn(order).map((word) => word.means);
  const isSure = roles.some((role) => role.endsWith('!'));
  const isAlone = wordsIn(said + rest).every((word) => word.means);
  if (roles.some((role) => /onward|back/.test(role)) && !isAlone) {
    const told = withoutTalk(said).trim() || before;
    const here = sectionOf(lastOf(told, /\n|[.!?]\s/));
    const leaves = rest !== '' && (turnTo(rest, sections) !== '' || sectionOf(asWritten(rest), here) !== here);
    if (!isSure && staysHere(one, told, leaves, around)) return undefined;
    // «Дальше, в правой почке киста»
    if (leaves && means === 'next') return namedFirst(rest, around);
  }
  if (means === 'insert') return calledAutotext(one, around);
  if (means === 'size') return measured(one, around);
  if (means === 'undo') return takenBack(one, before);
  // «Печень, поставь норму» says that it is normal.
  if (means === 'norm' && !wordsIn(said).every((word) => word.means) && !says(said)) return [[{ words: 'норма' }]];
  // A new paragraph within a breath only ends the sentence before.
  if (means === 'line') return [isAlone ? heard : [{ words: 'абзац' }]];
  // «Сотри слово левый»
  if (means === 'edit') return [heard, dWords(rest).length < 3 ? rest.length : 0];
  // «К спинному мозгу, канал не сужен»
  const leads = means === 'turn' || means === 'put';
  const ends = wordsIn(rest).flatMap(({ means, end }) => (GOES_TO.test(means) ? [] : end));
  const name = asWritten(inside(rest, GOES_TO).trim());
  // «Перейди к передней крестообразной»
  const isPlace = /(?:^| )(?:ко?|во?|на)(?: \S+){1,3}$/.test(order + rest) && !tellsOfFinding(rest);
  if (means === 'turn' && name && isPlace && !turnTo(rest, sections))
    return [[{ words: `${sections[sectionOf(name)]!.t}:` }], rest.length];
  const end = (leads ? ends : ends.slice(-1)).findLast((one) => {
    const [last, ...others] = dWords(rest.slice(0, one)).reverse();
    // «К хрящу хрящ истончён»: the second one begins a sentence.
    return !others.some((word) => isFormOf(word, last!)) && turnTo(rest.slice(0, one), sections);
  });
  if (end && /turn|put|clear|drop|norm/.test(means))
    return [
      [{ words: turnTo(rest.slice(0, end), sections, /section/.test(roles.join())) }, ...(leads ? [] : heard)],
      end,
    ];
  // «Другой раздел», «начну с главного»
  const isUnknown = means === 'put' ? !tellsOfFinding(rest) : !tellsOfImages(said + rest);
  if (leads) return isUnknown ? [[{ said: order + rest }], rest.length] : [[]];
  if (!/stop|wait/.test(means) || isAlone) return [heard];
  // «Пауза, телефон», but «стоп контраста» is no order
  const isReason = !tellsOfImages(rest) && !ordersIn(wordsIn(rest)).length;
  return isReason || isSure ? [heard, isReason ? rest.length : 0] : undefined;
}

/** «Стоп, нет, левая», «нет, стоп, эндометрий 5» */
const STOP_IN_CORRECTION = /(?<=^(?:[а-яё]+,? )?)стоп,? (?=нет,? \S)|(?<=^нет,? )стоп,? /i;

/** What is said beside the orders, of which the next one is `next`. */
function wordsOf(piece: string, isWhole: boolean, next?: string): Heard[] {
  // «Заключение, пиши, киста»
  const spoken = withoutTalk(withoutAsking(piece)).trim();
  const isTold = tellsOfImages(piece);
  const isIdle =
    // «Ой, это сосуд, сотри» takes back what was said before, and «плевра по шаблону» keeps what stands there.
    (next === 'undo' && (takesBack(piece) || !isTold || wordsIn(spoken)[0]?.means === 'stop')) ||
    (next === 'keep' && !tellsOfFinding(piece)) ||
    (!isWhole && wordsIn(piece).every(({ means }) => /!|talk|not|link|last|rest|onward|stop/.test(means))) ||
    // «Сколько там в диаметре»
    /^(?:(?:сколько|где) \D+|вс[её])$/i.test(spoken) ||
    // «Прерви диктовку», «едем дальше»
    (next && next !== 'size' && !isTold && /^[а-яё]+$/i.test(spoken) && !isPredicate(low(spoken)));
  if (isIdle) return [];
  // «Мне звонят»: no report speaks of the doctor.
  if (/(?<![а-яё])(?:я|мне|меня)(?![а-яё])/i.test(piece) && !isTold) return [{ said: piece.trim() }];
  const isPlain = isWhole && !leadingMark(spoken) && !wordsIn(piece).some(({ means }) => means.endsWith('!'));
  const text = isPlain ? piece.replace(STOP_IN_CORRECTION, '') : spoken.replace(/^точку$/i, 'точка');
  const words = cleanPhrase(text.replace(/^[\s,;]+|[\s,;]+$/g, ''), '');
  return words ? [{ words }] : [];
}

/** What is said to somebody, and never in a report. */
const POLITE =
  /(?<![а-яё])(?:(?<!(?:дальше|далее) )пожалуйста|будьте (?:добры|любезны)|прошу вас|если (?:вам )?не трудно|окей|у нас|(?:ну )?(?:тут|здесь)(?= (?:у нас )?норма$))(?![а-яё]),? ?/gi;

/** The parts of one breath in the order in which they were said. */
export function heardIn(said: string, around: Around): Heard[] {
  const { before, sections, autotexts } = around;
  // «Ну всё, заключение»
  const phrase = fixWords(said.trim(), around.dictionary)
    .replace(/^ну,? вс[её],? (?=\S+$)|^вс[её],? (?=(?:заключение|рекомендации)$)/i, 'ну ')
    .replace(POLITE, '')
    .trim()
    // The heading begins there.
    .replace(/^(?:(?:так|ну|итак|вот|и|вс[её]|короче|значит),? )+(?=(?:заключение|рекомендации) \S)/i, '');
  const normal = norm(phrase);
  // «Сагиттальный», «селезёнка»: what comes next belongs to it.
  const last = dWords(lastOf(before, /\n/));
  const awaitsMore =
    isAdjective(last.at(-1) ?? '') || (last.length > 0 && last.every((word) => isPlace(word) && word !== 'норма'));
  const isSide = /^(?:лев|прав)[а-я]{2}$/.test(normal);
  if (awaitsMore && (isSide || /^(?:размер|норма|короче)$/.test(normal))) return [{ words: phrase }];
  const command = phraseOrder(normal);
  if (command) return [{ command, said: phrase }];
  // «Печень» by itself names the organ: only «вставь печень» calls the autotext of that name.
  const isDescription = dWords(phrase).every((word) => isPlace(word) || isFinding(word));
  const autotext = isDescription ? undefined : autoNamed(autotexts, normal);
  if (autotext) return [{ autotext, said: phrase }];
  // «Печень раздел», «теперь конус», «к костям», but «в печени» needs another word
  const name = inside(phrase, GOES_TO).trim();
  const isLed =
    isSide || (name !== phrase && !/^и |(?:^| )(?:во?|на|по|из|как) \S+$/i.test(phrase) && !takesBack(phrase));
  const isSection = wordsIn(phrase).some(({ means }) => /section/.test(means));
  const place = isLed && turnTo(phrase, sections, isSection);
  if (place) return [{ words: place }];

  const isOfFeet = wholeWord('стоп[ыуеа]?').test(low(around.ready())) && normal !== 'стоп';
  const parts: Heard[] = [];
  let from = 0;
  for (const { means, start, end } of ordersIn(wordsIn(phrase))) {
    const order = { means, order: phrase.slice(start, end), said: phrase.slice(0, start), rest: phrase.slice(end) };
    // An order may have taken the words behind it.
    const cut = start < from || (means === 'stop' && isOfFeet) ? undefined : cutFor(order, around);
    if (!cut) continue;
    const [heard, taken = 0] = cut;
    const words = wordsOf(phrase.slice(from, start), false, means);
    // «Киста почки, запиши в дополнительно»
    parts.push(...(means === 'put' ? [...heard, ...words] : [...words, ...heard]));
    from = end + taken;
  }
  return [...parts, ...wordsOf(phrase.slice(from), !from && !parts.length)];
}
