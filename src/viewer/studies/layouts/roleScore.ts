/** How well a series suits a viewport of a layout. */

import type { SeriesRecord } from '../../../base/records/series.ts';
import type { SeriesRole } from '../../../dicom/recognising/seriesRole.ts';

/** Fewer points are a coincidence. */
export const SUITS = 7;
const SHORT = 4;
const HIGH_B = 500;

/** Without the labels that the viewer adds to parts of a series. */
const seriesBase = (desc: string): string => desc.split(' · ', 1)[0]!.trim().toLowerCase();

export function descWords({ desc, images }: Partial<Pick<SeriesRecord, 'desc' | 'images'>>): Set<string> {
  const text = [desc, images?.[0]?.protocolName].filter(Boolean).join(' ').toUpperCase();
  return new Set(text.split(/[^A-ZА-Я0-9*]+/).filter(({ length }) => length > 1));
}

/** The share of all their words that two names have in common. */
export function sharedWords(a: Set<string>, b: Set<string>): number {
  const shared = [...a].filter((word) => b.has(word)).length;
  return shared / Math.max(1, a.size + b.size - shared);
}

function nameScore(wanted: string | undefined, desc: string): number {
  if (!wanted) return 0;
  if (wanted === desc) return 6;
  return seriesBase(wanted) === seriesBase(desc) ? 4 : 0;
}

function diffusionScore(wanted: number | undefined, b: number): number {
  if (!wanted || !b) return 0;
  if (wanted === b) return 3;
  return wanted >= HIGH_B === b >= HIGH_B ? 1 : -3;
}

export function roleScore(cell: Partial<SeriesRole>, series: SeriesRecord, role: SeriesRole): number {
  const { desc, kind, plane, b, c = false, fs = false } = cell;
  return (
    nameScore(desc, series.desc) +
    (kind ? (kind === role.kind ? 8 : -8) : 0) +
    (plane && role.plane ? (plane === role.plane ? 4 : -3) : 0) +
    (c === role.c ? 2 : -2) +
    (fs === role.fs ? 1 : 0) +
    diffusionScore(b, role.b) +
    3 * sharedWords(descWords(series), descWords({ desc })) -
    (series.images.length < SHORT ? 2 : 0)
  );
}
