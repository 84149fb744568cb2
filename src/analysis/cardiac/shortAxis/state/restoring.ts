/** Finds what was saved of a heart, also when some of its slices have arrived since. */
import * as v from 'valibot';
import type { CardiacRecord } from '../../../../base/records/cardiac.ts';
import { groupBy } from '../../../../dicom/grouping/lists.ts';
import { keepStored, loadResult } from '../../shared/storedResults.ts';
import { shifted } from '../core/gridSpace.ts';
import { CELLS, type LabelVolume, putSlice, sliceOf } from '../core/labels.ts';
import { type Analysis, cropOn, frameKey, framesOf, imageAt, isOutlined, keyOf, upTo } from './analysis.ts';
import { type Restored, restoreFrom, StoredAnalysis } from './savedRecord.ts';

type Stored = v.InferOutput<typeof StoredAnalysis>;

/** Hearts used to leave out the slices with fewer frames or other pixels than most. */
function alikeSlices(a: Analysis): number[] {
  const kindOf = (z: number) => {
    const { rows, cols, colSpacing } = imageAt(a, 0, z)!;
    return [framesOf(a, z), rows, cols, colSpacing.toFixed(2)].join();
  };
  return [...groupBy(upTo(a.nz), kindOf).values()].sort((one, other) => other.length - one.length)[0]!;
}

/** Where the slices of a record lie in the heart as it is now. */
function placesOf(a: Analysis, { nz, slices }: Stored): number[] | undefined {
  const uids = a.stacks[0]!.images.map(({ sopUid }) => sopUid);
  const places = slices?.map((uid) => uids.indexOf(uid)) ?? alikeSlices(a);
  return places.length === nz && !places.includes(-1) ? places : undefined;
}

const mapped = <V, R>(values: Record<string, V>, change: (key: string, value: V) => [key: string | number, value: R]) =>
  Object.fromEntries(Object.entries(values).map(([key, value]) => change(key, value))) as Record<string, R>;

/** The record with its slices on their places among all of the heart. */
function spread(a: Analysis, stored: Stored, labels: CardiacRecord['labels'], places: number[]): CardiacRecord {
  const placeOf = (z: number | string) => places[Number(z)]!;
  const frameOf = (frame: string) => {
    const [t, z] = frame.split('|');
    return frameKey(Number(t), placeOf(z!));
  };
  function volumeOf(volume: LabelVolume): LabelVolume {
    // A damaged one is left to `restoreFrom`, which tells of it.
    if (volume.length !== CELLS * stored.nz) return volume;
    const all = new Uint8Array(CELLS * a.nz);
    for (const [z, place] of places.entries()) putSlice(all, place, sliceOf(volume, z));
    return all;
  }
  const bySlice = <V>(values: Record<string, V>) => mapped(values, (z, value) => [placeOf(z), value]);
  const { lge } = stored;
  // The grid's corner is kept on the first slice.
  const [cx0, cy0] = shifted([stored.cx0, stored.cy0], cropOn(a, imageAt(a, 0, placeOf(0))!, [0, 0]), -1);
  return {
    ...{ ...stored, cx0, cy0, nz: a.nz },
    labels: labels.map((volume) => volume && volumeOf(volume)),
    thresh: stored.thresh.map(frameOf),
    ins: mapped(stored.ins, (frame, points) => [frameOf(frame), points]),
    auto: mapped(stored.auto, (t, slices) => [t, slices.map(placeOf)]),
    over: mapped(stored.over, (t, words) => [t, words.map(([z, word]) => [placeOf(z), word])]),
    lge: lge && { ...lge, roi: bySlice(lge.roi), exclude: bySlice(lge.exclude), mvo: bySlice(lge.mvo) },
  };
}

/** The heart had fewer slices, and began with any of those that it has. */
async function restoreFormer(a: Analysis): Promise<Restored> {
  const keys = a.stacks[0]!.images.flatMap((first, z) =>
    upTo(a.nz - z).map((fewer) => keyOf(a.candidate, first, a.nt, a.nz - z - fewer)),
  );
  const loaded = await Promise.all([...new Set(keys)].map(loadResult));
  const records = loaded.flatMap(({ record }) => record ?? []).sort((one, other) => other.saved - one.saved);
  for (const record of records) {
    const { success, output: stored } = v.safeParse(StoredAnalysis, record);
    const places = success && placesOf(a, stored);
    if (!places) continue;
    const restored = restoreFrom(a, { ...spread(a, stored, record.labels, places), saved: record.saved });
    if (isOutlined(a)) return { ...restored, later: upTo(a.nz).filter((z) => !places.includes(z)) };
  }
  return { failed: false };
}

export async function restore(a: Analysis): Promise<Restored> {
  const { record, failed } = await loadResult(a.key);
  if (!record && !failed) return restoreFormer(a);
  const restored = record ? restoreFrom(a, record) : { failed };
  if (restored.failed) keepStored(a.key);
  return restored;
}
