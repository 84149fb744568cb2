/** Labels for phases: from the trained model one by one, from the built-in segmenter for the whole beat at once. */
import type { Point } from '../../shared/view.ts';
import { G, type LabelVolume } from '../core/labels.ts';
import { MODEL_SHAPE, type Range, segmentVolume } from '../core/modelInput.ts';
import { upTo } from './analysis.ts';
import { phaseVolume } from './frames.ts';
import type { Session } from './session.ts';

interface SegmentedPhase {
  labels: LabelVolume;
  range: Range;
}

export interface Segmenter {
  /** Its contours are a draft. */
  isBuiltIn: boolean;
  /** A look at the heart with the grid at this corner. */
  probe(crop: Point): Promise<LabelVolume[]>;
  /** With the analysis' own grid. */
  segment(t: number): Promise<SegmentedPhase>;
}

/** Phases from which the built-in segmenter tells where the heart is. */
const PROBED = 4;

export function checkOpen(s: Session): void {
  if (!s.isOpen()) throw new Error('Исследование закрыто или сменилось');
}

async function ask(s: Session, samples: Float32Array, shape: number[]): Promise<Uint8Array> {
  checkOpen(s);
  const answer = await api.vurare.segment(samples, shape);
  checkOpen(s);
  if ('error' in answer) throw new Error(answer.error);
  return answer.labels;
}

async function segmentPhase(s: Session, t: number, crop: Point): Promise<SegmentedPhase> {
  const { volume, range } = await phaseVolume(s.a, t, crop);
  return { labels: await segmentVolume(volume, (window) => ask(s, window, MODEL_SHAPE)), range };
}

async function segmentTogether(s: Session, phases: readonly number[], crop: Point): Promise<SegmentedPhase[]> {
  const size = G * G * s.a.nz;
  const samples = new Float32Array(size * phases.length);
  const ranges: Range[] = [];
  for (const [i, t] of phases.entries()) {
    checkOpen(s);
    const { volume, range } = await phaseVolume(s.a, t, crop);
    samples.set(volume, i * size);
    ranges.push(range);
  }
  const labels = await ask(s, samples, [1, phases.length, G, G, s.a.nz]);
  return ranges.map((range, i) => ({ range, labels: labels.slice(i * size, (i + 1) * size) }));
}

function builtInSegmenter(s: Session): Segmenter {
  const { nt } = s.a;
  const probed = upTo(Math.min(PROBED, nt)).map((i) => Math.floor((i * nt) / Math.min(PROBED, nt)));
  let beat: Promise<SegmentedPhase[]> | undefined;
  return {
    isBuiltIn: true,
    probe: async (crop) => (await segmentTogether(s, probed, crop)).map(({ labels }) => labels),
    async segment(t) {
      beat ??= segmentTogether(s, upTo(nt), s.a.crop);
      return (await beat)[t]!;
    },
  };
}

export async function segmenterFor(s: Session): Promise<Segmenter> {
  if ((await api.vurare.status())?.builtIn) return builtInSegmenter(s);
  return {
    isBuiltIn: false,
    probe: async (crop) => [(await segmentPhase(s, 0, crop)).labels],
    segment: (t) => segmentPhase(s, t, s.a.crop),
  };
}
