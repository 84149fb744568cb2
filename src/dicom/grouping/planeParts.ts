/** Cuts a series into the stacks that are scrolled one by one: plane after plane, and in each plane its repeats. */
import { normalOf } from '../../base/geometry/imagePlane.ts';
import { dominant } from '../../base/geometry/planes.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { PhaseList, SeriesRecord } from '../../base/records/series.ts';
import { philipsQuantComponent } from '../header/quantityMaps.ts';
import { isComputedB } from './computedBValues.ts';
import { ctBlocks } from './ctBlocks.ts';
import { matchingEchoStacks } from './echoes.ts';
import { joined } from './labels.ts';
import { groupBy } from './lists.ts';
import { byInstance } from './order.ts';
import { beginsNative, linkPhases } from './phases.ts';
import { phaseTimes } from './phaseTimes.ts';
import { PLANE_NAMES, planeKey } from './planes.ts';
import { type StackPart, splitByRepeats } from './repeats.ts';
import { rotationParts } from './rotation.ts';

/** With more planes than these, a series is no set of stacks but a turn or a set of pictures. */
const MOST_PLANES = 3;
/**
 * Four planes of 1, 2, 2 and 4 images still make a set; a fifth image in one plane sends the whole
 * series on to be cut into stacks.
 */
const MOST_OF_A_SET = 4;
/**
 * Numbered parts are linked only beyond this count: 24 stay apart, 25 share one repeatGroup.
 */
const MOST_APART = 24;

export function planeParts(series: SeriesRecord): SeriesRecord[] {
  const planes = [...groupBy(series.images, planeKey).values()];
  if (planes.length > MOST_PLANES) {
    // Has to be asked before the limit below, which planes of one image each would pass as well,
    // so that a turn would end up as a set. Images without directions share the empty key and
    // count as one plane.
    if (planes.every((plane) => plane.length === 1)) return rotationParts(series);
    if (planes.every((plane) => plane.length <= MOST_OF_A_SET)) return [pictureSet(series)];
  }
  const records = planes.flatMap((plane, p) => {
    const label = planes.length > 1 ? planeLabel(plane[0]!, p) : undefined;
    return partsOfPlane(series, plane, p, label);
  });
  // Comes last because it reads the groups that partsOfPlane has set by then.
  linkBlocks(records, planes.length);
  return records;
}

function pictureSet(series: SeriesRecord): SeriesRecord {
  return {
    ...series,
    uid: `${series.uid}#set`,
    desc: joined(series.desc, 'набор снимков'),
    images: series.images.toSorted(byInstance),
    snapshots: true,
  };
}

/**
 * Two tilted planes can follow the same axis and get the same name; their uids still differ by p.
 * Without a normal the number counts from one: p = 0 gives 'плоскость 1'.
 */
function planeLabel(image: ImageRecord, p: number): string {
  const normal = normalOf(image);
  return normal ? PLANE_NAMES[dominant(normal)] : `плоскость ${p + 1}`;
}

function partsOfPlane(series: SeriesRecord, plane: ImageRecord[], p: number, label?: string): SeriesRecord[] {
  // Done before the records are built, so that a component's name gets into partLabel. There link
  // finds a name where 'часть 1/3' would have kept the parts apart.
  const parts = stacksOf(series, plane).map((part) => ({ ...part, label: dixonComponent(part) ?? part.label }));
  const records = parts.map((part, i): SeriesRecord => {
    const record: SeriesRecord = {
      ...series,
      uid: `${series.uid}#${p}.${i}`,
      desc: joined(series.desc, label, parts.length > 1 ? part.label : undefined),
      images: part.images,
    };
    if (part.kind === 'block') record.spatialBlock = true;
    if (part.label) record.partLabel = part.label;
    return record;
  });
  if (parts.length > 1) link(records, parts);
  return records;
}

function stacksOf(series: SeriesRecord, plane: ImageRecord[]): StackPart[] {
  const parts = splitByRepeats(plane);
  if (series.modality !== 'CT') return parts;
  return parts.flatMap((part) => (part.kind === 'single' ? ctBlocks(part) : part));
}

function dixonComponent({ images }: StackPart): string | undefined {
  const component = philipsQuantComponent(images[0]!);
  // One image of another component is enough to drop the name, and the part keeps its earlier
  // label.
  return component && images.every((image) => philipsQuantComponent(image) === component) ? component : undefined;
}

/** Lets one viewport switch between the parts of a plane. */
function link(records: SeriesRecord[], parts: StackPart[]): void {
  // The first part speaks for all: an unfinished phase has the kind 'part' but stands last, so the
  // list still counts as phases. The kinds 'single' and 'block' match no branch and are left to
  // linkBlocks.
  const { kind } = parts[0]!;
  if (kind === 'part') {
    // Parts that only have a number stay apart, unless they would fill the list of series by themselves.
    const named = records.every(({ partLabel }) => partLabel && !/^часть \d/.test(partLabel));
    if (named || records.length > MOST_APART) for (const record of records) record.repeatGroup = records;
  } else if (kind === 'b') {
    for (const record of records) {
      const { bValue } = record.images[0]!;
      Object.assign(record, { bGroup: records, bValue, synthetic: record.images.every(isComputedB) });
    }
  } else if (kind === 'echo') {
    const linkedEchoes = matchingEchoStacks(parts);
    for (const record of records) {
      Object.assign(record, { echoGroup: records, echoTime: record.images[0]!.echoTime, linkedEchoes });
    }
  } else if (kind === 'phase') {
    const phases: PhaseList = records.filter((_, i) => parts[i]!.kind === 'phase');
    const subtraction = phases[0]!.images[0]!.imageType.includes('SUBTRACT');
    const isNative = beginsNative(phases.map(({ images }) => images[0]));
    linkPhases(phases, phaseTimes(phases, isNative), subtraction);
    // Five whole phases and a stopped sixth give six records but five phases; byTime puts the
    // stopped one at the end.
    if (phases.length < records.length) phases.unfinished = records.at(-1)!;
  }
}

/** Lets one step between the planes or blocks of a series that isn't linked otherwise. */
function linkBlocks(records: SeriesRecord[], planes: number): void {
  const apart = planes > 1 || records.every((record) => record.spatialBlock);
  // One linked record holds back the whole series: with two planes of which one has b-values, no
  // record gets planBlocks.
  const linked = records.some(
    ({ phases, bGroup, echoGroup, repeatGroup }) => phases ?? bGroup ?? echoGroup ?? repeatGroup,
  );
  if (records.length > 1 && apart && !linked) for (const record of records) record.planBlocks = records;
}
