/**
 * What one window of a monitor pair may tell the other. Each part of a packet is either passed on exactly
 * as it came or dropped.
 */
import { LINK_KINDS, type LinkKind } from '../../../base/records/monitors.ts';
import type { MeasureRef, ReportMeasure } from '../../../base/records/report.ts';

/** A view that a page sends on every frame stays small. */
const MAX_VIEW_LENGTH = 3000;
const MAX_UID_LENGTH = 180;
const MAX_PRESET_LENGTH = 64;

type Fields = Record<string, unknown>;

const fieldsOf = (value: unknown): Fields => (typeof value === 'object' && value !== null ? (value as Fields) : {});
const finite = (...values: unknown[]) => values.every((value) => Number.isFinite(value));
const vector = (value: unknown, size: number) => Array.isArray(value) && value.length === size && finite(...value);

export function isUid(value: unknown): value is string {
  return typeof value === 'string' && value.length >= 1 && value.length <= MAX_UID_LENGTH;
}

/** The known kinds in a list, in their fixed order. */
export function readLinks(value: unknown): LinkKind[] {
  return Array.isArray(value) ? LINK_KINDS.filter((kind) => value.includes(kind)) : [];
}

function isImage(value: unknown): boolean {
  const image = fieldsOf(value);
  return isUid(image.studyUid) && [image.position, image.rowDir, image.colDir].every((v) => v == null || vector(v, 3));
}

const VIEW_PARTS: { name: string; linkedBy: LinkKind[]; passes(part: unknown): boolean }[] = [
  {
    name: 'slices',
    linkedBy: ['slices'],
    passes(part) {
      const { uid, orientation, index, count, image, others, way } = fieldsOf(part);
      return (
        isUid(uid) &&
        typeof orientation === 'string' &&
        Number.isInteger(index) &&
        Number.isInteger(count) &&
        (index as number) >= 0 &&
        (index as number) < (count as number) &&
        isImage(image) &&
        vector(way, 3) &&
        Array.isArray(others) &&
        others.every(isImage)
      );
    },
  },
  {
    name: 'wl',
    linkedBy: ['wl'],
    passes(part) {
      const { wc, ww, preset, invert } = fieldsOf(part);
      return (
        finite(wc, ww) &&
        (ww as number) > 0 &&
        typeof preset === 'string' &&
        preset.length <= MAX_PRESET_LENGTH &&
        typeof invert === 'boolean'
      );
    },
  },
  {
    name: 'zoom',
    linkedBy: ['zoom', 'mm'],
    passes(part) {
      const { zoom, x, y, mmPerPx, image } = fieldsOf(part);
      return finite(zoom, x, y) && (mmPerPx === null || finite(mmPerPx)) && isImage(image);
    },
  },
  { name: 'pan', linkedBy: ['zoom'], passes: (part) => vector(part, 2) },
];

/** The linked and sound parts of a view; null when none is left. */
export function readView(data: unknown, links: readonly LinkKind[]): Fields | null {
  if (!isShort(data)) return null;
  const view = fieldsOf(data);
  const parts = VIEW_PARTS.filter(
    ({ name, linkedBy, passes }) => linkedBy.some((kind) => links.includes(kind)) && passes(view[name]),
  );
  return parts.length > 0 ? Object.fromEntries(parts.map(({ name }) => [name, view[name]])) : null;
}

function isShort(data: unknown): boolean {
  try {
    return (JSON.stringify(data)?.length ?? 0) <= MAX_VIEW_LENGTH;
  } catch {
    return false; // It has no text form at all.
  }
}

/** A measurement offered to the other window's report; null when it is not sound. */
export function readMeasure(data: unknown): ReportMeasure | null {
  const { study, ref, vals, angle } = fieldsOf(data);
  const { seriesUid, index } = fieldsOf(ref);
  if (typeof study !== 'string' || !isUid(seriesUid) || !Number.isInteger(index) || typeof angle !== 'boolean')
    return null;
  if (!Array.isArray(vals) || vals.length < 1 || vals.length > 3 || !finite(...vals)) return null;
  return { study, ref: ref as MeasureRef, vals, angle };
}
