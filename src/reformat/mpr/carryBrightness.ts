import type { Viewport } from '../../viewer/display/viewport.ts';

/**
 * Takes note of the window/level that the doctor chose, and gives what puts it on a viewport that has just got the
 * same series. Otherwise it would have to be chosen again in each viewport of a reformat.
 */
export function carryBrightness(source: Viewport | null | undefined): (target: Viewport) => void {
  if (!source || source.preset === 'file' || source.pendingPreset) return () => {};
  // The brightness of a projection does not suit thin slices.
  const { preset, ww, wc } = source.thinPreset ?? { ...source.view, preset: source.preset };
  return (target) => {
    Object.assign(target, { preset, pendingPreset: null });
    Object.assign(target.view, { ww, wc });
    target.draw();
  };
}
