/** Placing, changing and finding the named marks of MPR + 3D. */
import { dropOnto, hasPatientPlane, normalOf, type PlacedImage, worldAt } from '../../../base/geometry/imagePlane.ts';
import { dot } from '../../../base/geometry/vectors.ts';
import { toScreen } from '../../../base/geometry/viewTransform.ts';
import type { SliceStack } from '../../../base/records/volumes.ts';
import { showHint, showStatus } from '../../../kit/status/status.ts';
import { app, type Mpr3dState } from '../../../viewer/display/app.ts';
import type { Layer } from '../../../viewer/display/frame/layers.ts';
import { drawAll } from '../../../viewer/display/redraw.ts';
import { nearestLevel } from '../../../viewer/display/spaces.ts';
import type { Viewport } from '../../../viewer/display/viewport.ts';
import type { Claim, Press } from '../../../viewer/mouse/press.ts';
import { refreshControls } from '../state.ts';
import { freeName, LONGEST_NAME, loadMarks, type Mpr3dMark, saveMarks } from './markStore.ts';

export const MARK_COLOUR = '#ff9de4';

/** One of the three viewports of the mode, with its series still in it. */
export const inMpr3d = (viewport: Viewport): boolean =>
  !!app.mpr3d?.views.includes(viewport) && viewport.series?.uid === app.mpr3d.series.uid;

/** Starts from the stored list, so that what another window changed is not lost. */
function changeMarks(change: (marks: Mpr3dMark[]) => Mpr3dMark[]): boolean {
  const state = app.mpr3d;
  if (!state) return false;
  const marks = change(loadMarks(state.nodeKey));
  const saved = saveMarks(state.nodeKey, marks);
  // The marks in memory change only once they are stored; after a failure the display still agrees
  // with the storage.
  if (saved) takeMarks(state, marks);
  else showStatus('Не удалось сохранить метку');
  return saved;
}

function takeMarks(state: Mpr3dState, marks: Mpr3dMark[]): void {
  state.nodes = marks;
  // A selection that no longer exists passes to the last mark: with a, b and c, deleting b selects
  // c. An empty list leaves undefined.
  if (!marks.some(({ id }) => id === state.selectedNode)) state.selectedNode = marks.at(-1)?.id;
  refreshControls();
  drawAll();
}

/** The key is null when the whole storage was cleared. */
export function followStoredMarks({ key }: StorageEvent): void {
  // Browsers send this event to the other windows, not to the one that wrote, so changeMarks has
  // to take over its own result.
  const state = app.mpr3d;
  if (state && (key === null || key === state.nodeKey)) takeMarks(state, loadMarks(state.nodeKey));
}

/**
 * Replaces the record and doesn't alter it, which also gives the mark a new key in nearestSlices.
 * An id that matches nothing leaves the marks as they are.
 */
const changeMark = (id: string | undefined, change: Partial<Mpr3dMark>) =>
  changeMarks((marks) => marks.map((mark) => (mark.id === id ? { ...mark, ...change } : mark)));

export function armMpr3dNode(): void {
  const state = app.mpr3d;
  if (!state) return;
  state.placingNode = !state.placingNode;
  refreshControls();
  if (state.placingNode) showHint('Щёлкните по участку на любом из трёх срезов', () => !!app.mpr3d?.placingNode);
  else showStatus('');
}

/**
 * Null when no mark is being placed or the viewport isn't one of the three. Otherwise the press is
 * used up even if no mark came of it, and placing stays armed for another try.
 */
export function placeMpr3dMark({ viewport, image, point: [x, y] }: Press): Claim {
  const state = app.mpr3d;
  if (!state?.placingNode || !inMpr3d(viewport)) return null;
  // The right and lower edges are excluded: with 512 columns, 511.9 is inside and 512 is not.
  const point = x >= 0 && x < image.cols && y >= 0 && y < image.rows && worldAt(image, [x, y]);
  const id = crypto.randomUUID();
  // The name is chosen inside the change, from the list just read, so it also avoids names that
  // another window has given.
  if (point && changeMarks((marks) => [...marks, { id, name: freeName(marks), point }])) {
    state.placingNode = false;
    // Needed because takeMarks keeps an earlier selection that still exists.
    jumpMpr3dNode(id);
    showStatus('Метка сохранена. Название можно изменить под объёмом');
  }
  return 'done';
}

/**
 * An undefined label disappears in JSON, so the mark is stored without a place of its own.
 */
export function moveMpr3dNodeLabel(id: string, label: Mpr3dMark['label']): void {
  changeMark(id, { label });
}

export function renameMpr3dNode(name: string): void {
  // Trimmed before it is cut to length, so leading spaces don't use up the limit. A blank name
  // changes nothing.
  if (name.trim()) changeMark(app.mpr3d?.selectedNode, { name: name.trim().slice(0, LONGEST_NAME) });
}

export function clearMpr3dNode(): void {
  const selected = app.mpr3d?.selectedNode;
  if (selected && changeMarks((marks) => marks.filter(({ id }) => id !== selected))) showStatus('Метка удалена');
}

/** Selects the mark and brings the three planes to it. */
export function jumpMpr3dNode(id: string): void {
  const state = app.mpr3d;
  const mark = state?.nodes.find((one) => one.id === id);
  if (!state || !mark) return;
  state.selectedNode = id;
  app.orthoCenter = mark.point;
  // A viewport that has since been given another series is left where it is.
  for (const viewport of state.views.filter(inMpr3d)) {
    const { stack, image } = viewport;
    if (stack && hasPatientPlane(image)) viewport.index = sliceOf(stack, image, mark);
  }
  drawAll();
  refreshControls();
}

/** Asked for on every frame. A turned plane has a new stack, and a changed mark a new record. */
const nearestSlices = new WeakMap<SliceStack, WeakMap<Mpr3dMark, number>>();

function sliceOf(stack: SliceStack, image: PlacedImage, mark: Mpr3dMark): number {
  const known = nearestSlices.get(stack) ?? new WeakMap();
  nearestSlices.set(stack, known);
  const normal = normalOf(image)!;
  // Looked up with has, since slice 0 is a valid answer. The level is the mark's distance along
  // the plane's normal.
  if (!known.has(mark)) known.set(mark, nearestLevel(stack, normal, dot(mark.point, normal)));
  return known.get(mark)!;
}

/** A small circle on the slice nearest to each mark. */
export const drawMpr3dMarks: Layer = (viewport, context, image, transform) => {
  const { stack, index } = viewport;
  if (!inMpr3d(viewport) || !stack || !hasPatientPlane(image)) return;
  for (const mark of app.mpr3d!.nodes.filter((one) => sliceOf(stack, image, one) === index)) {
    // The mark may lie between two slices, so it is first projected onto the plane of this one.
    const [x, y] = toScreen(transform, dropOnto(image, mark.point).point);
    context.save();
    context.beginPath();
    context.arc(x, y, 3, 0, 2 * Math.PI);
    // The same circle is stroked twice: 2.5 wide in dark, then 1 wide in colour, which leaves a
    // dark rim of 0.75 on either side that shows on bright tissue.
    Object.assign(context, { lineWidth: 2.5, strokeStyle: '#201127' }).stroke();
    Object.assign(context, { lineWidth: 1, strokeStyle: MARK_COLOUR }).stroke();
    context.restore();
  }
};
