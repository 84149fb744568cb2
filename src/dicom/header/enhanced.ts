/** Files that describe each of their frames: one record for each. */

import type { DataSet } from 'dicom-parser';
import type { ImageRecord } from '../../base/records/images.ts';
import type { PatientPoint, Vector } from '../../base/records/points.ts';
import { decimal, items, numAny, rescaleNumber, text } from '../file/fields.ts';
import { raiseDiffusionMap } from './adc.ts';
import { spacingPair } from './placement.ts';
import { quantitativeKind, quantitativeMapping } from './quantityMaps.ts';

const SHARED_GROUPS = 'x52009229';
const FRAME_GROUPS = 'x52009230';
const REAL_WORLD_VALUES = 'x00409096';
const CONTRAST_USAGE = 'x00189341';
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
  for (const record of siblings) record.siblings = siblings;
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
    bValue: numAny(group('x00189117'), 'x00189087', 'FD') ?? file.bValue,
    echoTime: numAny(group('x00189114'), 'x00189082', 'FD') ?? file.echoTime,
    temporalPosition: numAny(group('x00209111'), 'x00209128', 'UL') ?? file.temporalPosition,
    triggerTime: numAny(group('x00189118'), 'x00209153', 'FD') ?? file.triggerTime,
    imageType: (type && text(type, 'x00089007').toUpperCase()) || file.imageType,
    complexComponent: (type && text(type, 'x00089208')) || file.complexComponent,
  };
  if (measures?.elements.x00280030)
    Object.assign(record, spacingPair(numAny(measures, 'x00280030', 'DS'), numAny(measures, 'x00280030', 'DS', 1)));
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
  const moment = content ? text(content, 'x00189074') : '';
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
