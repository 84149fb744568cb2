/** Writes the drawn studies as DICOM files. */
import { createHash } from 'node:crypto';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { DEMO_PATIENT_ID, type DemoProgress } from '../../../base/records/studies.ts';
import { decimalText, type Element, encodeSet, ownFileStart, uidOf } from '../../../dicom/main/writing/elements.ts';
import { type DemoSeries, demoSeries } from './demoSeries.ts';
import { asScanned, type Triple } from './shapes.ts';

/**
 * Keyed by modality, so a series picks its study, SOP class and body part by that alone. The class
 * is written both into the file's start and into x00080016, and the two have to agree.
 */
const STUDIES = {
  MR: { sopClass: '1.2.840.10008.5.1.4.1.1.4', description: 'Head MR (drawn, not a patient)', part: 'HEAD' },
  CT: { sopClass: '1.2.840.10008.5.1.4.1.1.2', description: 'Chest CT (drawn, not a patient)', part: 'CHEST' },
};

/** The standard wants these in every file, with a value or without. */
const PRESENT_BUT_EMPTY: Element[] = [
  ['x00080050', 'SH', ''],
  ['x00080090', 'PN', ''],
  ['x00200010', 'SH', ''],
  ['x00200012', 'IS', ''],
  ['x00201040', 'LO', ''],
];

/** The same in every run, so that drawing the studies again adds no second copy to the database. */
const uidFor = (...names: unknown[]) => uidOf(createHash('sha256').update(`${DEMO_PATIENT_ID} ${names}`).digest());
/**
 * Several values of one DICOM element are joined by a backslash. Four decimals keep the text
 * short, and Number drops the trailing zeros: 230 / 288 gives 0.7986, and 115.0000 gives 115.
 */
const decimals = (numbers: readonly number[]) => numbers.map((one) => decimalText(Number(one.toFixed(4)))).join('\\');

/**
 * Goes from the centre of the stack half a field back along both picture axes, then along the
 * normal to the slice. An axial head slice 0 has half = 115 and offset = (0 - 13) * 5 = -65, so
 * with the centre at z = 15 its corner is (-115, -115, -50). With an even number of slices the
 * centre falls between two of them.
 */
function cornerOf({ plane, centre, slices, thickness, side, spacing }: DemoSeries, slice: number): Triple {
  const [half, offset] = [(side * spacing) / 2, (slice - (slices - 1) / 2) * thickness];
  const at = (axis: 0 | 1 | 2) =>
    centre[axis] - half * (plane.across[axis] + plane.down[axis]) + offset * plane.normal[axis];
  return [at(0), at(1), at(2)];
}

/**
 * Builds one whole file in memory. The pixels are declared as 16 bits without a sign (x00280103 is
 * 0), which fits because asScanned stores absolute values.
 */
function sliceFile(series: DemoSeries, number: number, slice: number, instance: number): Buffer {
  const { modality, description, plane, side, spacing, window } = series;
  const study = STUDIES[modality];
  // The same corner goes to the drawing and into x00200032, so the position in the file matches
  // the anatomy in the picture.
  const corner = cornerOf(series, slice);
  const sopInstance = uidFor(description, instance);
  // The seed differs for every slice of a study, since instance numbers stay far below 1000:
  // series 5, instance 28 gives 5028. A repeated seed would repeat the noise.
  const pixels = asScanned(series.draw(corner), series.noise, 1000 * number + instance);
  const elements: Element[] = [
    ['x00080008', 'CS', `ORIGINAL\\PRIMARY\\${modality === 'CT' ? 'AXIAL' : 'OTHER'}`],
    ['x00080016', 'UI', study.sopClass],
    ['x00080018', 'UI', sopInstance],
    ['x00080020', 'DA', '20260115'],
    ['x00080030', 'TM', modality === 'CT' ? '090000' : '100000'],
    ['x00080060', 'CS', modality],
    ['x00080070', 'LO', 'Quillora'],
    ['x00081030', 'LO', study.description],
    ['x0008103e', 'LO', description],
    ['x00100010', 'PN', 'DEMO^DRAWN'],
    ['x00100020', 'LO', DEMO_PATIENT_ID],
    ['x00100030', 'DA', '19700101'],
    ['x00100040', 'CS', 'M'],
    ['x00180015', 'CS', study.part],
    ['x00180050', 'DS', series.thickness],
    ['x00185100', 'CS', 'HFS'],
    ['x0020000d', 'UI', uidFor(modality)],
    ['x0020000e', 'UI', uidFor(description)],
    ['x00200011', 'IS', number],
    ['x00200013', 'IS', instance],
    ['x00200032', 'DS', decimals(corner)],
    ['x00200037', 'DS', decimals([...plane.across, ...plane.down])],
    ['x00200052', 'UI', uidFor(modality, 'frame')],
    ['x00280002', 'US', 1],
    ['x00280004', 'CS', 'MONOCHROME2'],
    ['x00280010', 'US', side],
    ['x00280011', 'US', side],
    ['x00280030', 'DS', decimals([spacing, spacing])],
    ['x00280100', 'US', 16],
    ['x00280101', 'US', 16],
    ['x00280102', 'US', 15],
    ['x00280103', 'US', 0],
    ['x00281050', 'DS', window[0]],
    ['x00281051', 'DS', window[1]],
    ...PRESENT_BUT_EMPTY,
    ...series.elements,
    ['x7fe00010', 'OW', new Uint8Array(pixels.buffer)],
  ];
  return Buffer.concat([ownFileStart(study.sopClass, sopInstance), encodeSet(elements)]);
}

/**
 * Writes one file at a time, numbered through all series from 1.dcm, into a folder that must exist
 * already. A failed write rejects and leaves the earlier files in place.
 */
export async function writeDemoFiles(folder: string, tell: (progress: DemoProgress) => void): Promise<void> {
  const all = demoSeries();
  const total = all.reduce((sum, { slices }) => sum + slices, 0);
  let done = 0;
  for (const [place, series] of all.entries()) {
    // The b-values of the diffusion scan are one series.
    const first = all.findIndex(({ description }) => description === series.description);
    // The chest scan is the sole series of its own study, so it starts again at 1 and does not go
    // on from the head's numbers.
    const number = series.modality === 'CT' ? 1 : first + 1;
    for (let slice = 0; slice < series.slices; slice++) {
      // The second diffusion entry goes on where the first ended: place 5, first 4 and 27 slices
      // give 28 to 54. Instance UIDs are made from description and instance, so overlapping
      // numbers would give two files the same UID.
      const instance = (place - first) * series.slices + slice + 1;
      await writeFile(join(folder, `${++done}.dcm`), sliceFile(series, number, slice, instance));
      if (done % 5 === 0) tell({ done, total });
    }
  }
  // Sent once, after the last file is on disk. It also brings the count to its end, as 282 files
  // are no multiple of 5.
  tell({ done, total, unpack: true });
}
