/** The series that a viewport can switch to in the same place: phases, b-values, echoes, parts or blocks. */

import type { PlanRange, SeriesRecord } from '../../../base/records/series.ts';
import { use } from '../../../kit/registry.ts';
import { app } from '../../display/app.ts';
import type { HeaderSeriesGroup } from '../../display/viewport/header.ts';
import type { Viewport } from '../../display/viewport.ts';

export type Member = SeriesRecord | PlanRange;

/**
 * A range is recognised by having no `uid`; it only marks slices within one series.
 */
export const isSeries = (member: Member): member is SeriesRecord => 'uid' in member;

type Group = HeaderSeriesGroup | null;

/**
 * A list of one offers no choice and counts as absent, which lets the callers chain with `?.` and
 * `??`.
 */
const several = <T>(members: T[] | undefined): T[] | undefined => (members && members.length > 1 ? members : undefined);

function straightened(viewport: Viewport): boolean {
  const cpr = use('Cpr');
  return !!cpr?.on && (viewport === cpr.vp || viewport === cpr.vp2);
}

/**
 * The phases must be the very array that the tool's series holds: an equal copy would not match.
 * The pick is passed on as a place in that array, so the third phase goes as 2.
 */
function angioGroup(viewport: Viewport, { phases }: SeriesRecord): Group {
  const angio = use('Angio');
  if (app.tool !== 'angio' || !angio || !several(phases) || phases !== app.toolSeries?.phases) return null;
  const select = (phase: Member) => angio.pickPhase(viewport, phases!.indexOf(phase as SeriesRecord));
  return { kind: 'phase', members: phases!, select };
}

export function headerSeriesGroup(viewport: Viewport): Group {
  const { series, orientation, fusion, slab } = viewport;
  if (!series || orientation !== 'native' || fusion || straightened(viewport)) return null;
  const angio = angioGroup(viewport, series);
  // Under a slab the angio group is the only one offered; without it this returns null.
  if (angio || slab.mode !== 'none') return angio;
  // While this tool is on, its answer is final: null does not fall through to the groups below.
  if (app.tool === 'subtract') return use('Subtract')?.headerGroup(viewport) ?? null;
  return relatedSeries(series) ?? blocksOf(series) ?? planRanges(viewport, series);
}

/**
 * The first match wins: a series with both several phases and several b-values is offered its
 * phases.
 */
function relatedSeries(series: SeriesRecord): Group {
  const { phases, bGroup, linkedEchoes, echoGroup, repeatGroup } = series;
  if (several(phases)?.includes(series)) return { kind: 'phase', members: phases! };
  if (several(bGroup)?.includes(series)) return { kind: 'b', members: bGroup! };
  if (linkedEchoes && several(echoGroup)) return { kind: 'echo', members: echoGroup! };
  return several(repeatGroup) ? { kind: 'part', members: repeatGroup! } : null;
}

/**
 * A block and its combined series lead to the same list, with the combined one in front: three
 * blocks give four members.
 */
function blocksOf(series: SeriesRecord): Group {
  const combined = series.blockOf ?? series;
  const blocks = several(combined.blocks);
  if (blocks) return { kind: 'block', members: [combined, ...blocks], combined };
  return several(series.planBlocks) ? { kind: 'block', members: series.planBlocks! } : null;
}

function planRanges(viewport: Viewport, { planRanges }: SeriesRecord): Group {
  const members = several(planRanges);
  if (!members) return null;
  const { index } = viewport;
  const select = (range: Member) => {
    const { start, end } = range as PlanRange;
    // `end` is exclusive and `step` takes a difference. For slices 10 to 20 the target is floor(29
    // / 2) = 14, so from index 12 it steps by 2.
    viewport.step(Math.floor((start + end - 1) / 2) - viewport.index);
  };
  // All ranges share one series, so the current one is found by the slice index. It is undefined
  // where the index lies in no range.
  return { kind: 'block', members, current: members.find(({ start, end }) => index >= start && index < end), select };
}
