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
import { isNamedIn } from '../placing/reportSubjects.ts';
import { isAdjective, isPredicate } from '../placing/wordForms.ts';
import { commandOf, inside, type Meaning, ordersIn, type VoiceCommand, withoutTalk, wordsIn } from './orders.ts';
import { autoNamed, cleanPhrase, fixWords, norm, sectionNamed } from './phrases.ts';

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

const isPlace = (word: string): boolean => isStructure(word) || isAdjective(word);
const tellsOfFinding = (text: string): boolean => /\d/.test(text) || dWords(text).some(isFinding);
const tellsOfImages = (text: string): boolean =>
  tellsOfFinding(text) || dWords(withoutTalk(text)).some((word) => isPlace(word) || isNoun(word) || isSaidAbsent(word));

/** The words of an order, and those before and behind it in the breath. */
interface SaidOrder {
  means: Meaning;
  order: string;
  said: string;
  rest: string;
}
/** What is heard in place of an order, and of so many letters behind it. */
interface Cut {
  heard: Heard[];
  taken?: number;
}

const lastOf = (text: string, end: RegExp): string => text.split(end).at(-1)!;

/** Whether «дальше» is a word of the report: «просвет сужен, дальше обычный», but not «печень обычная, дальше почки». */
function staysHere({ order, said, rest }: SaidOrder, { before, sections, sectionOf }: Around): boolean {
  const phrase = asWritten(rest.trim());
  const isNamed = (text: string) => sections.some((section) => isNamedIn(section, text));
  if (!phrase) return /(?:[еи]тся|ид[её]т|ходит| и| не) $/i.test(said);
  if (/^(?:от|до|вниз|вверх) /.test(phrase)) return true;
  // «Была увеличена · теперь обычная», «назад не смещён»
  if (/(?:теперь|назад)$/i.test(order) && !isNamed(rest.split(' ', 4).join(' '))) return true;
  // «Просвет дальше по ходу артерии ровный»
  if (said && !remarksOf(`${said}дальше ${phrase}`).some((remark) => remark.startsWith('дальше'))) return true;
  const last = lastOf(withoutTalk(said).trim() || before, /\n|[.!?]\s/);
  const leaves = isNamed(phrase) || sectionOf(phrase, sectionOf(last)) !== sectionOf(last);
  return last !== '' && !leaves && wordsIn(phrase)[0]?.means !== 'rest';
}

function calledAutotext({ order, rest }: SaidOrder, { autotexts }: Around): Cut {
  const autotextIn = (name: string) => autoNamed(autotexts, norm(name));
  const unknown = remarksOf(rest)[0] ?? '';
  const names = wordsIn(rest).map((word) => rest.slice(0, word.end));
  const name = names.findLast(autotextIn) ?? rest.slice(0, rest.indexOf(unknown) + unknown.length);
  return { heard: [{ autotext: autotextIn(name), said: order + name }], taken: name.length };
}

/** «Вставь размер кисты» says what was measured, which may not be what was said last. */
function measured({ order, said, rest }: SaidOrder, { before }: Around): Cut {
  const size: Order = { command: 'size', said: order };
  const [told = ''] = remarksOf(rest);
  const of = told.replace(/^после /, '');
  const [owner = ''] = dWords(of);
  const isToldIn = (text: string) => dWords(text).some((word) => word !== owner && isFormOf(word, owner));
  const isOwner = !isNoun(owner) && !/ нет| не /.test(of) && (isSaidAbsent(owner) || isToldIn(before));
  if (!isOwner) return { heard: [size] };
  const isLast = isToldIn(said.trim() || lastOf(before, /\n|[.,!?]\s/));
  return { heard: [isLast ? size : { ...size, of: `размер ${of}` }], taken: rest.indexOf(of) + of.length };
}

/**
 * What is taken back, or why it is: «сотри кисту», «удали это, сосуд», but not «отмена гормонов». Only a whole phrase can be
 * taken back, and only the last one.
 */
function takenBack({ order, said, rest }: SaidOrder, { before }: Around): Cut | undefined {
  const named = wordsIn(rest).flatMap(({ means, start, end }) => (means ? [] : low(rest.slice(start, end))));
  const verb = wordsIn(order).at(-1)!.means;
  if (named.length && (/^ (?:фразу )?про /.test(rest) || /takeBack|size|part/.test(verb))) {
    const [last = '', another] = remarksOf(lastOf(said.trim() || before, /\n|[.!?]\s/));
    const isToldIn = (word: string) => !isAdjective(word) && dWords(last).some((one) => isFormOf(one, word));
    const isLast = /takeBack/.test(verb) && !another && named.every(isToldIn);
    if (verb === 'takeBack' && !isLast) return undefined;
    return { heard: [{ ...(isLast && { command: 'undo' }), said: order + rest }], taken: rest.length };
  }
  const isShort = dWords(rest).length < 3 && !/\d/.test(rest) && !isAdjective(dWords(rest).at(-1) ?? '');
  const isReason = (isShort || / я /.test(rest) || !tellsOfImages(rest)) && !ordersIn(wordsIn(rest)).length;
  return { heard: [{ command: 'undo', said: order }], taken: isReason ? rest.length : 0 };
}

const GOES_TO = /turn|section|onward|next|back|write|wait|talk|link/;

function cutFor(one: SaidOrder, around: Around): Cut | undefined {
  const { means, order, said, rest } = one;
  const { sections, sectionOf } = around;
  const isOnward = /(?:дальше|далее|теперь|назад)$/i.test(order) && wordsIn(said + rest).some((word) => !word.means);
  if (isOnward && staysHere(one, around)) return undefined;
  if (means === 'insert') return calledAutotext(one, around);
  const heard = means === 'turn' || (isOnward && rest) ? [] : [{ command: means, said: order }];
  // «Раздел печень», «перейди к бицепсу»
  const name = asWritten(inside(rest, GOES_TO).trim());
  const isPlace = /(?:^| )(?:ко?|во?|на)(?: \S+){1,3}$/.test(order + rest) && !dWords(name).some(isFinding);
  const section = sectionFor(name, sections) ?? (means === 'turn' && isPlace && name && sections[sectionOf(name)]);
  if (section && /turn|clear|drop|norm/.test(means))
    return { heard: [{ words: `${section.t}:` }, ...heard], taken: rest.length };
  if (means === 'size') return measured(one, around);
  if (means === 'undo') return takenBack(one, around);
  // «Сотри слово левый»
  if (means === 'edit') return { heard, taken: dWords(rest).length < 3 ? rest.length : 0 };
  // A new paragraph within a breath only ends the sentence before.
  if (means === 'line') return { heard: [{ words: 'абзац' }] };
  // «На раздел назад», «другой раздел»
  if (means === 'turn' && !rest && !said)
    return { heard: [{ ...(/назад/i.test(order) && { command: 'prev' }), said: order }] };
  if (!/stop|wait|redo/.test(means)) return { heard };
  // «Пауза, телефон», but «стоп контраста» is no order
  return tellsOfImages(rest) || ordersIn(wordsIn(rest)).length ? undefined : { heard, taken: rest.length };
}

/** What is said beside the orders, of which the next one is `next`. */
function wordsOf(piece: string, isWhole: boolean, next?: string): Heard[] {
  // «Ой, это сосуд, сотри» takes back what was said before, and «плевра по шаблону» keeps what stands there.
  const isReason = takesBack(piece) || !tellsOfImages(piece) || wordsIn(withoutTalk(piece))[0]?.means === 'stop';
  if (next === 'undo' && isReason) return [];
  if (next === 'keep' && !tellsOfFinding(piece)) return [];
  if (!isWhole && wordsIn(piece).every(({ means }) => /talk|not|link|last|rest|onward|stop/.test(means))) return [];
  // «Мне звонят»: no report speaks of the doctor.
  if (/(?<![а-яё])(?:я|мне|меня)(?![а-яё])/i.test(piece) && !tellsOfImages(piece)) return [{ said: piece.trim() }];
  const spoken = withoutTalk(piece).trim();
  // «Прерви диктовку», «едем дальше»
  const isVerb = next !== 'size' && /^[а-яё]+$/i.test(spoken) && !isPredicate(low(spoken));
  if (next && isVerb && !tellsOfImages(spoken)) return [];
  const isPlain = isWhole && !leadingMark(spoken) && !wordsIn(piece).some(({ means }) => means.endsWith('!'));
  const mark = spoken.replace(/^точку$/i, 'точка').replace(/^запятую$/i, 'запятая');
  const words = cleanPhrase((isPlain ? piece : mark).replace(/^[\s,;]+|[\s,;]+$/g, ''), '');
  return words ? [{ words }] : [];
}

/** By its name, or by the word that only its title begins with: «семенные», «почек». */
function sectionFor(name: string, sections: readonly SectionHeading[]): SectionHeading | undefined {
  const begun = sections.filter(({ t }) => t.includes(' ') && isFormOf(norm(t).split(' ')[0]!, norm(name)));
  return sections[sectionNamed(sections, name)] ?? (begun.length === 1 ? begun[0] : undefined);
}

/** «Печень раздел», «теперь конус», «к костям»: the section's title, or the organ that is one of several in it. */
function turnedTo(phrase: string, sections: readonly SectionHeading[]): string | undefined {
  const place = asWritten(inside(phrase, GOES_TO).trim());
  if (!place || place === asWritten(phrase) || /^и /i.test(phrase)) return undefined;
  const section = sectionFor(place, sections);
  // «В печени» needs another word.
  if (wordsIn(phrase).some(({ means }) => means === 'link') && !(section && /(?:^| )ко? /i.test(phrase)))
    return undefined;
  const ofSeveral = section?.t.includes(' и ') ? [section.t.split(' ')[0]!] : [];
  const isOneOfSeveral = [...ofSeveral, ...(section?.aliases ?? [])].some((name) => norm(name) === norm(place));
  if (section && !isOneOfSeveral) return `${section.t}:`;
  return section || dWords(place).every(isStructure) ? place : undefined;
}

function wholeCommand(phrase: string, before: string): Heard | undefined {
  const normal = norm(phrase);
  const command = commandOf(normal);
  // «Сагиттальный», «селезёнка»: what comes next belongs to it.
  const last = dWords(lastOf(before, /\n/));
  const awaitsMore = isAdjective(last.at(-1) ?? '') || (last.length > 0 && last.every(isPlace));
  if (command && awaitsMore && /^(?:размер|норма|короче)$/.test(normal)) return { words: phrase };
  return command && { command, said: phrase };
}

/** The parts of one breath in the order in which they were said. */
export function heardIn(said: string, around: Around): Heard[] {
  const phrase = fixWords(said.trim(), around.dictionary);
  const command = wholeCommand(phrase, around.before);
  if (command) return [command];
  // «Печень» by itself names the organ: only «вставь печень» calls the autotext of that name.
  const isDescription = dWords(phrase).every((word) => isPlace(word) || isFinding(word));
  const autotext = isDescription ? undefined : autoNamed(around.autotexts, norm(phrase));
  if (autotext) return [{ autotext, said: phrase }];
  const place = turnedTo(phrase, around.sections);
  if (place) return [{ words: place }];

  const isOfFeet = wholeWord('стоп[ыуеа]?').test(low(around.ready()));
  const parts: Heard[] = [];
  let from = 0;
  for (const { means, start, end } of ordersIn(wordsIn(phrase))) {
    const order = { means, order: phrase.slice(start, end), said: phrase.slice(0, start), rest: phrase.slice(end) };
    // An order may have taken the words behind it.
    const cut = start < from || (means === 'stop' && isOfFeet) ? undefined : cutFor(order, around);
    if (!cut) continue;
    parts.push(...wordsOf(phrase.slice(from, start), false, means), ...cut.heard);
    from = end + (cut.taken ?? 0);
  }
  return [...parts, ...wordsOf(phrase.slice(from), !from && !parts.length)];
}
