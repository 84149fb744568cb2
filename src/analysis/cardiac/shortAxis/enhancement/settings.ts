/** The doctor's choices for late enhancement. Places are grid millimetres, kept by slice. */
import * as v from 'valibot';
import type { Point } from '../../shared/view.ts';
import { shifted } from '../core/gridSpace.ts';

export const PointSchema = v.tuple([v.number(), v.number()]);
const outlines = v.optional(v.record(v.string(), v.array(v.array(PointSchema))), () => ({}));

export const StoredSettings = v.object({
  /** Mean + n SD of the remote myocardium, half of the maximum, or a signal that the doctor typed. */
  method: v.optional(v.picklist(['nsd', 'fwhm', 'manual']), 'nsd'),
  n: v.fallback(v.number(), 5),
  manual: v.nullish(v.number(), null),
  /** The doctor's circle in healthy wall. */
  roi: v.optional(v.record(v.string(), v.object({ x: v.number(), y: v.number(), r: v.number() })), () => ({})),
  /** Artefacts. */
  exclude: outlines,
  /** Dark cores without reflow. */
  mvo: outlines,
});

export type LgeSettings = v.InferOutput<typeof StoredSettings>;

export const defaultSettings = (): LgeSettings => v.parse(StoredSettings, {});

const mapValues = <V>(record: Record<string, V>, change: (value: V) => V) =>
  Object.fromEntries(Object.entries(record).map(([key, value]) => [key, change(value)]));

/** The drawings stay on their places of the image while the grid moves from one crop to another. */
export function movedDrawings(settings: LgeSettings, from: Point, to: Point): LgeSettings {
  const shift = shifted(from, to, -1);
  const move = (list: Point[][]) => list.map((outline) => outline.map((point) => shifted(point, shift)));
  return {
    ...settings,
    roi: mapValues(settings.roi, ({ x, y, r }) => ({ x: x + shift[0], y: y + shift[1], r })),
    exclude: mapValues(settings.exclude, move),
    mvo: mapValues(settings.mvo, move),
  };
}
