/** The linked parts of a viewport's view: as they go to the other monitor, and as they are taken over there. */
import { centreOf, normalOf } from '../../../base/geometry/imagePlane.ts';
import { add, dot } from '../../../base/geometry/vectors.ts';
import { clamp } from '../../../base/numbers.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { MonitorImage, MonitorView } from '../../../base/records/monitors.ts';
import type { Vector } from '../../../base/records/points.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { hasOwnWindow } from '../../../dicom/recognising/singlePictures.ts';
import { use } from '../../../kit/registry.ts';
import { app } from '../../display/app.ts';
import { viewerEvents } from '../../display/events.ts';
import { refreshUi } from '../../display/redraw.ts';
import {
  hasPlace,
  matchingSlicePlanes,
  nearestLevel,
  sharedSliceSpace,
  sliceAtSourceCenter,
  spaceKey,
} from '../../display/spaces.ts';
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

/** More would not fit into a packet. */
const MOST_OTHERS = 2;

const inSamePlane = (a: MonitorImage, b: MonitorImage) =>
  matchingSlicePlanes(normalOf(a), normalOf(b), sharedSliceSpace(a, b));

/** One slice of each other study here, as its viewports follow this one; then one of each other plane. */
function othersBeside({ image }: FlatViewport): MonitorImage[] {
  const told = [image];
  const images = app.viewports.filter(sharesView).map((viewport) => viewport.image);
  const tellUnless = (isTold: (other: ImageRecord, one: ImageRecord) => boolean) => {
    for (const one of images) if (!told.some((other) => isTold(other, one))) told.push(one);
  };
  tellUnless((other, one) => one.studyUid === image.studyUid || spaceKey(other) === spaceKey(one));
  tellUnless((other, one) => spaceKey(other) === spaceKey(one) && inSamePlane(other, one));
  return told.slice(1, 1 + MOST_OTHERS).map(geometryOf);
}

let way: Vector = [0, 0, 0];
/** Where each viewport's series stood when that began, or would have. */
let starts = new WeakMap<Viewport, { series: SeriesRecord; at: Vector }>();

/** From now on the distances between the studies on both monitors stay as they are. */
function startWay(): void {
  way = [0, 0, 0];
  starts = new WeakMap();
}

/** Nothing for a slice without a place. With Option a viewport moves by itself, and keeps its new distance. */
function startOf(viewport: FlatViewport): Vector | undefined {
  const { series, image } = viewport;
  const known = starts.get(viewport);
  if (known?.series === series && !app.altDown) return known.at;
  if (!hasPlace(image)) return undefined;
  const at = add(centreOf(image), way, -1);
  starts.set(viewport, { series, at });
  return at;
}

/** A viewport goes along its own direction only. */
function wayOf(viewport: FlatViewport): Vector {
  const { image } = viewport;
  const start = startOf(viewport);
  const normal = normalOf(image);
  if (start && normal && hasPlace(image))
    way = add(way, normal, dot(add(add(centreOf(image), start, -1), way, -1), normal));
  return way;
}

/** Who was scrolled last, until the active viewport goes to another slice in another way. */
let leader: { viewport: Viewport; active: ImageRecord | null | undefined } | undefined;

/** The others have come as near to this viewport's level as their slices lie, so its own level is what counts. */
export function leadBy(viewport: Viewport): void {
  leader = { viewport, active: app.active?.image };
}

function leaderInstead(active: FlatViewport): FlatViewport {
  const viewport = leader?.active === active.image ? leader.viewport : active;
  return app.viewports.includes(viewport) && sharesView(viewport) ? viewport : active;
}

function slicesOf(viewport: FlatViewport, whole: boolean): Part<'slices'> {
  const { series, orientation, index, stack, image } = viewport;
  return {
    uid: series.uid,
    orientation,
    index,
    count: stack!.count,
    group: groupOf(series)[0]?.uid ?? '',
    image: geometryOf(image),
    way: wayOf(viewport),
    others: othersBeside(viewport),
    whole,
  };
}

/** A study that shares no coordinates with those on the other monitor goes as far as they do. */
function goAlong(viewport: FlatViewport, part: Part<'slices'>): void {
  const { image, stack } = viewport;
  const normal = normalOf(image);
  const start = startOf(viewport);
  if (start && normal && stack && matchingSlicePlanes(normalOf(part.image), normal, false))
    viewport.index = nearestLevel(stack, normal, dot(add(start, part.way), normal));
}

/** A whole view is what the other monitor begins with. */
export function linkedParts(viewport: FlatViewport, whole = false): MonitorView {
  if (whole) startWay();
  const { preset, view } = viewport;
  const parts: MonitorView = {};
  if (app.sync) parts.slices = slicesOf(leaderInstead(viewport), whole);
  if (app.link.wl && !viewport.pendingPreset && canSaveXrayWindow(viewport.image, preset))
    parts.wl = {
      wc: view.wc,
      ww: view.ww,
      preset: hasOwnWindow(viewport.image) ? 'custom' : preset,
      invert: view.invert,
    };
  if (app.link.zoom || app.link.mm) {
    const mmPerPx = (app.link.mm && mmPerPixel(viewport)) || null;
    parts.zoom = { zoom: view.zoom, x: view.panX, y: view.panY, mmPerPx, image: geometryOf(viewport.image) };
  }
  return parts;
}

/** The only way in which the other monitor changes what series a viewport shows. */
function takePhase(viewport: FlatViewport, { uid, group, orientation, image }: Part<'slices'>): void {
  const members = groupOf(viewport.series);
  const phase = members[0]?.uid === group && members.find((member) => member.uid === uid);
  const native = orientation === 'native' && viewport.orientation === 'native';
  if (phase && phase !== viewport.series && native && image.studyUid === viewport.image.studyUid)
    showPhase(viewport, phase);
}

/** Whether the other monitor tells where this viewport's study stands. */
function takeSlice(viewport: FlatViewport, part: Part<'slices'>): boolean {
  takePhase(viewport, part);
  const { series, orientation, stack, image } = viewport;
  if (series.uid === part.uid && orientation === part.orientation && stack?.count === part.count) {
    viewport.index = clamp(part.index, 0, part.count - 1);
    return true;
  }
  const known = [part.image, ...part.others].filter((other) => sharedSliceSpace(other, image));
  // Later a plane follows only its own kind: the doctor may have moved it by itself.
  const source = part.whole ? known.find((other) => inSamePlane(other, image)) : known[0];
  if (source && inSamePlane(source, image)) viewport.index = sliceAtSourceCenter(viewport, source);
  return known.length > 0;
}

/** Studies that only this monitor shows follow those that both do, as always; without such, all go equally far. */
function takeSlices(part: Part<'slices'>): void {
  leader = undefined;
  const viewports = app.viewports.filter(sharesView).filter(({ slab }) => slab.mode === 'none');
  const take = () => viewports.filter((viewport) => takeSlice(viewport, part));
  const [placed, ...more] = take();
  if (!placed) for (const viewport of viewports) goAlong(viewport, part);
  else if (more.length + 1 < viewports.length) {
    viewerEvents.emit('sliceStepped', placed, true);
    take();
  }
}

function takeLevel(viewport: FlatViewport, { wc, ww, invert, preset }: Part<'wl'>): void {
  Object.assign(viewport.view, { wc, ww, invert });
  viewport.preset = hasOwnWindow(viewport.image) ? 'custom' : preset;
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
  if (slices) seenElsewhere([slices.image, ...slices.others]);
  const place = (app.link.zoom || app.link.mm) && (received.zoom || received.pan);
  if (!(slices || level || place) || !sharesView(app.active)) return;
  const { active } = app;
  const before = active.image;
  if (slices) takeSlices(slices);
  for (const viewport of app.viewports.filter(sharesView)) {
    if (level) takeLevel(viewport, level);
    if (place) takePlace(viewport, received);
    rememberView(viewport);
    viewport.draw();
  }
  refreshUi();
  if (slices) {
    way = slices.way;
    // From where all have come to stand, as does the window that sent it.
    if (slices.whole) startWay();
  }
  if (active.image !== before) viewerEvents.emit('sliceChanged', active);
}
