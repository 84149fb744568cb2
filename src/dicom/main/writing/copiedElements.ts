/** What a computed slice takes over from its source image. */
import type { DataSet } from 'dicom-parser';
import { bytesOf, integer, items } from '../../file/fields.ts';
import type { Element } from './elements.ts';

/** `otherwise` is written when the source has none: every MR image must have the element. */
type Copied = [tag: string, vr: string, otherwise?: string];

const EVERY_SLICE: Copied[] = [
  ['x00080020', 'DA'], // Study Date
  ['x00080021', 'DA'], // Series Date
  ['x00080030', 'TM'], // Study Time
  ['x00080031', 'TM'], // Series Time
  ['x00080050', 'SH'], // Accession Number
  ['x00080060', 'CS'], // Modality
  ['x00080070', 'LO'], // Manufacturer
  ['x00080080', 'LO'], // Institution Name
  ['x00080090', 'PN', ''], // Referring Physician's Name
  ['x00081030', 'LO'], // Study Description
  ['x00081090', 'LO'], // Manufacturer's Model Name
  ['x00100010', 'PN'], // Patient's Name
  ['x00100020', 'LO'], // Patient ID
  ['x00100021', 'LO'], // Issuer of Patient ID: without it the ID would be another patient's
  ['x00100030', 'DA'], // Patient's Birth Date
  ['x00100040', 'CS'], // Patient's Sex
  ['x00101010', 'AS'], // Patient's Age
  ['x00180015', 'CS'], // Body Part Examined
  ['x00180020', 'CS', 'RM'], // Scanning Sequence
  ['x00180021', 'CS', 'NONE'], // Sequence Variant
  ['x00180023', 'CS', ''], // MR Acquisition Type
  ['x00180050', 'DS', ''], // Slice Thickness
  ['x00180080', 'DS', ''], // Repetition Time
  ['x00180081', 'DS', ''], // Echo Time
  ['x00180082', 'DS'], // Inversion Time
  ['x00180087', 'DS'], // Magnetic Field Strength
  ['x00180088', 'DS'], // Spacing Between Slices
  ['x00180091', 'IS', ''], // Echo Train Length
  ['x00185100', 'CS', ''], // Patient Position
  ['x0020000d', 'UI'], // Study Instance UID
  ['x00200010', 'SH'], // Study ID
  ['x00200032', 'DS'], // Image Position (Patient)
  ['x00200037', 'DS'], // Image Orientation (Patient)
  ['x00200052', 'UI'], // Frame of Reference UID
  ['x00200060', 'CS'], // Laterality
  ['x00200062', 'CS'], // Image Laterality
  ['x00201040', 'LO', ''], // Position Reference Indicator
  ['x00201041', 'DS'], // Slice Location
  ['x00280030', 'DS'], // Pixel Spacing
];

const SUBTRACTION: Copied[] = [
  ['x00080022', 'DA'], // Acquisition Date
  ['x00080023', 'DA'], // Content Date
  ['x00080032', 'TM'], // Acquisition Time
  ['x00080033', 'TM'], // Content Time
  ['x00180010', 'LO'], // Contrast/Bolus Agent
  ['x00180022', 'CS', ''], // Scan Options
  ['x00180083', 'DS'], // Number of Averages
  ['x00180084', 'DS'], // Imaging Frequency
  ['x00180085', 'SH'], // Imaged Nucleus
  ['x00180095', 'DS'], // Pixel Bandwidth
  ['x00181040', 'LO'], // Contrast/Bolus Route
  ['x00181041', 'DS'], // Contrast/Bolus Volume
  ['x00181042', 'TM'], // Contrast/Bolus Start Time
  ['x00181043', 'TM'], // Contrast/Bolus Stop Time
  ['x00181044', 'DS'], // Contrast/Bolus Total Dose
  ['x00181048', 'CS'], // Contrast/Bolus Ingredient
  ['x00181060', 'DS'], // Trigger Time
  ['x00181250', 'SH'], // Receive Coil Name
  ['x00181314', 'DS'], // Flip Angle
  ['x00200012', 'IS'], // Acquisition Number
];

/** A map stands for no moment of the heartbeat, and a source's gating options would call for one. */
const NO_SCAN_OPTIONS: Element = ['x00180022', 'CS', ''];

/** Where an Enhanced file keeps these for each frame: the functional group, and the tag there when it is another. */
const IN_FRAME_GROUPS: Record<string, [group: string, tag?: string]> = {
  x00180050: ['x00289110'],
  x00180080: ['x00189112'],
  x00180088: ['x00289110'],
  x00180091: ['x00189112'],
  x00200032: ['x00209113'],
  x00200037: ['x00209116'],
  x00200062: ['x00209071', 'x00209072'],
  x00280030: ['x00289110'],
};
const NUMBER_OF_FRAMES = 'x00280008';
const SHARED_GROUPS = 'x52009229';
const FRAME_GROUPS = 'x52009230';

/** The bytes of a text without the padding at its end; nothing when the element is absent. */
export function rawText(set: DataSet | undefined, tag: string): Uint8Array | undefined {
  const element = set?.elements[tag];
  if (!set || !element) return undefined;
  const bytes = bytesOf(set, element);
  return bytes.subarray(0, bytes.findLastIndex((byte) => byte !== 0 && byte !== 0x20) + 1);
}

/** `frame` counts from 1. Of a source with several frames and no such number, nothing that differs between them is taken. */
export function copiedElements(source: DataSet, frame: number | undefined, isSubtraction: boolean): Element[] {
  const frames = items(source, FRAME_GROUPS);
  const groups = [describesFrames(source) ? frames[(frame ?? 0) - 1] : frames[0], items(source, SHARED_GROUPS)[0]];
  const ofFrame = (tag: string) => {
    const [group, inGroup = tag] = IN_FRAME_GROUPS[tag] ?? [];
    return group ? groups.map((set) => rawText(items(set, group)[0], inGroup)).find(Boolean) : undefined;
  };
  const copied = [...EVERY_SLICE, ...(isSubtraction ? SUBTRACTION : [])].flatMap(([tag, vr, otherwise]): Element[] => {
    const value = ofFrame(tag) ?? rawText(source, tag) ?? otherwise;
    return value === undefined ? [] : [[tag, vr, value]];
  });
  return isSubtraction ? copied : [...copied, NO_SCAN_OPTIONS];
}

export const describesFrames = (source: DataSet): boolean =>
  (integer(source, NUMBER_OF_FRAMES) ?? 1) > 1 && items(source, FRAME_GROUPS).length > 1;
