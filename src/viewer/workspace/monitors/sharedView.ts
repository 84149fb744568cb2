/** The linked parts of a viewport's view: as they go to the other monitor, and as they are taken over there. */
import { normalOf } from '../../../base/geometry/imagePlane.ts';
import { clamp } from '../../../base/numbers.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { MonitorImage, MonitorView } from '../../../base/records/monitors.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { use } from '../../../kit/registry.ts';
import { app } from '../../display/app.ts';
import { viewerEvents } from '../../display/events.ts';
import { refreshUi } from '../../display/redraw.ts';
import { matchingSlicePlanes, sharedSliceSpace, sliceAtSourceCenter } from '../../display/spaces.ts';
import { seenElsewhere } from '../../display/viewport/inSight.ts';
import { clampZoom, mmPerPixel } from '../../display/viewport/viewportView.ts';
import type { Viewport } from '../../display/viewport.ts';
import { showPhase } from '../../studies/switcher/showPhase.ts';
import { rememberView } from '../links/propagateView.ts';
import { canSaveXrayWindow } from '../presets/xrayPresets.ts';

type FlatViewport = Viewport & { series: SeriesRecord; image: ImageRecord };
type Part<Name extends keyof MonitorView> = NonNullable<MonitorView[Name]>;

/** The orthogonal planes, analysis programs and the 3D view keep their views to themselves. */
export const sharesView = (viewport: Viewport | null): viewport is FlatViewport =>
  !!viewport?.series && !!viewport.image && !app.ortho && !app.tool && !use('View3d')?.open3d;

const groupOf = ({ phases, bGroup, echoGroup }: SeriesRecord): readonly SeriesRecord[] =>
  phases ?? bGroup ?? echoGroup ?? [];

function geometryOf(image: ImageRecord): MonitorImage {
  const { studyUid, frameOfReference, position, rowDir, colDir, cols, rows, colSpacing, rowSpacing } = image;
  return { studyUid, frameOfReference, position, rowDir, colDir, cols, rows, colSpacing, rowSpacing };
}

export function linkedParts(viewport: FlatViewport): MonitorView {
  const { series, orientation, index, stack, preset, view } = viewport;
  const image = geometryOf(viewport.image);
  const parts: MonitorView = {};
  if (app.sync)
    parts.slices = {
      uid: series.uid,
      orientation,
      index,
      count: stack!.count,
      group: groupOf(series)[0]?.uid ?? '',
      image,
    };
  if (app.link.wl && !viewport.pendingPreset && canSaveXrayWindow(viewport.image, preset))
    parts.wl = { wc: view.wc, ww: view.ww, preset: viewport.image.radiograph ? 'custom' : preset, invert: view.invert };
  if (app.link.zoom || app.link.mm) {
    const mmPerPx = (app.link.mm && mmPerPixel(viewport)) || null;
    parts.zoom = { zoom: view.zoom, x: view.panX, y: view.panY, mmPerPx, image };
  }
  return parts;
}

const inSamePlane = (a: MonitorImage, b: MonitorImage) =>
  matchingSlicePlanes(normalOf(a), normalOf(b), sharedSliceSpace(a, b));

/** The only way in which the other monitor changes what series a viewport shows. */
function takePhase(viewport: FlatViewport, { uid, group, orientation, image }: Part<'slices'>): void {
  const members = groupOf(viewport.series);
  const phase = members[0]?.uid === group && members.find((member) => member.uid === uid);
  const native = orientation === 'native' && viewport.orientation === 'native';
  if (phase && phase !== viewport.series && native && image.studyUid === viewport.image.studyUid)
    showPhase(viewport, phase);
}

function takeSlice(viewport: FlatViewport, part: Part<'slices'>): void {
  if (viewport.slab.mode !== 'none') return;
  takePhase(viewport, part);
  const { series, orientation, stack, image } = viewport;
  if (series.uid === part.uid && orientation === part.orientation && stack?.count === part.count)
    viewport.index = clamp(part.index, 0, part.count - 1);
  else if (sharedSliceSpace(part.image, image) && inSamePlane(part.image, image))
    viewport.index = sliceAtSourceCenter(viewport, part.image);
}

function takeLevel(viewport: FlatViewport, { wc, ww, invert, preset }: Part<'wl'>): void {
  Object.assign(viewport.view, { wc, ww, invert });
  viewport.preset = viewport.image.radiograph ? 'custom' : preset;
  viewport.pendingPreset = null;
}

/** A viewport of another plane keeps its zoom, and moves by the same way on the screen. */
function takePlace(viewport: FlatViewport, { zoom: part, pan }: MonitorView): void {
  const { view, image } = viewport;
  const unplaced = part?.image.studyUid === image.studyUid && !part.image.position && !image.position;
  const follows = app.link.zoom && part && (unplaced || inSamePlane(part.image, image));
  const wanted = app.link.mm ? (part?.mmPerPx ?? 0) : 0;
  if (wanted > 0 && image.colSpacing > 0)
    view.zoom = clampZoom((view.zoom * (mmPerPixel(viewport) ?? wanted)) / wanted);
  else if (follows) view.zoom = clampZoom(part.zoom);
  if (follows) Object.assign(view, { panX: part.x, panY: part.y });
  else if (app.link.zoom && pan) Object.assign(view, { panX: view.panX + pan[0], panY: view.panY + pan[1] });
}

export function takeView(received: MonitorView): void {
  const slices = app.sync && received.slices;
  const level = app.link.wl && received.wl;
  if (slices) seenElsewhere(slices.image);
  const place = (app.link.zoom || app.link.mm) && (received.zoom || received.pan);
  if (!(slices || level || place) || !sharesView(app.active)) return;
  const { active } = app;
  const before = active.image;
  for (const viewport of app.viewports.filter(sharesView)) {
    if (slices) takeSlice(viewport, slices);
    if (level) takeLevel(viewport, level);
    if (place) takePlace(viewport, received);
    rememberView(viewport);
    viewport.draw();
  }
  refreshUi();
  if (active.image !== before) viewerEvents.emit('sliceChanged', active);
}
