// no-i18n-file: spoken Russian and report text
/** The spleen index is computed by the program, on request, and left out at the least doubt. */
import type { AssembledDraft, DraftExtras, SectionTexts, SpleenIndex } from '../../../base/records/drafts.ts';
import type { DraftSection } from '../../../base/records/report.ts';
import { low, wholeWord } from '../../../base/wordEdges.ts';
import { dPlain, sameLists } from '../../language/forms.ts';
import { draftSpeech, otherTranscripts, type Speech } from '../spokenOrders.ts';
import {
  centimetres,
  type Dimension,
  dimension,
  measurements,
  NUMBER,
  numberOf,
  type SpleenMeasurement,
  UNIT,
  withUnits,
} from './measurements.ts';

const ORDINALS = ['первый', 'второй', 'третий'];
const SIZE_EDIT = new RegExp(
  `^(?:(?:измени|замени)(?:т[еь])?|исправь(?:те)?)\\s+(${ORDINALS.join('|')})\\s+размер\\s+селезенки\\s+на\\s+${NUMBER}\\s*${UNIT}[.!]?$`,
);
const DOUBTFUL_WORD = wholeWord(
  'или|вернее|точнее|поправка|ошибся|ошиблась|отменяю|показалось|сомнительно|не уверена?|ранее|анамнез|прежн[а-я]*|размер[а-я]*\\s+(?:уточнить|неясн[а-я]*|неточн[а-я]*)',
);
/** Only as a statement of its own. */
const INDEX_STATEMENT =
  /(?<=(?:^|[.!?;\n])\s*)(?:селез[её]ночный\s+индекс|индекс\s+селез[её]нки)\s*[:=–-]?\s*\d+(?:[.,]\d+)?\s*см(?:³|\^?3(?![\p{L}\d]))(?:\.|(?=\s*$|[ \t]*[;\n]))/giu;

const isDoubtful = (text: string): boolean =>
  /[?{}]|(?:^|[.!;])\s*нет[,\s]/i.test(text) || DOUBTFUL_WORD.test(low(text));

function sizeEditOf(text: string): { position: number; size: Dimension } | null {
  const command = SIZE_EDIT.exec(low(text.trim()));
  return command && { position: ORDINALS.indexOf(command[1]!), size: dimension(command[2]!, command[3]) };
}

/** Whether the whole text is a command such as «измени второй размер селезёнки на 6 см». */
export const isSizeEdit = (text: string): boolean => sizeEditOf(text) !== null;

/** What is told of the spleen, and right before and behind it: any other doubt is of something else. */
function nearSpleen(text: string): string {
  const lines = text.split(/\n|(?<=[.!?;])\s/);
  const isNear = (_: string, i: number) => lines.slice(Math.max(0, i - 1), i + 2).some((line) => /селез/i.test(line));
  return lines.filter(isNear).join(' ') || text;
}

const sameSize = (a: Dimension, b: Dimension): boolean => numberOf(a) === numberOf(b) && a.unit === b.unit;
const theOnly = <T>(list: T[]): T | undefined => (list.length === 1 ? list[0] : undefined);
const replaced = (text: string, old: string, fresh: string): string => text.replace(old, () => fresh);

function appended(text: string, statement: string): string {
  const before = text.trim();
  return before ? `${before}${before.includes('\n') ? '\n' : ' '}${statement}` : statement;
}

/** Behind the sentence with the sizes, or at the end of a text that doesn't hold them. */
function writtenBehind(sizes: string, text: string, statement: string): string {
  const at = sizes ? text.indexOf(sizes) : -1;
  if (at < 0) return appended(text, statement);
  const end = at + sizes.length + text.slice(at + sizes.length).search(/(?<=[.!?;])(?=\s)|(?=\n)|$/);
  return `${text.slice(0, end)} ${statement}${text.slice(end)}`;
}

interface Target {
  /** The doctor's own text of the section, and its text in the draft. */
  prior: string;
  current: string;
  read(text: string): SpleenMeasurement[];
}

/** What becomes of the section: `text` stands in any case, `index` only when it can be written. */
interface Outcome {
  text?: string;
  index?: { text: string; cm: number[] };
}

function changeSize({ prior, read }: Target, { text: said, calculate }: Speech, alternates: string[]): Outcome {
  const { position, size } = sizeEditOf(said)!;
  const agreed = alternates
    .map(sizeEditOf)
    .every((other) => other?.position === position && sameSize(other.size, size));
  const old = theOnly(read(prior));
  if (!agreed || !old?.cm || numberOf(size) === 0) return {};

  const dims = withUnits(old.dims!).with(position, size);
  const oneUnit = dims.every(({ unit }) => unit === size.unit);
  const sizes = dims.map(({ value, unit }, i) => value.replace('.', ',') + (oneUnit && i < 2 ? '' : ` ${unit}`));
  const text = replaced(prior, old.line, replaced(old.line, old.raw, sizes.join(' × ')));
  return calculate || prior.match(INDEX_STATEMENT) ? { index: { text, cm: centimetres(dims)! } } : { text };
}

function takeMeasurement({ prior, current, read }: Target, speech: Speech, alternates: string[]): Outcome {
  // An order alone refers to the sizes that the doctor has written already.
  const said = theOnly(!speech.text && speech.calculate ? read(prior) : measurements(speech.text));
  const [drafted, second] = read(current);
  if (!said || second) return {};

  // A draft may repeat a shared unit, but not supply one, convert the sizes or put in another value.
  const altered =
    said.dims && drafted && !(drafted.dims && sameLists(withUnits(said.dims), withUnits(drafted.dims), sameSize));
  const text = altered ? replaced(current, drafted.line, replaced(drafted.line, drafted.raw, said.raw)) : undefined;
  const { cm } = said;
  if (!cm || !speech.calculate) return { text };
  const agreed = alternates.every(
    (other) => !isDoubtful(other) && sameLists(theOnly(measurements(other))?.cm ?? [], cm),
  );
  if (!agreed) return { text };
  return { text, index: { text: drafted ? (text ?? current) : appended(current, `${said.line}.`), cm } };
}

/** Keeps the dictated sizes in the spleen's section of `secs`, and writes the index there when it was asked for. */
function apply(secs: SectionTexts, sections: DraftSection[], speech: Speech, alternates: string[]): SpleenIndex | null {
  const titled = (title: string) => sections.flatMap(({ t, k }, at) => (!k && low(t.trim()) === title ? [at] : []));
  const spleenSections = titled('селезенка');
  const to = theOnly(spleenSections.length > 0 ? spleenSections : titled('описание'));
  if (to === undefined || isDoubtful(nearSpleen(speech.text))) return null;

  const prior = sections[to]!.own ? sections[to]!.x : '';
  const read = (text: string) => measurements(text, spleenSections.length > 0);
  const target = { prior, current: secs[to] ?? prior, read };
  const { text, index } = (isSizeEdit(speech.text) ? changeSize : takeMeasurement)(target, speech, alternates);
  if (text !== undefined) secs[to] = text;
  if (!index) return null;

  const value = Number(index.cm.reduce((product, size) => product * size).toPrecision(15));
  const earlier = index.text.match(INDEX_STATEMENT) ?? [];
  if (!Number.isFinite(value) || value <= 0 || earlier.length > 1) return null;
  const shown = value < 0.5 ? String(Number(value.toPrecision(3))).replace('.', ',') : Math.round(value);
  const line = `Селезёночный индекс ${shown} см³.`;
  const measurement = read(index.text)[0]?.line ?? '';
  secs[to] =
    earlier.length > 0 ? index.text.replace(INDEX_STATEMENT, line) : writtenBehind(measurement, index.text, line);
  return { to, value, line, measurement };
}

/**
 * What is being added to the sections, with the index of the only sizes that they then hold; null without one. `before` is what
 * they said already.
 */
export function withIndex(
  sections: readonly DraftSection[],
  before: readonly string[],
  added: readonly string[],
): string[] | null {
  const whole = sections.map((section, i) => ({ ...section, own: true, x: `${before[i]}\n${added[i]}`.trim() }));
  const index = apply({}, whole, { text: '', calculate: true }, []);
  const text = index && whole[index.to]!.x;
  if (!text || isDoubtful(nearSpleen(text)) || text.match(INDEX_STATEMENT)) return null;
  return added.with(index.to, writtenBehind(index.measurement, added[index.to]!, index.line));
}

/** The calculation step after every assembly. */
export function applyCalculation(
  draft: AssembledDraft,
  sections: DraftSection[],
  said: string,
  ext: DraftExtras,
): AssembledDraft {
  const speech = draftSpeech(said);
  const secs = { ...draft.secs };
  const spleenIndex = apply(secs, sections, speech, otherTranscripts(ext.alt));
  if (!spleenIndex) return { ...draft, secs };
  const used = [spleenIndex.measurement, ...(isSizeEdit(speech.text) ? [speech.text] : [])].map(dPlain);
  const unclear = draft.unclear.filter((phrase) => !used.includes(dPlain(phrase)));
  return { ...draft, secs, unclear, ext: { ...ext, spleenIndex } };
}
