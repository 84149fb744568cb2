/** The arterial input: arteries near a click or anywhere in the brain, and their mean curve. */
import { clamp } from '../../../base/numbers.ts';
import { timeSlicer } from '../../../base/yielding.ts';
import { findBrain, maskedPixels, type PixelTable, pixelTable } from './brain.ts';
import { highestAt, meanOfCurves } from './curves.ts';
import type { PerfusionSettings } from './settings.ts';
import { type DscSliceTable, echoSeconds, levelOf, type Phases, rows } from './sliceTable.ts';
import { type BolusTiming, concentration, deltaR2, timing } from './timing.ts';

type Pixel = [x: number, y: number];

/** The ΔR2* curves of the 5 × 5 pixels around an artery, row by row; null where there is none. */
export interface ArteryGrid {
  cx: number;
  cy: number;
  curves: (number[] | null)[];
  /** The cells that make the artery. */
  sel: number[];
}

interface ArteryCurve {
  /** Row of the slice table, and its level. */
  k: number;
  level: number;
  pts: Pixel[];
  /** ΔR2* in 1/s. */
  curve: number[];
  peakAt: number;
  /** Found by the automatic search. */
  auto?: boolean;
}

export interface ArteryRecord extends ArteryCurve {
  grid: ArteryGrid;
}

/** The mean of its arteries, at the place of the first. */
export interface ArterialInput extends ArteryCurve {
  arteries: ArteryRecord[];
}

export const MAX_ARTERIES = 7;
const ART_COLORS = ['#ff5050', '#ff8c42', '#ff5fa2', '#ffb347', '#e0565b', '#ff7f7f', '#d7263d'] as const;
export const arteryColour = (index: number): string => ART_COLORS[index % ART_COLORS.length]!;

export const GRID_SIDE = 5;
export const GRID_CENTRE = 12;

/** An artery peaks this much higher than the mean brain, and than its own noise. */
const ABOVE_BRAIN = 2.5;
const ABOVE_NOISE = 6;
/** Phases by which it may peak before the bolus reaches the brain. */
const EARLIEST_LEAD = 4;
const FEWEST_CANDIDATES = 3;
/** Phases between the first and the last artery. A large sinus may be most of the candidates. */
const ARTERIES_WITHIN = 2;
/** Pixels within which candidates are one vessel. */
const VESSEL_REACH = 8;

interface Search {
  table: DscSliceTable;
  pixels: PixelTable;
  mask: Uint8Array[];
  tm: BolusTiming;
  te: number;
}

interface Candidate {
  k: number;
  x: number;
  y: number;
  peakAt: number;
  /** High and narrow is best. */
  score: number;
}

async function prepare(phases: Phases, settings: PerfusionSettings): Promise<Search> {
  const table = rows(phases);
  const pixels = pixelTable(table);
  const { mask, curve } = await findBrain(pixels, settings.threshold);
  return { table, pixels, mask, tm: timing(curve, settings), te: echoSeconds(phases) };
}

function curveAt({ pixels, tm, te }: Search, k: number, [x, y]: Pixel): number[] | null {
  if (x < 0 || y < 0 || x >= pixels.cols || y >= pixels.rows) return null;
  const curve = new Float64Array(tm.curve.length);
  return concentration(pixels.row(k), y * pixels.cols + x, tm, te, curve) ? [...curve] : null;
}

function scoreOf(curve: ArrayLike<number>, peak: number, skip: number): number {
  let width = 0;
  for (let i = skip; i < curve.length; i++) if (curve[i]! > peak / 2) width++;
  return peak / Math.max(1, width);
}

/** Those that peak no later than this share of all, the best first. Veins peak late. */
function earlyOnes(candidates: Candidate[], share: number, spread = Number.POSITIVE_INFINITY): Candidate[] {
  const peaks = candidates.map(({ peakAt }) => peakAt).sort((a, b) => a - b);
  const first = peaks[Math.min(FEWEST_CANDIDATES, peaks.length) - 1]!;
  const latest = Math.min(peaks[Math.floor(peaks.length * share)]!, first + spread);
  return candidates.filter(({ peakAt }) => peakAt <= latest).sort((a, b) => b.score - a.score);
}

const cellPixel = (cx: number, cy: number, cell: number): Pixel => [
  cx - 2 + (cell % GRID_SIDE),
  cy - 2 + Math.floor(cell / GRID_SIDE),
];

function gridAround(search: Search, k: number, cx: number, cy: number): ArteryGrid {
  const curves = Array.from({ length: GRID_SIDE ** 2 }, (_, cell) => curveAt(search, k, cellPixel(cx, cy, cell)));
  return { cx, cy, curves, sel: [GRID_CENTRE] };
}

function arteryOf(search: Search, { k, x, y, peakAt }: Candidate): ArteryRecord {
  const grid = gridAround(search, k, x, y);
  return { k, level: levelOf(search.table[k]![0]!), pts: [[x, y]], curve: grid.curves[GRID_CENTRE]!, peakAt, grid };
}

/** The best pixel near a click on slice row `k`, brain or not. The images must be pinned. */
export async function findArtery(
  phases: Phases,
  k: number,
  [x0, y0]: Pixel,
  settings: PerfusionSettings,
  radius = 6,
): Promise<ArteryRecord | null> {
  const search = await prepare(phases, settings);
  const { skip } = search.tm;
  const candidates: Candidate[] = [];
  for (let y = y0 - radius; y <= y0 + radius; y++)
    for (let x = x0 - radius; x <= x0 + radius; x++) {
      const curve = (x - x0) ** 2 + (y - y0) ** 2 <= radius ** 2 && curveAt(search, k, [x, y]);
      if (!curve) continue;
      const peakAt = highestAt(curve, skip);
      if (curve[peakAt]! > 0) candidates.push({ k, x, y, peakAt, score: scoreOf(curve, curve[peakAt]!, skip) });
    }
  const [best] = earlyOnes(candidates, 1 / 2);
  return best ? arteryOf(search, best) : null;
}

/** The first phase in which an artery may peak. */
const searchFrom = ({ skip, arrival }: BolusTiming): number => Math.max(skip, arrival - EARLIEST_LEAD);

/** Ends before an artery may rise: its own bolus is no noise. */
function baselineNoise(curve: Float64Array, tm: BolusTiming): number {
  const { skip, baseEnd } = tm;
  const end = clamp(searchFrom(tm) - 1, Math.min(skip + 1, baseEnd), baseEnd);
  let squares = 0;
  for (let i = skip; i <= end; i++) squares += curve[i]! ** 2;
  return Math.sqrt(squares / (end - skip + 1));
}

function candidatesOn({ pixels, mask, tm, te }: Search, k: number): Candidate[] {
  const brainPeak = Math.max(0.01, deltaR2(Math.max(1e-6, tm.curve[tm.peak]!), tm.b0, te));
  const row = pixels.row(k);
  const curve = new Float64Array(row.length);
  const found: Candidate[] = [];
  for (const i of maskedPixels(mask[k]!)) {
    if (!concentration(row, i, tm, te, curve)) continue;
    const peakAt = highestAt(curve, searchFrom(tm), tm.peak);
    const peak = curve[peakAt]!;
    if (peak < ABOVE_BRAIN * brainPeak || peak < ABOVE_NOISE * baselineNoise(curve, tm)) continue;
    found.push({ k, x: i % pixels.cols, y: Math.floor(i / pixels.cols), peakAt, score: scoreOf(curve, peak, tm.skip) });
  }
  return found;
}

/** The earliest, highest and narrowest curves of the brain, one for each vessel. The images must be pinned. */
export async function findArteryAuto(phases: Phases, settings: PerfusionSettings): Promise<ArterialInput | null> {
  const search = await prepare(phases, settings);
  const breathe = timeSlicer();
  let candidates: Candidate[] = [];
  for (const k of search.table.keys()) {
    candidates = candidates.concat(candidatesOn(search, k));
    await breathe();
  }
  if (candidates.length < FEWEST_CANDIDATES) return null;
  const seeds: Candidate[] = [];
  for (const one of earlyOnes(candidates, 1 / 4, ARTERIES_WITHIN)) {
    const sameVessel = ({ k, x, y }: Candidate) => k === one.k && Math.hypot(x - one.x, y - one.y) <= VESSEL_REACH;
    if (!seeds.some(sameVessel) && seeds.push(one) === MAX_ARTERIES) break;
  }
  return mergeArteries(seeds.map((seed) => ({ ...arteryOf(search, seed), auto: true })));
}

/** Makes an artery anew from the kept cells of its grid. */
export function applyGrid(artery: ArteryRecord): void {
  const { cx, cy, curves, sel } = artery.grid;
  const kept = sel.filter((cell) => curves[cell]);
  if (!kept.length) return;
  artery.pts = kept.map((cell) => cellPixel(cx, cy, cell));
  artery.curve = meanOfCurves(kept.map((cell) => curves[cell]!));
  artery.peakAt = highestAt(artery.curve);
}

export function mergeArteries(arteries: ArteryRecord[]): ArterialInput | null {
  if (!arteries[0]) return null;
  const { k, level } = arteries[0];
  const curve = meanOfCurves(arteries.map((artery) => artery.curve));
  const pts = arteries.flatMap((artery) => artery.pts);
  return { arteries, curve, peakAt: highestAt(curve), k, level, pts, auto: arteries.every(({ auto }) => auto) };
}

/**
 * The same pixels with the curves that they have now. Arteries that the doctor chose keep their places when the phases
 * are moved, but their curves must be of the same pixels as the tissue's.
 */
export async function remeasure(phases: Phases, aif: ArterialInput, settings: PerfusionSettings) {
  const search = await prepare(phases, settings);
  const arteries = aif.arteries.map((artery) => {
    const { cx, cy, sel } = artery.grid;
    const renewed = { ...artery, grid: { ...gridAround(search, artery.k, cx, cy), sel } };
    applyGrid(renewed);
    return renewed;
  });
  return mergeArteries(arteries);
}
