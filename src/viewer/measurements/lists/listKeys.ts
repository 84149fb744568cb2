/**
 * The lists in which measurements are kept, in the program and in the notes files. What shares a list shows the same
 * measurements: the phases of a dynamic, the b-values of a diffusion, the echoes of one acquisition. A changed rule
 * here would part the doctor from stored work.
 */

import type { Measurement, MeasurementKey } from '../../../base/records/measurements.ts';
import type { KeyImage } from '../../../base/records/notes.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import type { SlabSetting } from '../../../base/records/volumes.ts';
import { app } from '../../display/app.ts';
import type { Viewport } from '../../display/viewport.ts';
import type { Mark } from '../shapes/mark.ts';
import { kindOf } from '../shapes/tools.ts';

declare module '../../display/app.ts' {
  interface AppState {
    /** Perfusion maps show the regions of their source and of each other. Absent counts as on. */
    roiShare?: boolean;
  }
}

declare module '../../../base/records/series.ts' {
  interface SeriesRecord {
    /** The dynamic series that a perfusion map was computed from. */
    perfSource?: SeriesRecord;
    /** The series that a Dixon map was computed from. */
    dixonSource?: SeriesRecord;
    /** The in-phase series whose opposite phase this is. */
    dixonPartnerOf?: SeriesRecord;
    dixonMaps?: SeriesRecord[];
  }
}

export interface MeasuredView {
  series: SeriesRecord;
  orientation: string;
  /** Any slab has a list of its own, whatever its kind and thickness. */
  slab?: Pick<SlabSetting, 'mode'> | null;
}

export function measurementKeyFor({ series, orientation, slab }: MeasuredView): MeasurementKey {
  const thick = slab && slab.mode !== 'none' ? '|slab' : '';
  return `${baseOf(series, orientation === 'native' && !thick)}|${orientation}${thick}`;
}

/** A perfusion map may have lost slices of its source. Its own slices are found by place then, but not its reformats. */
export const lacksSlices = ({ perfSource, images }: SeriesRecord): boolean =>
  !!perfSource && images.length !== perfSource.images.length;

function baseOf(series: SeriesRecord, ownSlices: boolean): string {
  const shares = app.roiShare !== false && (ownSlices || !lacksSlices(series));
  const measured = (shares && series.perfSource) || series;
  const owner = dixonOwner(measured) ?? measured;
  return (owner.phases?.[0] ?? owner.bGroup?.[0] ?? owner.echoGroup?.[0] ?? owner).uid;
}

/**
 * Only where slice lies on slice: otherwise regions would stand on the wrong ones. The maps of a single slice have fewer
 * images than its echoes, and share the list of the map that is measured.
 */
function dixonOwner(series: SeriesRecord): SeriesRecord | undefined {
  const source = series.dixonSource ?? series.dixonPartnerOf;
  const maps = source?.dixonMaps;
  if (!maps) return undefined;
  const liesOnAll = ({ images }: SeriesRecord) => [series, ...maps].every((one) => one.images.length === images.length);
  const measured = series.dixonSource && maps.find(({ images }) => images[0]?.quantKind);
  return [source, measured].find((owner) => owner && liesOnAll(owner));
}

/** The plane of a turned viewport, or the curve of a straightened one, as its measurements keep it; else empty. */
export function oblKey({ orientation, obl, stack }: Pick<Viewport, 'orientation' | 'obl'> & Partial<Viewport>): string {
  if (stack?.curve) return stack.curve;
  if (orientation !== 'oblique' || !obl) return '';
  return [...obl.u, ...obl.v, ...obl.n].map((value) => value.toFixed(3)).join(',');
}

/** The same of a key image; empty too for one that an earlier version stored without its plane. */
export const planeOfKey = ({ orientation, obl, curve }: Pick<KeyImage, 'orientation' | 'obl' | 'curve'>): string =>
  curve ?? oblKey({ orientation, obl: obl ?? null });

/** A direction that is zero but for rounding may have come with either sign. */
const unsigned = (plane: string) => plane.replaceAll('-0.000', '0.000');

/**
 * What was drawn on a turned plane or along a curve belongs there alone. Earlier versions did not keep the curve: on any
 * that is shown now, such a measurement would tell of something else.
 */
export const onPlane = ({ obl }: Mark, plane: string): boolean =>
  obl ? obl === plane || unsigned(obl) === unsigned(plane) : !plane.startsWith('curve');

/** Whether a measurement that lies on `slice` in a viewport shows on the viewport's slice `index`. */
export function measurementOnSlice(
  measurement: Measurement,
  index: number,
  plane: string,
  showMirror: boolean,
  slice: number = measurement.slice,
): boolean {
  const { type, sl }: Mark = measurement;
  if (!onPlane(measurement, plane)) return false;
  if (type === 'mirror') return showMirror;
  const { slices } = kindOf(type);
  if (slices === 'always' || (slices && sl)) return Array.isArray(sl) && sl.includes(index);
  return slice === index;
}
