/** From the doctor's choices to sentences. Only those that the doctor confirmed whole may enter the report. */
// no-i18n-file: the report is in Russian
import type { KbMeasure, KbPathology } from '../../base/records/knowledgeBase.ts';
import { finishSentence } from '../language/finishSentence.ts';
import { isStructure } from '../placing/learned.ts';
import { saysNormal } from '../placing/normal.ts';
import { wordsOf } from '../placing/words.ts';
import type { AssistChoices, FreePhrase } from './choices.ts';
import { optionInForce, SIZE } from './conditions.ts';
import { PLACEHOLDER } from './notation.ts';

/** From the strongest: confirmed, offered as typical, waiting for a choice, not to be described. */
const STATES = ['ok', 'sug', 'none', 'skip'] as const;
export type PieceState = (typeof STATES)[number];

interface Piece {
  /** Of the sign; literal text has none. */
  id?: string;
  t: string;
  state: PieceState;
}

export interface Sentence {
  parts: Piece[];
  /** The weakest of its pieces'. */
  state: PieceState;
  free?: FreePhrase;
}

/** The words that lead to a size, which go with it. */
const LEAD_IN =
  /\s*[,:]?\s*(?<![а-яё])((размерами|размером|размеры|размер|диаметром|диаметр|толщиной|толщина|высотой|высота|длиной|глубиной|протяж[её]нностью|шириной)( до| около| примерно)?|до|около)\s*$/i;

export const fmt = (value: number): string => String(value).replace('.', ',');
export const withUnit = (text: string, unit: string): string => (unit === '°' ? text + unit : `${text} ${unit}`);

export const sizeFull = ({ size }: AssistChoices): boolean => !size.includes(null);

export const sizeText = ({ unit }: KbMeasure, { size }: Pick<AssistChoices, 'size'>, missing = '__'): string =>
  withUnit(size.map((value) => (value ? fmt(value) : missing)).join(' × '), unit);

function piece(placeholder: string, pathology: KbPathology, choices: AssistChoices): Piece {
  const [id = '', short] = placeholder.split('.');
  const { measure, signs } = pathology;
  if (choices.sel[id] === 'skip') return { id, t: '', state: 'skip' };
  if (id === SIZE && measure) return { id, t: sizeText(measure, choices), state: sizeFull(choices) ? 'ok' : 'none' };
  const sign = signs.find((one) => one.id === id);
  if (!sign) return { id, t: '', state: 'ok' };
  const option = sign.options[optionInForce(pathology, choices, id) ?? -1];
  if (option) return { id, t: (short ? option.c : option.t) ?? '', state: id in choices.sel ? 'ok' : 'sug' };
  return { id, t: `[${sign.label.replace(/^[А-ЯЁ](?=[а-яё])/, (first) => first.toLowerCase())}]`, state: 'none' };
}

function sentencesOf(template: string, pathology: KbPathology, choices: AssistChoices): Piece[][] {
  const sentences: Piece[][] = [[]];
  for (const [i, run] of template.split(PLACEHOLDER).entries()) {
    if (i % 2) {
      sentences.at(-1)!.push(piece(run, pathology, choices));
      const options = pathology.signs.find(({ id }) => id === run)?.options;
      if (options?.every(({ t = '' }) => /[.!?]$/.test(t))) sentences.push([]);
    } else
      for (const [j, t] of run.split(/(?<=[.!?]) +/).entries()) {
        if (j) sentences.push([]);
        if (t) sentences.at(-1)!.push({ t, state: 'ok' });
      }
  }
  return sentences.filter((parts) => parts.some(({ id, t }) => id || t.trim()));
}

/** A sentence that says more than the size stays when the size is left out. */
function withoutSkippedSize(parts: Piece[]): Piece[] {
  const at = parts.findIndex(({ id, state }) => id === SIZE && state === 'skip');
  const before = parts.findLastIndex(({ id, t }, i) => i < at && (id || t.trim()));
  const lead = parts[before];
  if (!lead || !LEAD_IN.test(lead.t) || !parts.some(({ id }) => id && id !== SIZE)) return parts;
  return parts.with(before, { ...lead, t: lead.t.replace(LEAD_IN, '') }).with(at, { t: '', state: 'ok' });
}

export function compose(pathology: KbPathology, choices: AssistChoices): Sentence[] {
  const template = (choices.short ? pathology.short : pathology.text) ?? '';
  const fromTemplate = sentencesOf(template, pathology, choices)
    .map(withoutSkippedSize)
    .map((parts) => ({ parts, state: STATES.findLast((state) => parts.some((part) => part.state === state))! }));
  const own = choices.free.map((free): Sentence => {
    const state = free.ok ? 'ok' : 'sug';
    return { parts: [{ t: free.t, state }], state, free };
  });
  // The first one names the finding, which the doctor's own words tell more of. «Задняя связка не изменена» comes last.
  const isLast = ({ free }: Sentence) => saysNormal(free!.t) && wordsOf(free!.t).some(isStructure);
  const [first, others] = [fromTemplate.slice(0, 1), fromTemplate.slice(1)];
  return [...first, ...own.filter((one) => !isLast(one)), ...others, ...own.filter(isLast)];
}

export const sentenceText = ({ parts }: Sentence): string => finishSentence(parts.map(({ t }) => t).join(''));

/** What of a sentence may leave: nothing that only the program says. */
export const confirmedText = (sentence: Sentence): string =>
  sentence.state === 'ok' ? sentenceText(sentence) : (sentence.free?.instead ?? '');

export const readyText = (pathology: KbPathology, choices: AssistChoices): string =>
  compose(pathology, choices).map(confirmedText).filter(Boolean).join(' ');
