/** Files that describe each of their frames: one record for each. */

import type { DataSet } from 'dicom-parser';
import type { FlowTags, ImageRecord } from '../../base/records/images.ts';
import type { PatientPoint, Vector } from '../../base/records/points.ts';
import { type BinaryVr, decimal, items, numAny, rescaleNumber, text } from '../file/fields.ts';
import { raiseDiffusionMap } from './diffusionMaps.ts';
import { spacingPair } from './placement.ts';
import { quantitativeKind, quantitativeMapping } from './quantityMaps.ts';

const SHARED_GROUPS = 'x52009229';
const FRAME_GROUPS = 'x52009230';
const REAL_WORLD_VALUES = 'x00409096';
const CONTRAST_USAGE = 'x00189341';
const VELOCITY_ENCODING = 'x00189197';
/** Frames sort after the file's own number. */
const FRAMES_PER_NUMBER = 100_000;

/** Nothing when the file doesn't describe every frame. */
export function frameRecords(file: ImageRecord, ds: DataSet): ImageRecord[] | undefined {
  const frames = items(ds, FRAME_GROUPS);
  if (file.frames < 2 || frames.length !== file.frames) return undefined;
  const [shared] = items(ds, SHARED_GROUPS);
  const siblings = frames.map(
    (frame, k): ImageRecord => ({
      ...describedFrame(file, [frame, shared], ds),
      frameIndex: k,
      frames: 1,
      enhanced: true,
      instanceNumber: file.instanceNumber * FRAMES_PER_NUMBER + k + 1,
    }),
  );
  // Magnitudes may lack what their velocities tell.
  const encoded = siblings.find(({ flow }) => flow?.venc)?.flow;
  for (const record of siblings) Object.assign(record, { siblings, flow: record.flow ?? encoded });
  return siblings;
}

/**
 * A file that stays one image may still keep the place and the rescale of its first frame where files with many
 * frames have them: without those its values would be wrong.
 */
export function firstFrame(file: ImageRecord, ds: DataSet): ImageRecord {
  const [frame] = items(ds, FRAME_GROUPS);
  const [shared] = items(ds, SHARED_GROUPS);
  return frame || shared ? describedFrame(file, [frame, shared], ds) : file;
}

/**
 * Numbers that the programs ask for, by the tags that they have in a frame's groups: the standard's own, and those of
 * single images, which converted files keep there.
 */
const SCAN_VALUES = {
  repetitionTime: ['x00180080'],
  flipAngle: ['x00181314'],
  echoTime: ['x00189082', 'x00180081'],
  echoNumber: ['x00180086'],
  echoTrain: ['x00180091', 'x00189240'],
  inversionTime: ['x00189079', 'x00180082'],
  averages: ['x00180083'],
  imagingFrequency: ['x00189098', 'x00180084'],
  bandwidth: ['x00189095', 'x00180095'],
  bValue: ['x00189087'],
  temporalPosition: ['x00209128', 'x00200100'],
  triggerTime: ['x00209153', 'x00181060'],
  nominalInterval: ['x00209251', 'x00181062'],
  heartRate: ['x00181088'],
  cardiacPct: ['x00209241'],
  kvp: ['x00180060'],
  tubeCurrent: ['x00189330', 'x00181151'],
  mAs: ['x00189332', 'x00181152'],
  ctdiVol: ['x00189345'],
} as const satisfies Partial<Record<keyof ImageRecord, readonly string[]>>;
/** Where a file doesn't tell them, and they are not the usual ones. */
const VRS: Readonly<Record<string, BinaryVr | 'DS'>> = {
  x00209128: 'UL',
  x00189240: 'US',
  x00209241: 'FL',
};
type ScanValue = keyof typeof SCAN_VALUES;

const allGroups = (source: DataSet | undefined): DataSet[] =>
  Object.keys(source?.elements ?? {}).flatMap((tag) => items(source, tag));

/** What the groups tell, whichever of them holds it. */
function scanValues(groups: readonly DataSet[]): Partial<Pick<ImageRecord, ScanValue>> {
  const found: Partial<Pick<ImageRecord, ScanValue>> = {};
  for (const [field, tags] of Object.entries(SCAN_VALUES) as [ScanValue, readonly string[]][])
    for (const tag of tags) {
      const group = groups.find(({ elements }) => elements[tag]);
      // By their numbers, the standard's own elements are binary; those of single images are texts.
      const value = numAny(group, tag, VRS[tag] ?? (/^x00(18|20)9/.test(tag) ? 'FD' : 'DS'));
      if (value === undefined) continue;
      found[field] = value;
      break;
    }
  return found;
}

/** `sources` are the frame's own groups and those of all frames: what the first lacks, the second tells. */
function describedFrame(file: ImageRecord, sources: (DataSet | undefined)[], ds: DataSet): ImageRecord {
  const sequence = (tag: string) => sources.map((source) => items(source, tag)).find((found) => found.length) ?? [];
  const group = (tag: string) => sequence(tag)[0];
  const place = group('x00209113');
  const orientation = group('x00209116');
  const measures = group('x00289110');
  const transformation = group('x00289145');
  const type = group('x00189226') ?? group('x00189227');
  const record: ImageRecord = {
    ...file,
    contrastPhase: contrastPhase(sequence(CONTRAST_USAGE)) ?? file.contrastPhase,
    position: (triple(place, 'x00200032', 0) as PatientPoint | undefined) ?? file.position,
    rowDir: (triple(orientation, 'x00200037', 0) as Vector | undefined) ?? file.rowDir,
    colDir: (triple(orientation, 'x00200037', 3) as Vector | undefined) ?? file.colDir,
    sliceThickness: numAny(measures, 'x00180050', 'DS') ?? file.sliceThickness,
    slope: rescaleNumber(transformation, 'x00281053') ?? file.slope,
    intercept: rescaleNumber(transformation, 'x00281052') ?? file.intercept,
    ...scanValues(sources.flatMap(allGroups)),
    imageType: (type && text(type, 'x00089007').toUpperCase()) || file.imageType,
    complexComponent: (type && text(type, 'x00089208')) || file.complexComponent,
    flow: withVenc(file.flow, sequence(VELOCITY_ENCODING)),
  };
  if (measures?.elements.x00280030)
    Object.assign(record, spacingPair(numAny(measures, 'x00280030', 'DS'), numAny(measures, 'x00280030', 'DS', 1)));
  // In seconds.
  const offset = numAny(group('x00209310'), 'x0020930d', 'FD');
  if (offset !== undefined) record.triggerTime ??= offset * 1000;
  readTime(record, group('x00209111'));
  readWindow(record, group('x00289132'));
  record.quantKind = quantitativeKind(record);
  const mappings = sequence(REAL_WORLD_VALUES);
  record.quantMap = quantitativeMapping(
    mappings.length ? mappings : items(ds, REAL_WORLD_VALUES),
    record.quantKind,
    ds,
  );
  if (record.quantMap) record.windowFromFile = false;
  raiseDiffusionMap(record);
  return record;
}

/** One item for each direction that was encoded, each with its slowest and fastest velocity in cm/s. */
function withVenc(known: FlowTags | undefined, directions: readonly DataSet[]): FlowTags | undefined {
  const ends = directions.flatMap((item) => ['x00189091', 'x00189217'].map((tag) => numAny(item, tag, 'FD') ?? 0));
  const venc = Math.max(0, ...ends.map(Math.abs));
  return venc > 0 ? { ...known, venc } : known;
}

function triple(ds: DataSet | undefined, tag: string, from: number): number[] | undefined {
  const values = [0, 1, 2].map((i) => numAny(ds, tag, 'DS', from + i));
  return values.includes(undefined) ? undefined : (values as number[]);
}

/** Two agents in one frame have no common phase. */
function contrastPhase(usages: DataSet[]): string | undefined {
  if (!usages.length) return undefined;
  return usages.length === 1 ? text(usages[0]!, 'x00189344') : 'AMBIGUOUS';
}

function readTime(record: ImageRecord, content: DataSet | undefined): void {
  const moment = content ? text(content, 'x00189074') || text(content, 'x00189151') : '';
  if (moment.length < 14) return;
  record.frameAcquisitionDate = moment.slice(0, 8);
  // A time zone may follow.
  record.acquisitionTime = decimal(moment.slice(8).replace(/[+-]\d{4}$/, '')) ?? record.acquisitionTime;
}

function readWindow(record: ImageRecord, group: DataSet | undefined): void {
  const windowCenter = numAny(group, 'x00281050', 'DS');
  const windowWidth = numAny(group, 'x00281051', 'DS') ?? 0;
  if (windowCenter !== undefined && windowWidth > 0)
    Object.assign(record, { windowCenter, windowWidth, windowFromFile: true });
}
