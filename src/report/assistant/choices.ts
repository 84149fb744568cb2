/** The doctor's choices for one pathology, as the entries of its draft leave them. */
import type { LiveDraftEntry, Sizes } from '../../base/records/assistant.ts';
import type { KbPathology } from '../../base/records/knowledgeBase.ts';
import { SIZE, typicalOption } from './conditions.ts';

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

function apply(entry: LiveDraftEntry, state: AssistChoices, pathology: KbPathology): void {
  switch (entry.k) {
    case 'say':
      Object.assign(state.sel, entry.set);
      for (const [slot, value] of Object.entries(entry.sizeAt ?? {})) putSize(state, Number(slot), value);
      if (entry.size && entry.size.length >= state.size.length) state.size.fill(null);
      fillSizes(state, entry.size ?? []);
      if (!entry.free.length)
        state.said.push({
          t: entry.text,
          set: entry.set,
          size: [...(entry.size ?? []), ...Object.values(entry.sizeAt ?? {})],
        });
      state.free.push(
        ...entry.free.map((t, i) => ({ t, ok: entry.own, of: entry.id, i, instead: i ? undefined : entry.instead })),
      );
      if (entry.concl) state.concl ??= 'offer';
      state.short ||= entry.short;
      break;
    case 'pick':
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
