/** The long-axis images of a study that can stand beside its short axis, sorted into planes and frames. */
import type { PlacedImage } from '../../../../base/geometry/imagePlane.ts';
import { add, distance, dot, length } from '../../../../base/geometry/vectors.ts';
import { type ImageRecord, UNKNOWN_UID } from '../../../../base/records/images.ts';
import type { SeriesRecord } from '../../../../base/records/series.ts';
import { byClock } from '../../../../dicom/grouping/phaseTimes.ts';
import { T } from '../../../../i18n/language.ts';
import { longAxisCines } from '../../series/longAxisCines.ts';
import { namedView } from '../../series/planeCines.ts';
import type { ShortAxisCandidate } from '../../series/shortAxisSeries.ts';
import { placedImages, plainName, planeCosine, SAME_AXIS_COSINE, unitNormal } from '../../series/slices.ts';

export interface LongAxisStack {
  name: string;
  /** Each frame has a frame of reference of its own: it is shown, but never tied to the short axis. */
  viewOnly: boolean;
  /** Each plane's frames through the heartbeat. */
  planes: PlacedImage[][];
}

/**
 * What is needed while stacks are gathered: key, order and grid decide which stack a frame joins,
 * and hasPhases limits how its frames may be sorted.
 */
interface Growing extends LongAxisStack {
  series: SeriesRecord;
  key: unknown;
  order: number;
  hasPhases: boolean;
}

// no-i18n
const NAMED = /\d\s*-?\s*(ch|кам)|lax|long|длинн|\b[hv]la\b|lvot/i;
const TOLERANCE = 0.001;
const SAME_PLANE_MM = 0.1;
/** A cine that is not named a long axis must stand within about 20° of upright on the slices. */
const UPRIGHT_COSINE = 0.35;

/** Four chambers first, then two, three and the rest. */
const viewOrder = (description: string) => ['4ch', '2ch', '3ch', ''].indexOf(namedView(description));
/**
 * Safe on a stack from addSeries, which creates it with one plane holding one frame.
 */
const firstOf = ({ planes }: LongAxisStack) => planes[0]![0]!;

/**
 * Both directions must be of unit length and at right angles, within the tolerance. A NaN fails
 * too, since its comparison is false.
 */
function soundGeometry({ position, rowDir, colDir }: PlacedImage): boolean {
  const errors = [length(rowDir) - 1, length(colDir) - 1, dot(rowDir, colDir)];
  return position.every(Number.isFinite) && errors.every((error) => Math.abs(error) <= TOLERANCE);
}

/**
 * Equality is tried before the difference so that a field absent from both images matches. Absent
 * from one only, the difference is NaN and the grids differ. Spacings of 0.7 and 0.7005 match, 0.7
 * and 0.702 do not.
 */
function sameGrid(a: PlacedImage, b: PlacedImage): boolean {
  const equal = ['rows', 'cols', 'complexComponent', 'geComponent', 'echoNumber'] as const;
  const close = ['rowSpacing', 'colSpacing', 'echoTime', 'bValue'] as const;
  return (
    equal.every((field) => a[field] === b[field]) &&
    close.every((field) => a[field] === b[field] || Math.abs(a[field]! - b[field]!) <= TOLERANCE) &&
    Math.max(distance(a.rowDir, b.rowDir), distance(a.colDir, b.colDir)) <= TOLERANCE
  );
}

/**
 * Signed millimetres along the base image's normal, so planes on its two sides get opposite signs.
 */
const levelAbove = (base: PlacedImage, image: PlacedImage) =>
  dot(add(image.position, base.position, -1), unitNormal(base));

/** Some de-identified studies give every frame another frame of reference. */
function isViewOnly(phases: readonly ImageRecord[][]): boolean {
  const frames = placedImages(phases.flat());
  const places = placedImages(phases[0] ?? []);
  const first = frames[0];
  const spaces = new Set(frames.map(({ frameOfReference }) => frameOfReference).filter(Boolean));
  // There must be as many frames of reference as phases times places: 20 phases of one place need
  // 20 different ones. Missing values are filtered out, so a frame without one makes the count
  // fall short.
  if (phases.length < 2 || !first || spaces.size !== phases.length * places.length) return false;
  const placeOf = (frame: PlacedImage) =>
    places.find(({ position }) => distance(position, frame.position) <= SAME_PLANE_MM);
  // Different spaces are overlooked only if the frames otherwise form a regular cine: one series,
  // one grid, positions known from the first phase, and in each phase all of those places filled.
  return (
    frames.every((frame) => frame.seriesUid === first.seriesUid && sameGrid(first, frame) && placeOf(frame)) &&
    phases.every((phase) => new Set(placedImages(phase).map(placeOf)).size === places.length)
  );
}

function addFrame(stack: Growing, frame: PlacedImage): void {
  // Frames of one multi-frame object share their sopUid, so the frame index has to agree as well.
  const isSame = (other: PlacedImage) =>
    other === frame || (!!frame.sopUid && other.sopUid === frame.sopUid && other.frameIndex === frame.frameIndex);
  // Measured against the plane's first frame, not its latest, so small offsets cannot add up and
  // let a plane drift. A frame already present is dropped.
  const plane = stack.planes.find(([first]) => Math.abs(levelAbove(first!, frame)) <= SAME_PLANE_MM);
  if (!plane) stack.planes.push([frame]);
  else if (!plane.some(isSame)) plane.push(frame);
}

/** `cine` are the series' frames when it is a recognised long-axis cine. */
function addSeries(
  stacks: Growing[],
  series: SeriesRecord,
  cine: PlacedImage[] | undefined,
  shortAxis: PlacedImage,
): void {
  const description = plainName(series.desc);
  const named = NAMED.test(description);
  // At least ten phases of a single image each: a cine of one plane, accepted even without a
  // telling name.
  const onePlane =
    !!series.phases && series.phases.length >= 10 && series.phases.every(({ images }) => images.length === 1);
  if (!named && !onePlane && !cine) return;
  // Frames of a recognised cine without phases are treated as phases of one image, so the same
  // check of reference frames applies to them.
  const phases = series.phases?.map(({ images }) => images) ?? cine?.map((frame) => [frame]);
  const viewOnly = !!phases && isViewOnly(phases);
  const uid = series.images[0]?.seriesUid;
  // Records that were cut from one stored series become one stack again.
  const apart = series.echoGroup || series.bGroup || viewOnly || uid === UNKNOWN_UID;
  // The record itself as key matches no other record, which keeps these series apart; the text key
  // lets records with the same uid and number share a stack.
  const key = apart ? series : `${uid}|${series.number}`;
  const name =
    cine && !named ? `${description || T('Серия')} · №${series.number}` : description || T(`Серия ${series.number}`);

  for (const frame of placedImages(phases?.flat() ?? series.images).filter(soundGeometry)) {
    const cosine = planeCosine(frame, shortAxis);
    // Planes parallel to the short axis are dropped. An unnamed cine of one plane is held to the
    // stricter limit: at a cosine of 0.4 it is dropped for that alone, while a named series is
    // not.
    if (cosine > SAME_AXIS_COSINE || (onePlane && !named && cosine >= UPRIGHT_COSINE)) continue;
    // The frame's own description decides the view if it names one, so one series holding several
    // views is split into several stacks.
    const order = viewOrder(namedView(frame.seriesDesc) ? frame.seriesDesc : description);
    const stack = stacks.find((one) => {
      const sameSpace = viewOnly || firstOf(one).frameOfReference === frame.frameOfReference;
      return one.key === key && one.order === order && sameSpace && sameGrid(firstOf(one), frame);
    });
    // A frame whose view differs from that of its series brings its own description as the stack's
    // name.
    const ownName = order === viewOrder(description) ? name : frame.seriesDesc;
    if (stack) addFrame(stack, frame);
    else stacks.push({ name: ownName, viewOnly, planes: [[frame]], series, key, order, hasPhases: !!series.phases });
  }
}

/** By the first field that tells all frames of a plane apart. */
function sortFrames(frames: PlacedImage[], hasPhases: boolean): void {
  // A field is used only if it has as many different finite values as there are frames: 25 frames
  // with 24 trigger times move on to the next field. With phases only the first three are tried,
  // and if none fits, the frames keep the order in which they were added.
  const fields = ['triggerTime', 'temporalPosition', 'cardiacPct', 'instanceNumber', 'acquisitionTime'] as const;
  const field = fields
    .slice(0, hasPhases ? 3 : undefined)
    .find((name) => new Set(frames.map((frame) => frame[name]).filter(Number.isFinite)).size === frames.length);
  if (field) frames.sort((a, b) => (field === 'acquisitionTime' ? byClock(a, b) : a[field]! - b[field]!));
}

/**
 * The clashing stacks are collected before any is renamed; otherwise renaming the first of a pair
 * would leave the second without a suffix. A name that already ends with the suffix is left as it
 * is.
 */
function tellApart(stacks: readonly Growing[], suffixOf: (stack: Growing) => string): void {
  const clashing = stacks.filter((stack) => stacks.some((other) => other !== stack && other.name === stack.name));
  for (const stack of clashing) if (!stack.name.endsWith(suffixOf(stack))) stack.name += suffixOf(stack);
}

export function longAxisStacks({ study, members }: ShortAxisCandidate, shortAxis: PlacedImage): LongAxisStack[] {
  const cines = new Map(longAxisCines([study]).map(({ s, images }) => [s, images]));
  const stacks: Growing[] = [];
  // A record with phases is represented by its first phase, and the Set lets records that share it
  // through once. Members of the short-axis candidate are left out.
  for (const series of new Set(study.series.map((one) => one.phases?.[0] ?? one)))
    if (!series.localizer && !series.blocks && !members.includes(series))
      addSeries(stacks, series, cines.get(series), shortAxis);

  for (const stack of stacks) {
    // Fixed before sorting, so that all planes of the stack are measured from the same frame.
    const base = firstOf(stack);
    stack.planes.sort(([a], [b]) => levelAbove(base, a!) - levelAbove(base, b!));
    for (const frames of stack.planes) sortFrames(frames, stack.hasPhases);
  }
  // The series number is tried first, and echo time and b-value are added only to names that still
  // clash: two stacks "4ch" of series 7 can become "4ch · №7 · TE 1.5" and "4ch · №7 · TE 3".
  tellApart(stacks, ({ series }) => (series.number ? ` · №${series.number}` : ''));
  tellApart(stacks, (stack) => {
    const { echoTime, bValue } = firstOf(stack);
    return (echoTime === undefined ? '' : ` · TE ${echoTime}`) + (bValue === undefined ? '' : ` · b=${bValue}`);
  });
  // The sort is stable, so stacks of the same view stay in the order of the study.
  return stacks.sort((a, b) => a.order - b.order);
}
