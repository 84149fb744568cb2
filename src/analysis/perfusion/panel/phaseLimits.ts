/** What the handles and sliders of the three phase limits do to the settings. */
import type { PerfusionSettings } from '../core/settings.ts';
import type { BolusTiming } from '../core/timing.ts';

export const LIMITS = ['baseFrom', 'baseTo', 'end'] as const;
export type Limit = (typeof LIMITS)[number];

/** The phases in use, also where the settings leave them automatic. */
export const limitsOf = ({ skip, baseEnd, end }: BolusTiming): Record<Limit, number> => ({
  baseFrom: skip,
  baseTo: baseEnd,
  end,
});

export function setLimit(settings: PerfusionSettings, tm: BolusTiming, limit: Limit, phase: number): void {
  settings[limit] = phase;
  if (limit === 'baseTo') settings.baseFrom ??= tm.skip;
  if (limit === 'baseFrom' && settings.baseTo !== null && settings.baseTo <= phase) settings.baseTo = phase + 1;
}

/** A handle stops at its neighbours. */
export function draggedTo({ skip, baseEnd, arrival, peak }: BolusTiming, limit: Limit, phase: number): number {
  if (limit === 'baseFrom') return Math.max(0, Math.min(phase, baseEnd - 1));
  return limit === 'baseTo' ? Math.max(skip + 1, Math.min(phase, arrival)) : Math.max(peak + 1, phase);
}
