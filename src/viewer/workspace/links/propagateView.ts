/** The viewports follow the active one: its zoom and pan, its scale, its brightness. */

import { normalOf } from '../../../base/geometry/imagePlane.ts';
import { planeOf } from '../../../base/geometry/planes.ts';
import { use } from '../../../kit/registry.ts';
import { app } from '../../display/app.ts';
import { perViewport } from '../../display/perViewport.ts';
import { matchingSlicePlanes } from '../../display/spaces.ts';
import { mmPerPixel } from '../../display/viewport/viewportView.ts';
import type { Viewport } from '../../display/viewport.ts';
import { hasWindowLink } from './linkState.ts';
import { matchScale } from './sameScale.ts';

interface Seen {
  place: string;
  level: string;
  scale?: number;
}

/** Each viewport as it was last drawn. Only what changes in one is sent to the others, not what it was left at. */
const lastOf = perViewport((): { seen?: Seen } => ({}));

function look(viewport: Viewport): Seen {
  const { zoom, panX, panY, ww, wc } = viewport.view;
  return {
    place: [zoom, panX, panY].join(),
    // Until its pixels have come, a viewport has no brightness of its own.
    level: viewport.pendingPreset ? '' : [ww, wc, viewport.preset].join(),
    scale: app.link.mm ? mmPerPixel(viewport) : undefined,
  };
}

/** The next frame of this viewport is sent to the others even if nothing in it changed. */
export function forgetSent(viewport: Viewport): void {
  app.linkKey = '';
  lastOf(viewport).seen = undefined;
}

/** The view as it is now is no change that the others should follow. */
export function rememberView(viewport: Viewport): void {
  lastOf(viewport).seen = look(viewport);
}

/** With Option held it is the other way round: unlinked viewports move together, a linked one by itself. */
export function zoomPanLinked(moved: boolean): boolean {
  return app.link.zoom ? !app.altDown : !!app.altDown && moved && hasWindowLink();
}

function planeName({ orientation, image }: Viewport): string {
  if (orientation !== 'native') return orientation;
  const normal = image && normalOf(image);
  return normal ? planeOf(normal) : '';
}

function samePlane(a: Viewport, b: Viewport): boolean {
  const [n, m] = [a, b].map(({ image }) => (image ? normalOf(image) : undefined));
  if (a.orientation !== 'native' || b.orientation !== 'native' || !n || !m) return planeName(a) === planeName(b);
  return matchingSlicePlanes(n, m, a.image!.studyUid === b.image!.studyUid);
}

function takePlace(viewport: Viewport, source: Viewport): void {
  const { zoom, panX, panY } = source.view;
  Object.assign(viewport.view, { panX, panY }, app.link.mm ? {} : { zoom });
}

/** What the active viewport's frame changes in the others. An empty `linkKey` sends everything that is linked. */
export function propagateView(source: Viewport): void {
  if (use('MonitorLink')?.applying) return;
  const last = lastOf(source);
  const before = last.seen;
  const now = look(source);
  last.seen = now;
  const all = !app.linkKey;
  const moved = !!before && before.place !== now.place;
  const zoom = (all || moved) && !app.ortho && zoomPanLinked(moved);
  const level = app.link.wl && !!source.series && !!now.level && (all || before?.level !== now.level);
  // The scale also changes with the viewport's size and its series.
  const scale = app.link.mm && !app.altDown && before?.scale !== now.scale;
  const changed = new Set(scale ? matchScale(source) : []);
  if (zoom || level || all) {
    for (const viewport of app.viewports) {
      if (viewport === source || !viewport.series) continue;
      const follows = zoom && samePlane(viewport, source);
      if (follows) takePlace(viewport, source);
      if (level) viewport.copyWindowLevel(source);
      // A pan has moved the viewports of other planes as well.
      if (follows || level || all) changed.add(viewport);
    }
  }
  app.linkKey = `${now.place}|${now.level}`;
  for (const viewport of changed) viewport.draw();
}

export function viewDrawn(viewport: Viewport): void {
  if (viewport === app.active) {
    propagateView(viewport);
    use('MonitorLink')?.publish(viewport);
  } else rememberView(viewport);
}
