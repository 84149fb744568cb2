// no-i18n-file: the report is in Russian
/** What an open finding gives the report: its confirmed sentences, and the doctor's own words for the others. */
import type { KbPathology } from '../../base/records/knowledgeBase.ts';
import { low } from '../../base/wordEdges.ts';
import { finishSentence } from '../language/finishSentence.ts';
import { isFormOf } from '../language/nearWords.ts';
import { normalize } from '../language/numbers.ts';
import { wordedLike } from '../language/wordedLike.ts';
import { isFinding } from '../placing/learned.ts';
import type { AssistChoices, SaidPhrase } from './choices.ts';
import { compose, confirmedText, fmt, readyText, type Sentence, withUnit } from './compose.ts';
import { givenSizes, SIZE } from './conditions.ts';
import { wordsOf } from './denial.ts';
import { kwParse } from './kwParse.ts';

/** «Седьмой сегмент» holds a word of «киста сегмента», but doesn't name a cyst. */
function named({ say }: KbPathology, phrase: string): boolean {
  const words = wordsOf(normalize(phrase));
  const isSaid = (part: string) => words.some((word) => isFormOf(word, part));
  return say
    .map(wordsOf)
    .some((name) => (name.some(isFinding) ? name.filter(isFinding).some(isSaid) : name.every(isSaid)));
}

/** What was chosen for sentences that still wait for something else. */
function heldBack(pathology: KbPathology, choices: AssistChoices): Set<string> {
  const waiting = compose(pathology, choices).filter(({ state }) => state === 'none' || state === 'sug');
  const ids = waiting.flatMap(({ parts }) => parts.flatMap(({ id }) => id ?? []));
  return new Set(ids.filter((id) => (id === SIZE ? givenSizes(choices).length : typeof choices.sel[id] === 'number')));
}

/** «С ровными контурами», «низкого сигнала», «справа» and «диффузно» stand by themselves. */
const STANDS_ALONE = /^(?:(?:без|со?|[а-яё]+ого сигнала) [^.]+|справа|слева|к(?:пере|за)ди|[а-яё]+(?<!е)но)$/i;

/** What was clicked or confirmed: words that go on with the sentence, and «отдел: дистальный» behind it. */
function chosenText(
  { signs, measure }: KbPathology,
  choices: AssistChoices,
  id: string,
): { text: string; aside?: true } {
  if (id === SIZE) return { text: withUnit(givenSizes(choices).map(fmt).join(' × '), measure!.unit) };
  const { label, options } = signs.find((sign) => sign.id === id)!;
  const { c, t = '' } = options[Number(choices.sel[id])]!;
  const text = [t, c].find((one) => STANDS_ALONE.test(one));
  return text ? { text } : { text: `${label.charAt(0).toLowerCase()}${label.slice(1)}: ${c}`, aside: true };
}

const holds = ({ sel }: AssistChoices, set: SaidPhrase['set']): boolean =>
  Object.entries(set).every(([id, option]) => sel[id] === option);

/** What a phrase says was neither corrected nor left out since. */
const stillHolds =
  (choices: AssistChoices) =>
  ({ set, size }: SaidPhrase): boolean =>
    holds(choices, set) && size.every((value) => choices.size.includes(value));

const idsOf = ({ set, size }: SaidPhrase): string[] => [...Object.keys(set), ...(size.length ? [SIZE] : [])];

interface Quoted {
  /** The first of them names the finding. */
  isNamed: boolean;
  phrases: SaidPhrase[];
  held: Set<string>;
}

/** What the doctor said, as long as the sentence that will hold it is not complete. */
function quoted(pathology: KbPathology, choices: AssistChoices): Quoted | null {
  const held = heldBack(pathology, choices);
  const said = choices.said.filter(stillHolds(choices));
  const [first, ...others] = said;
  const isNamed = first !== undefined && named(pathology, first.t);
  const isFirstReady = ['ok', 'skip'].includes(compose(pathology, choices)[0]?.state ?? 'ok');
  if (isFirstReady || (!held.size && !isNamed)) return null;
  const phrases = [
    ...(isNamed ? [first] : []),
    ...(isNamed ? others : said).filter((one) => idsOf(one).some((id) => held.has(id))),
  ];
  return { isNamed, phrases, held };
}

/** «Гонартроз 3 степени» leaves nothing to say in «Изменения соответствуют 3 степени», and so do words without an option. */
export function composeBeside(pathology: KbPathology, choices: AssistChoices): Sentence[] {
  const own = choices.free.filter(({ ok }) => ok).map(({ t }) => kwParse(pathology, t).set);
  const told = new Set([
    ...(quoted(pathology, choices)?.phrases.flatMap(idsOf) ?? []),
    ...own.filter((set) => holds(choices, set)).flatMap((set) => Object.keys(set)),
  ]);
  return compose(pathology, choices).filter(({ state, parts }) => {
    const ids = parts.flatMap(({ id }) => id ?? []);
    return state !== 'ok' || !ids.length || !ids.every((id) => told.has(id));
  });
}

/** «Киста 12 мм», of which the other size was measured. */
const sizesLeft = (choices: AssistChoices, phrases: readonly SaidPhrase[]): number[] =>
  phrases
    .flatMap((one) => one.size)
    .reduce(
      (left, value) => (left.includes(value) ? left.toSpliced(left.indexOf(value), 1) : left),
      givenSizes(choices),
    );

/** «145» and «2 и 5 мм» are told with the other sizes, in their order; «до 9 мм» says more. */
const isSizeAlone = ({ t, set, size }: SaidPhrase): boolean =>
  size.length > 0 && !Object.keys(set).length && !/[а-я]{3}|^до /.test(normalize(t));

/** Nothing that the doctor said or chose is lost. */
function unfinished(pathology: KbPathology, choices: AssistChoices): string {
  const quote = quoted(pathology, choices);
  if (!quote) return '';
  const { isNamed, held } = quote;
  const phrases = quote.phrases.filter((one) => !isSizeAlone(one));
  const told = new Set(phrases.flatMap(idsOf));
  const size = sizesLeft(choices, phrases);
  if (size.length) told.delete(SIZE);
  const picked = [...held].filter((id) => !told.has(id)).map((id) => chosenText(pathology, { ...choices, size }, id));
  const measured = (sizes: string) => withUnit(sizes.replaceAll(' на ', ' × '), pathology.measure!.unit);
  const spoken = phrases.map(({ t, size: said }) => {
    const text = t.trim().replace(/[.,;]+$/, '');
    return said.length > 1 ? text.replace(/(?<![\d,])[\d,]+(?: на [\d,]+)+$/, measured) : text;
  });
  const texts = [...spoken, ...picked.flatMap(({ text, aside }) => (aside ? [] : text))].join(', ');
  const asides = picked.flatMap(({ text, aside }) => (aside ? text : [])).join(', ');
  const sentence = isNamed ? texts : [pathology.name, texts].filter(Boolean).join(': ');
  return finishSentence(asides ? `${sentence} (${asides})` : sentence);
}

/** The words that go on with a name: «разрыв крестообразной связки», «грыжа диска L4-L5». */
const GOES_ON =
  /^(?:[^\p{L}\d.,;]+(?!(?:со?|во?|на|до|и|из|без|по|размер[а-я]*|\d+(?:,\d+)?)(?![\p{L}-]))[\p{L}\d-]+)*/iu;

/**
 * «Рассеянный склероз»: the doctor's own name of the finding, or that of the card that was clicked, where the
 * finished sentences don't say it. By its name the template's denial of it is found, too.
 */
function lostName({ say, name: title }: KbPathology, phrases: SaidPhrase[], written: string): string {
  const isWritten = (word: string) => wordsOf(written).some((other) => isFormOf(word, other));
  const isSaid = (name: string) => wordsOf(wordedLike(name, written)).every(isWritten);
  for (const { t } of phrases) {
    const words = [...t.matchAll(/[\p{L}\d]+/gu)].map(({ 0: word, index }) => ({
      word: low(word),
      end: index + word.length,
    }));
    const name = say
      .map((one) => wordsOf(one).map((part) => words.find(({ word }) => isFormOf(word, part))))
      .filter((one) => one.every((word) => word !== undefined))
      .sort((one, other) => other.length - one.length)[0];
    if (!name) continue;
    if (isSaid(name.map(({ word }) => word).join(' '))) return '';
    const end = Math.max(...name.map((word) => word.end));
    return finishSentence(t.slice(0, end) + GOES_ON.exec(t.slice(end))![0]);
  }
  const [first = ''] = title.replace(' других', '').split(',');
  return [first, ...say].some(isSaid) ? '' : finishSentence(first);
}

/** The doctor's words that stand before the finished sentences, or for those that still wait. */
export function ownWords(pathology: KbPathology, choices: AssistChoices): string {
  const ready = readyText(pathology, choices);
  // The name stands without its size.
  const phrases = choices.said.filter(({ set }) => holds(choices, set));
  return unfinished(pathology, choices) || (ready && lostName(pathology, phrases, ready));
}

export function textSoFar(pathology: KbPathology, choices: AssistChoices): string {
  const ready = composeBeside(pathology, choices).map(confirmedText);
  return [ownWords(pathology, choices), ...ready].filter(Boolean).join(' ');
}
