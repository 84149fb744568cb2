/** Phases or b-values side by side on one slice. */

import type { SeriesRecord } from '../../../base/records/series.ts';
import { T } from '../../../i18n/language.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { app } from '../../display/app.ts';
import { setActive } from '../../display/grid/activeViewport.ts';
import { refreshUi } from '../../display/redraw.ts';
import { levelLike } from '../../display/viewport/inSight.ts';
import type { Viewport } from '../../display/viewport.ts';
import { addSeriesWindows, filledViewports } from '../../studies/viewports/addSeriesWindows.ts';
import { setLink } from './setLink.ts';

/** How a viewport showed its series when the command was given: it may change while others are added. */
type Look = Pick<Viewport, 'view' | 'preset' | 'pendingPreset'>;

/**
 * The view is copied, so a later zoom or pan of the source does not reach the kept look.
 */
const lookOf = ({ view, preset, pendingPreset }: Viewport): Look => ({ view: { ...view }, preset, pendingPreset });

/**
 * Series that are not phases take only place and orientation, and keep their own brightness.
 * Phases take the whole view and the preset.
 */
function lookLike(viewport: Viewport, { view, preset, pendingPreset }: Look, phases: boolean): void {
  const { zoom, panX, panY, rot, flipH, flipV } = view;
  if (!phases) Object.assign(viewport.view, { zoom, panX, panY, rot, flipH, flipV });
  else if (pendingPreset) {
    // The source still waits for its pixels and has no brightness to give.
    const { ww, wc } = viewport.view;
    // The later object wins: the viewport's own ww and wc stay, and the rest comes from the
    // source.
    Object.assign(viewport.view, view, { ww, wc });
    viewport.applyPreset(pendingPreset);
  } else {
    viewport.preset = preset;
    viewport.pendingPreset = null;
    Object.assign(viewport.view, view);
  }
}

/**
 * Phases come before bGroup, and an empty phases list still counts as found, so nothing is added
 * then.
 */
export function spreadGroup(
  viewport: Viewport | null = app.active,
  group: readonly SeriesRecord[] | undefined = viewport?.series?.phases ?? viewport?.series?.bGroup,
): void {
  if (!group?.length) return;
  const phases = !!group[0]!.phases;
  const showsMember = ({ series }: Viewport) => !!series && group.includes(series);
  const filled = filledViewports();
  // Worked out before viewports are added, which would raise the count. With no filled viewport,
  // every() is true, so an empty grid gets its links too.
  const link = app.autoWindowLinks && filled.length < 2 && filled.every(showsMember);
  // The given viewport comes first if it shows a member, then the first filled one that does. With
  // neither, no look is copied, but the given viewport's image still sets the level.
  const source = viewport && showsMember(viewport) ? viewport : filled.find(showsMember);
  const reference = (source ?? viewport)?.image;
  const look = source && lookOf(source);
  const added = addSeriesWindows(group, (beside) => {
    levelLike(beside, reference);
    if (look) lookLike(beside, look, phases);
  });
  if (!added.length) return;
  // The links below start from the active viewport, so one with a series must be active first.
  if (!app.active?.series) setActive(added[0]!);
  if (link) {
    setLink('slices', true);
    setLink('zoom', false);
    // Only phases share their brightness; b-values keep their own.
    setLink('wl', phases);
    const { length } = group;
    showStatus(
      phases
        ? T(`${length} фаз по окнам · масштаб одного окна, с ⌥ Option — всех сразу`)
        : T(`${length} b-факторов по окнам · масштаб одного окна, с ⌥ Option — всех сразу`),
    );
  }
  refreshUi();
}
