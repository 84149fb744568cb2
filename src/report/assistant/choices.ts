/** The doctor's choices for one pathology, as the entries of its draft leave them. */
import type { LiveDraftEntry, Sizes } from '../../base/records/assistant.ts';
import type { KbPathology } from '../../base/records/knowledgeBase.ts';
import { deniesSame } from '../placing/words.ts';
import { SIZE, tellsOf, typicalOption } from './conditions.ts';
import { isDenied, kwParse } from './kwParse.ts';

export interface FreePhrase {
  t: string;
  ok: boolean;
  /** The entry that it came with, and its place there. */
  of: string;
  i: number;
  /** The doctor's words, which leave with the report until he confirms `t`. */
  instead?: string;
}

export interface SaidPhrase {
  t: string;
  set: Record<string, number>;
  size: number[];
}

export interface AssistChoices {
  /** "skip": not to be described. */
  sel: Record<string, number | 'skip'>;
  size: Sizes;
  free: FreePhrase[];
  /** The phrases that were read into options and sizes, and what they gave. */
  said: SaidPhrase[];
  concl: 'offer' | 'ok' | null;
  short: boolean;
}

/** The choices that are options. */
export const chosenOptions = ({ sel }: AssistChoices): Record<string, number> =>
  Object.fromEntries(Object.entries(sel).filter(([, value]) => value !== 'skip')) as Record<string, number>;

export function replay(entries: readonly LiveDraftEntry[], pathology: KbPathology): AssistChoices {
  const size = pathology.measure?.slots.map(() => null) ?? [];
  const state: AssistChoices = { sel: {}, size, free: [], said: [], concl: null, short: false };
  for (const entry of entries) apply(entry, state, pathology);
  return state;
}

function putSize(state: AssistChoices, slot: number, value: number): void {
  if (slot in state.size) state.size[slot] = value;
  delete state.sel[SIZE];
}

function fillSizes(state: AssistChoices, values: readonly number[]): void {
  for (const value of values) putSize(state, state.size.indexOf(null), value);
}

function confirmTypical(state: AssistChoices, pathology: KbPathology, ids?: readonly string[]): void {
  for (const sign of pathology.signs) {
    const typical = typicalOption(sign, pathology, state);
    if (typical !== undefined && (!ids || ids.includes(sign.id))) state.sel[sign.id] ??= typical;
  }
}

/** «Кальцинатов нет» takes «с кальцинатами» back, and the choice «Корешок: нет» the words «корешок L5 сдавлен». */
function takeDeniedBack(
  state: AssistChoices,
  pathology: KbPathology,
  now: Record<string, number>,
  words: readonly string[] = [],
): void {
  state.free = state.free.filter(({ t }) => {
    const { set } = kwParse(pathology, t);
    const isOther = pathology.signs.some((sign) => {
      const [one, other] = [set[sign.id], now[sign.id]];
      return one !== undefined && other !== undefined && isDenied(sign, one, other);
    });
    return !isOther && !words.some((text) => deniesSame(t, text));
  });
}

function apply(entry: LiveDraftEntry, state: AssistChoices, pathology: KbPathology): void {
  switch (entry.k) {
    case 'say':
      Object.assign(state.sel, entry.set);
      for (const [slot, value] of Object.entries(entry.sizeAt ?? {})) putSize(state, Number(slot), value);
      // The doctor may name more sizes than are asked for.
      if (entry.size && entry.size.length >= state.size.length) state.size = entry.size.map(() => null);
      fillSizes(state, entry.size ?? []);
      if (!entry.free.length)
        state.said.push({
          t: entry.text,
          set: entry.set,
          size: [...(entry.size ?? []), ...Object.values(entry.sizeAt ?? {})],
        });
      // «Вокруг выраженный отёк» takes back that there is none, as is typical.
      for (const sign of pathology.signs)
        if (!(sign.id in entry.set) && state.sel[sign.id] === sign.def && entry.free.some((t) => tellsOf(sign, t)))
          delete state.sel[sign.id];
      takeDeniedBack(state, pathology, entry.set, entry.text.split(/[,;.]\s/));
      state.free.push(
        ...entry.free.map((t, i) => ({ t, ok: entry.own, of: entry.id, i, instead: i ? undefined : entry.instead })),
      );
      if (entry.concl) state.concl ??= 'offer';
      state.short ||= entry.short;
      break;
    case 'pick':
      if (typeof entry.v === 'number') takeDeniedBack(state, pathology, { [entry.sign]: entry.v });
      if (entry.v === null) delete state.sel[entry.sign];
      else state.sel[entry.sign] = entry.v;
      break;
    case 'okall':
      confirmTypical(state, pathology);
      for (const phrase of state.free) phrase.ok = true;
      break;
    case 'ok':
      confirmTypical(state, pathology, entry.ids);
      break;
    case 'meas':
      fillSizes(state, entry.vals);
      break;
    case 'clear':
      state.size.fill(null);
      break;
    case 'concl':
      state.concl = entry.v;
      break;
    case 'short':
      state.short = entry.v;
      break;
    default: {
      const phrase = state.free.find(({ of, i }) => of === entry.of && i === entry.i);
      if (entry.k === 'freedel') state.free = state.free.filter((other) => other !== phrase);
      else if (phrase) phrase.ok = true;
    }
  }
}
