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
import { isAdjective, isPredicate } from '../placing/wordForms.ts';
import { inside, type Meaning, ordersIn, phraseOrder, type VoiceCommand, withoutTalk, wordsIn } from './orders.ts';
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
const tellsOf = (text: string, word: string): boolean => dWords(text).some((one) => isFormOf(one, word));

const GOES_TO = /turn|section|onward|next|back|write|wait|talk|link|fresh|here/;

/** What turns to the section that is named by its title, or by words that no other title has: «таз», «задние структуры», «слева». */
function turnTo(said: string, sections: readonly SectionHeading[]): string | undefined {
  const name = asWritten(inside(said, GOES_TO).trim());
  const words = norm(name)
    .replace(/^с(лев|прав)а$/, '$1ый')
    .split(' ');
  const titled = sections.filter(({ t }) => words.every((word) => tellsOf(t, word)));
  const section = sections[sectionNamed(sections, name)] ?? (titled.length === 1 ? titled[0] : undefined);
  // What comes next is said of the organ that is one of several in its section.
  const ofSeveral = section?.t.includes(' и ') ? [section.t.split(' ')[0]!] : [];
  const isOneOfSeveral = [...ofSeveral, ...(section?.aliases ?? [])].some((one) => norm(one) === norm(name));
  return section && (isOneOfSeveral && norm(section.t) !== norm(name) ? name : `${section.t}:`);
}

/** Whether a phrase tells by itself that it speaks of another section than what was said before. */
function leaves(phrase: string, told: string, { sections, sectionOf }: Around): boolean {
  const here = sectionOf(lastOf(told, /\n|[.!?]\s/));
  return turnTo(phrase, sections) !== undefined || sectionOf(phrase, here) !== here;
}

/** Whether «дальше» is a word of the report: «просвет сужен, дальше обычный», but not «печень обычная, дальше почки». */
function staysHere({ order, said, rest }: SaidOrder, around: Around): boolean {
  const phrase = asWritten(rest.trim());
  if (!phrase) return /(?:[еи]тся|ид[её]т|ходит| и| не) $/i.test(said);
  if (/^(?:от|до|по|вниз|вверх) /.test(phrase)) return true;
  // «Ну дальше»
  if (/^(?:ну|так|хорошо|ладно) /i.test(said + order) && !withoutTalk(said)) return false;
  // «Просвет дальше по ходу артерии ровный»
  if (said && !remarksOf(`${said}дальше ${phrase}`).some((remark) => remark.startsWith('дальше'))) return true;
  const told = withoutTalk(said).trim() || around.before;
  const subject = dWords(phrase).slice(0, 4).find(isStructure);
  // «Была увеличена · теперь обычная», «назад не смещён»
  if (!subject && /(?:теперь|назад)$/i.test(order)) return true;
  const isToldOf = subject !== undefined && tellsOf(told.split('\n').slice(-3).join(' '), subject);
  return told !== '' && (isToldOf || !leaves(phrase, told, around)) && wordsIn(phrase)[0]?.means !== 'rest';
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
  const of = (remarksOf(rest)[0] ?? '').replace(/^после /, '');
  const [owner = ''] = dWords(of);
  const isTold = isSaidAbsent(owner) || tellsOf(before, owner);
  const isOwner = /^(?!с(?:лева|права))[а-яё]+[аяыи]$/.test(of)
    ? isNoun(owner) || isStructure(owner) || isTold
    : isTold && !isNoun(owner) && !/ нет| не /.test(of);
  if (!isOwner || wordsIn(of)[0]!.means) return { heard: [size] };
  const isLast = tellsOf(said.trim() || lastOf(before, /\n|[.,!?]\s/), owner);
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
    const sentence = lastOf(said.trim() || before, /\n|[.!?]\s/);
    const [last = '', another] = sentence.endsWith('.') ? [sentence] : remarksOf(sentence);
    const isLast =
      /takeBack/.test(verb) && !another && named.every((word) => !isAdjective(word) && tellsOf(last, word));
    if (verb === 'takeBack' && !isLast) return undefined;
    return { heard: [{ ...(isLast && { command: 'undo' }), said: order + rest }], taken: rest.length };
  }
  const isShort = dWords(rest).length < 3 && !/\d/.test(rest) && !isAdjective(dWords(rest).at(-1) ?? '');
  const isReason = (isShort || / я /.test(rest) || !tellsOfImages(rest)) && !ordersIn(wordsIn(rest)).length;
  return { heard: [{ command: 'undo', said: order }], taken: isReason ? rest.length : 0 };
}

/** Where the words behind an order lead: «к бицепсу», «к спинному мозгу канал не сужен». */
function ledTo({ means, order, rest }: SaidOrder, { sections, sectionOf }: Around): Cut | undefined {
  const whole = turnTo(rest, sections);
  if (whole || !/turn|put/.test(means)) return whole ? { heard: [{ words: whole }], taken: rest.length } : undefined;
  const name = asWritten(inside(rest, GOES_TO).trim());
  const isPlace = /(?:^| )(?:ко?|во?|на)(?: \S+){1,3}$/.test(order + rest) && !dWords(name).some(isFinding);
  const section = means === 'turn' && isPlace && name && sections[sectionOf(name)];
  if (section) return { heard: [{ words: `${section.t}:` }], taken: rest.length };
  const ends = wordsIn(rest).flatMap((word) => (GOES_TO.test(word.means) ? [] : word.end));
  const end = ends.findLast((one) => turnTo(rest.slice(0, one), sections));
  return end ? { heard: [{ words: turnTo(rest.slice(0, end), sections)! }], taken: end } : undefined;
}

function cutFor(one: SaidOrder, around: Around): Cut | undefined {
  const { means, order, said, rest } = one;
  const heard: Heard[] = [{ command: means as VoiceCommand, said: order }];
  const asked = wordsIn(order).map((word) => word.means);
  const isSure = asked.some((role) => role.endsWith('!'));
  const isOnward = !isSure && asked.some((role) => /^(?:onward|back)$/.test(role));
  const isAlone = wordsIn(said + rest).every((word) => word.means);
  if (isOnward && !isAlone && staysHere(one, around)) return undefined;
  if (means === 'insert') return calledAutotext(one, around);
  if (means === 'size') return measured(one, around);
  if (means === 'undo') return takenBack(one, around);
  // A new paragraph within a breath only ends the sentence before.
  if (means === 'line') return { heard: isAlone ? heard : [{ words: 'абзац' }] };
  // «Сотри слово левый»
  if (means === 'edit') return { heard, taken: dWords(rest).length < 3 ? rest.length : 0 };
  const place = rest && /turn|put|next|clear|drop|norm/.test(means) ? ledTo(one, around) : undefined;
  if (place) return { ...place, heard: [...place.heard, ...(/turn|put|next/.test(means) ? [] : heard)] };
  if (means === 'turn' || means === 'put') {
    // «Другой раздел», «начну с главного»
    const isUnknown = means === 'put' ? !tellsOfFinding(rest) : !tellsOfImages(said + rest);
    return isUnknown ? { heard: [{ said: order + rest }], taken: rest.length } : { heard: [] };
  }
  // «Дальше, в правой почке киста»
  if (asked.includes('onward') && rest && leaves(rest, said.trim() || around.before, around)) return { heard: [] };
  if (!/stop|wait/.test(means) || isAlone) return { heard };
  // «Пауза, телефон», but «стоп контраста» is no order
  const isReason = !tellsOfImages(rest) && !ordersIn(wordsIn(rest)).length;
  return isReason || isSure ? { heard, taken: isReason ? rest.length : 0 } : undefined;
}

/** «Стоп, нет, левая», «нет, стоп, эндометрий 5» */
const STOP_IN_CORRECTION = /(?<=^(?:[а-яё]+,? )?)стоп,? (?=нет,? \S)|(?<=^нет,? )стоп,? /i;

/** What is said beside the orders, of which the next one is `next`. */
function wordsOf(piece: string, isWhole: boolean, next?: string): Heard[] {
  const spoken = withoutTalk(piece).trim();
  const tells = tellsOfImages(piece);
  const isIdle =
    // «Ой, это сосуд, сотри» takes back what was said before, and «плевра по шаблону» keeps what stands there.
    (next === 'undo' && (takesBack(piece) || !tells || wordsIn(spoken)[0]?.means === 'stop')) ||
    (next === 'keep' && !tellsOfFinding(piece)) ||
    (!isWhole && wordsIn(piece).every(({ means }) => /!|talk|not|link|last|rest|onward|stop|here/.test(means))) ||
    // «Сколько там в диаметре»
    /^(?:сколько|где) \D+$/i.test(spoken) ||
    // «Прерви диктовку», «едем дальше»
    (next && next !== 'size' && !tells && /^[а-яё]+$/i.test(spoken) && !isPredicate(low(spoken)));
  if (isIdle) return [];
  // «Мне звонят»: no report speaks of the doctor.
  if (/(?<![а-яё])(?:я|мне|меня)(?![а-яё])/i.test(piece) && !tells) return [{ said: piece.trim() }];
  const isPlain = isWhole && !leadingMark(spoken) && !wordsIn(piece).some(({ means }) => means.endsWith('!'));
  const mark = spoken.replace(/^точку$/i, 'точка').replace(/^запятую$/i, 'запятая');
  const words = cleanPhrase(
    (isPlain ? piece.replace(STOP_IN_CORRECTION, '') : mark).replace(/^[\s,;]+|[\s,;]+$/g, ''),
    '',
  );
  return words ? [{ words }] : [];
}

/** The parts of one breath in the order in which they were said. */
export function heardIn(said: string, around: Around): Heard[] {
  const { before, sections, autotexts } = around;
  const phrase = fixWords(said.trim(), around.dictionary);
  const normal = norm(phrase);
  // «Сагиттальный», «селезёнка»: what comes next belongs to it.
  const last = dWords(lastOf(before, /\n/));
  const awaitsMore = isAdjective(last.at(-1) ?? '') || (last.length > 0 && last.every(isPlace));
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
  const place = isLed ? turnTo(phrase, sections) : undefined;
  if (place) return [{ words: place }];

  const isOfFeet = wholeWord('стоп[ыуеа]?').test(low(around.ready())) && normal !== 'стоп';
  const parts: Heard[] = [];
  let from = 0;
  for (const { means, start, end } of ordersIn(wordsIn(phrase))) {
    const order = { means, order: phrase.slice(start, end), said: phrase.slice(0, start), rest: phrase.slice(end) };
    // An order may have taken the words behind it.
    const cut = start < from || (means === 'stop' && isOfFeet) ? undefined : cutFor(order, around);
    if (!cut) continue;
    const words = wordsOf(phrase.slice(from, start), false, means);
    // «Киста почки, запиши в дополнительно»
    parts.push(...(means === 'put' ? [...cut.heard, ...words] : [...words, ...cut.heard]));
    from = end + (cut.taken ?? 0);
  }
  return [...parts, ...wordsOf(phrase.slice(from), !from && !parts.length)];
}
