/** What a scan and its contours lack, in the words of the panel and the report. */
import { sortedAlongNormal } from '../../series/slices.ts';
import { beatOf } from '../../shared/phaseMatch.ts';
import {
  type Analysis,
  areaOf,
  counted,
  firstImage,
  framesOf,
  type KeyPhases,
  triggerTimes,
  upTo,
} from './analysis.ts';
import { skippedSlices, type Volumes } from './discs.ts';

/** Slices behind which others are missing. */
function gapsIn({ stacks, spacing }: Analysis): number[] {
  const { gaps } = sortedAlongNormal(stacks[0]!.images);
  // A breath that moved a slice away from one neighbour has brought it nearer to the other.
  const nearer = (z: number) => Math.max(0, spacing - (gaps[z] ?? spacing));
  return upTo(gaps.length).filter((z) => gaps[z]! - nearer(z - 1) - nearer(z + 1) > 1.5 * spacing);
}

/** The ends of the stack that the left ventricle reaches in all these phases: a part of it may lie beyond. */
function reachedEnds(a: Analysis, phases: number[]): number[] {
  const isReached = (z: number) => phases.every((t) => counted(a, t, z) && areaOf(a, t, z, 'lv') > 0);
  return [0, a.nz - 1].filter(isReached).map((z) => z + 1);
}

/** In systole the base comes down and the tip empties: a ventricle that still reaches the end goes on behind it. */
const cutEnds = (a: Analysis, { ed, es }: KeyPhases): number[] => (ed === es ? [] : reachedEnds(a, [ed, es]));

export function cutWarnings(a: Analysis, key: KeyPhases): string[] {
  const ends = cutEnds(a, key);
  return ends.length
    ? [`ЛЖ снят не целиком: и в систоле он доходит до края стопки (срез ${ends.join(', ')}). Объём занижен.`]
    : [];
}

/** Many scans begin at the valve itself, so this is no warning. */
export function endRemarks(a: Analysis, key: KeyPhases): string[] {
  const ends = reachedEnds(a, [key.ed]).filter((z) => !cutEnds(a, key).includes(z));
  return ends.length
    ? [`В диастоле ЛЖ доходит до края стопки (срез ${ends.join(', ')}): если за ним был ещё срез, объём занижен.`]
    : [];
}

/** Scans that wait for each beat leave out its last tenth or two. */
const LEAST_OF_BEAT = 0.75;

/** The part of the heart cycle that the phases show; NaN when the files don't tell. */
function shareOfBeat(a: Analysis): number {
  const times = triggerTimes(a).map((time) => time ?? Number.NaN);
  const span = Math.max(...times) - Math.min(...times);
  return (span * a.nt) / (a.nt - 1) / beatOf(firstImage(a));
}

/** What the stack lacks. */
export function stackWarnings(a: Analysis): string[] {
  const gaps = gapsIn(a).map((z) => `${z + 1}–${z + 2}`);
  const strays = a.candidate.strays?.map(({ seriesNumber }) => seriesNumber) ?? [];
  return [
    gaps.length > 0 && `Не хватает срезов (между ${gaps.join(', ')}): объём там взят по соседним срезам.`,
    strays.length > 0 && `Срез не учтён: он снят под другим углом (серия ${strays.join(', ')}).`,
  ].filter((text) => typeof text === 'string');
}

export function scanWarnings(a: Analysis): string[] {
  const share = shareOfBeat(a);
  const short = upTo(a.nz).flatMap((z) => (framesOf(a, z) < a.nt ? z + 1 : []));
  return [
    ...stackWarnings(a),
    share < LEAST_OF_BEAT &&
      `Снято только ${Math.round(100 * share)} % сердечного цикла: диастола или систола могли в него не попасть.`,
    short.length > 0 &&
      `В части фаз не хватает снимков (срезы: ${short.join(', ')}): вместо них взяты снимки соседних фаз.`,
  ].filter((text) => typeof text === 'string');
}

export function skippedWarnings(a: Analysis, { ed, es, rved, rves }: KeyPhases): string[] {
  const without = (label: keyof Volumes, phases: number[]) =>
    upTo(a.nz).filter((z) => phases.some((t) => skippedSlices(a, t, label).includes(z)));
  const [left, right] = [without('lv', [ed, es]), without('rv', [rved, rves])];
  const wall = without('myo', [ed]).filter((z) => !left.includes(z));
  const named = (slices: number[]) => slices.map((z) => z + 1).join(', ');
  return [
    left.length > 0 &&
      `Полость ЛЖ обведена не на всех срезах: нет контура на ${named(left)}. Объём там взят по соседним срезам.`,
    wall.length > 0 &&
      `Стенка ЛЖ обведена не на всех срезах: нет контура на ${named(wall)}. Масса там взята по соседним срезам.`,
    right.length > 0 &&
      `Полость ПЖ обведена не на всех срезах: нет контура на ${named(right)}. Объём там взят по соседним срезам.`,
  ].filter((text) => typeof text === 'string');
}
