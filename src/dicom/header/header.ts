/** The header of a file as an `ImageRecord` without pixels. */

import type { DataSet } from 'dicom-parser';
import { type ImageRecord, UNKNOWN_UID } from '../../base/records/images.ts';
import { descriptionOf, dicomText, patientNameOf } from '../file/dicomText.ts';
import { binary, integer, items, num, numAny, rescaleNumber, text, texts } from '../file/fields.ts';
import { COMPRESSED, IMPLICIT, UNCOMPRESSED } from '../file/syntaxes.ts';
import { diffusionMap } from './diffusionMaps.ts';
import { tesla } from './fieldStrength.ts';
import { isSegmentation, typeBeforeCompression } from './imageTypes.ts';
import { placeOf, spacingOf } from './placement.ts';
import {
  bValueOf,
  flowTags,
  gainOf,
  geMrComponent,
  gePulseSequenceName,
  isGe,
  philipsScaleSlope,
} from './privateFields.ts';
import { quantitativeKind, quantitativeMapping } from './quantityMaps.ts';
import { radiographInfo } from './radiograph.ts';
import { isScreenOrDocument } from './screens.ts';
import { seriesClock } from './seriesClock.ts';
import { xrayDisplayOptions } from './xrayDisplay.ts';

/** This program's name in the head of the files that it writes. */
const OWN_IMPLEMENTATION = 'QUILLORA';
/**
 * The Real World Value Mapping Sequence, whose items turn stored values into quantities with a
 * unit.
 */
const REAL_WORLD_VALUES = 'x00409096';

/**
 * Reads the plain fields first and then corrects the record in place. The order matters: the steps
 * below read the type, flags and window that earlier ones left behind. The size of the image comes
 * from the caller and is not read from the header here.
 */
export function readHeader(ds: DataSet, filePath: string, rows: number, cols: number): ImageRecord {
  const record = readFields(ds, filePath, rows, cols);
  // An image already known as a quantitative map keeps its type. Otherwise a losslessly compressed
  // DERIVED\SECONDARY without description or sources could become ORIGINAL\PRIMARY here.
  if (!quantitativeKind(record)) record.imageType = typeBeforeCompression(ds, record);
  // What the series name tells is laid over the defaults of readFields. It has to come before the
  // type is looked at, because the type has the last word.
  Object.assign(record, diffusionMap(record.seriesDesc));
  // May set the ADC flags and bring the slope and window to another scale, so it runs before
  // either is judged below.
  markOwnMaps(record, ds);
  // Whole values are compared, so EADC is not mistaken for ADC.
  const types = record.imageType.split('\\');
  if (types.includes('EADC')) Object.assign(record, { isEadc: true, isAdc: false });
  // Philips names its maps after the images that they were made from.
  else if (types.includes('ADC') && !record.isEadc) record.isAdc = true;
  // Asked a second time, since the type and the flags may have changed after the first answer.
  record.quantKind = quantitativeKind(record);
  record.quantMap = quantitativeMapping(items(ds, REAL_WORLD_VALUES), record.quantKind, ds);
  // A missing width counts as 0 and so as no window. With a mapping the window of the file doesn't
  // apply either, as it was meant for the values of the rescale.
  record.windowFromFile = (record.windowWidth ?? 0) > 0 && record.windowCenter !== undefined && !record.quantMap;
  // Comes after the general rule for the window because a radiograph may overrule it.
  readXrayDisplay(record, ds);
  if (isScreenOrDocument((tag) => text(ds, tag))) record.mayShowName = true;
  return record;
}

/**
 * Fallbacks with || also replace 0 and empty text: 0 frames become 1. Those with ?? replace a
 * missing value and let a 0 that was read stand, as for the intercept. The map flags and the
 * quantitative kind start out empty here, and readHeader settles them.
 */
function readFields(ds: DataSet, filePath: string, rows: number, cols: number): ImageRecord {
  // Without a stated syntax the file counts as implicit, the default of DICOM, and is then judged
  // as supported or not by that.
  const transferSyntax = text(ds, 'x00020010') || IMPLICIT;
  const sopClass = text(ds, 'x00080016');
  const modality = text(ds, 'x00080060');
  const manufacturer = text(ds, 'x00080070');
  // The maker's private MR elements are consulted just for its own MR images; for others the
  // component stays undefined.
  const ge = modality === 'MR' && isGe(manufacturer);
  const field = num(ds, 'x00180087');
  // Padding has the signedness of the pixels. The same 16 bits are 63536 as US but -2000 as SS,
  // and with the wrong one no pixel would equal the padding.
  const paddingVr = binary(ds, 'x00280103', 'US') === 1 ? 'SS' : 'US';
  return {
    filePath,
    frameIndex: 0,
    frames: integer(ds, 'x00280008') || 1,
    sopClass,
    sopUid: text(ds, 'x00080018'),
    acquisitionUid: text(ds, 'x00080017'),
    transferSyntax,
    supported:
      !isSegmentation({ sopClass, modality }) && (UNCOMPRESSED.has(transferSyntax) || COMPRESSED.has(transferSyntax)),

    patientName: patientNameOf(ds),
    patientBirth: text(ds, 'x00100030'),
    patientSex: text(ds, 'x00100040'),
    patientAge: text(ds, 'x00101010'),
    patientId: dicomText(ds, 'x00100020'),
    patientSize: num(ds, 'x00101020'),
    patientWeight: num(ds, 'x00101030'),
    accession: dicomText(ds, 'x00080050'),

    studyUid: text(ds, 'x0020000d') || UNKNOWN_UID,
    studyDate: text(ds, 'x00080020'),
    studyTime: text(ds, 'x00080030'),
    studyDesc: descriptionOf(ds, 'x00081030'),
    institution: dicomText(ds, 'x00080080'),

    seriesUid: text(ds, 'x0020000e') || UNKNOWN_UID,
    seriesDesc: descriptionOf(ds, 'x0008103e'),
    seriesNumber: integer(ds, 'x00200011') ?? 0,
    seriesClock: seriesClock(ds),
    protocolName: dicomText(ds, 'x00181030'),
    modality,
    manufacturer,
    model: text(ds, 'x00081090'),
    imageType: text(ds, 'x00080008').toUpperCase(),
    frameOfReference: text(ds, 'x00200052'),
    bodyPart: text(ds, 'x00180015').toUpperCase(),
    instanceNumber: integer(ds, 'x00200013') ?? 0,
    acquisitionNumber: integer(ds, 'x00200012'),
    contrastAgent: dicomText(ds, 'x00180010'),
    contrastPhase: text(ds, 'x00189344'),
    coil: text(ds, 'x00181250'),

    rows,
    cols,
    ...placeOf(ds),
    ...spacingOf(ds),
    sliceThickness: num(ds, 'x00180050'),
    spacingBetween: num(ds, 'x00180088'),
    sliceLocation: num(ds, 'x00201041'),

    photometric: text(ds, 'x00280004') || 'MONOCHROME2',
    samples: binary(ds, 'x00280002', 'US') || 1,
    bitsStored: binary(ds, 'x00280101', 'US') || undefined,
    slope: rescaleNumber(ds, 'x00281053') ?? 1,
    intercept: rescaleNumber(ds, 'x00281052') ?? 0,
    rescaleType: text(ds, 'x00281054'),
    windowCenter: num(ds, 'x00281050'),
    windowWidth: num(ds, 'x00281051'),
    windowFromFile: false,
    padding: binary(ds, 'x00280120', paddingVr),
    paddingLimit: binary(ds, 'x00280121', paddingVr),

    sequenceName: text(ds, 'x00180024'),
    pulseSequenceName: dicomText(ds, 'x00189005') || (ge ? gePulseSequenceName(ds) : ''),
    scanningSequence: text(ds, 'x00180020'),
    sequenceVariant: text(ds, 'x00180021'),
    scanOptions: text(ds, 'x00180022'),
    mrAcqType: text(ds, 'x00180023'),
    angioFlag: text(ds, 'x00180025').toUpperCase(),
    echoPulse: text(ds, 'x00189008'),
    echoPlanar: text(ds, 'x00189018'),
    spectralSuppression: text(ds, 'x00189025'),
    spectralExcitation: text(ds, 'x00189026'),
    repetitionTime: num(ds, 'x00180080'),
    echoTime: num(ds, 'x00180081'),
    inversionTime: num(ds, 'x00180082'),
    averages: num(ds, 'x00180083'),
    imagingFrequency: num(ds, 'x00180084'),
    echoNumber: integer(ds, 'x00180086'),
    field: field && tesla(field),
    echoTrain: integer(ds, 'x00180091'),
    bandwidth: num(ds, 'x00180095'),
    triggerTime: num(ds, 'x00181060'),
    nominalInterval: num(ds, 'x00181062'),
    heartRate: num(ds, 'x00181088'),
    acqMatrix: [0, 1, 2, 3].flatMap((i) => binary(ds, 'x00181310', 'US', i) || []),
    flipAngle: num(ds, 'x00181314'),
    patientPosition: text(ds, 'x00185100'),
    temporalPosition: integer(ds, 'x00200100'),
    acquisitionTime: num(ds, 'x00080032'),
    bValue: bValueOf(ds),
    complexComponent: text(ds, 'x00089208'),
    geComponent: ge ? geMrComponent(ds) : undefined,
    gain: gainOf(ds),
    scaleSlope: philipsScaleSlope(ds),
    flow: flowTags(ds),

    kvp: num(ds, 'x00180060'),
    tubeCurrent: num(ds, 'x00181151'),
    mAs: num(ds, 'x00181152'),
    kernel: texts(ds, 'x00181210').join(' '),
    ctdiVol: numAny(ds, 'x00189345', 'FD'),
    cardiacPct: numAny(ds, 'x00209241', 'FL'),

    isAdc: false,
    isEadc: false,
    quantKind: '',
    axialCopyDigest: '',
    min: 0,
    max: 0,
  };
}

/** A saved map names its program within brackets, in the words of whichever language it was computed in. */
const OWN_NAME = /\([^()]*Quillora[^()]*\)/i;

/** Maps that this program saved, among them those of earlier versions. */
function markOwnMaps(record: ImageRecord, ds: DataSet): void {
  // Either sign is enough: the exact implementation name in the file's head, or the program's name
  // between brackets in the series description. A description that has the name without brackets
  // doesn't count.
  const own = text(ds, 'x00020013') === OWN_IMPLEMENTATION || OWN_NAME.test(record.seriesDesc);
  if (!own) return;
  // Type and unit must both match in full. The type is still the one in the file, because
  // typeBeforeCompression leaves alone whatever has ADC in its third value.
  if (record.imageType === 'DERIVED\\SECONDARY\\ADC' && record.rescaleType === '10-6 mm2/s') {
    record.isAdc = true;
    record.adcCalculated = true;
    // Earlier versions wrote 0 where no coefficient could be found, without saying so.
    record.padding ??= 0;
  }
  // Such a map holds thousandths that no rescale has converted yet. If the slope or intercept
  // already does something, the values stay as they are, so that they aren't scaled twice.
  const thousandths = record.rescaleType === 'x1000' && record.slope === 1 && record.intercept === 0;
  if (record.imageType === 'DERIVED\\SECONDARY\\EADC' && thousandths) {
    // A stored 450 now reads as 0.45. The window is in rescaled units and must shrink with it:
    // centre 500 and width 1000 become 0.5 and 1.
    record.slope = 0.001;
    // Dividing a missing centre would give NaN, which readHeader would take for a centre that is
    // present.
    if (record.windowCenter !== undefined) record.windowCenter /= 1000;
    if (record.windowWidth !== undefined) record.windowWidth /= 1000;
    // As for the ADC maps, 0 marks a pixel without a result, unless the file states a padding
    // itself.
    record.padding ??= 0;
  }
}

/** A radiograph starts with the first of its own windows; a table in the first place rules the windows out. */
function readXrayDisplay(record: ImageRecord, ds: DataSet): void {
  record.radiograph = radiographInfo(ds, record);
  // For anything but a radiograph for presentation with one sample per pixel, the window stays as
  // readHeader judged it.
  if (!record.radiograph || record.radiograph.forProcessing || record.samples !== 1) return;
  record.xrayDisplayOptions = xrayDisplayOptions(ds, record);
  const [first] = record.xrayDisplayOptions;
  // Replaces the earlier verdict in both directions: with an empty list, or a table in first
  // place, windowFromFile becomes false even if the header has a centre and a width.
  record.windowFromFile = first !== undefined && 'fn' in first;
  // The flag is true just when there is a first entry, which the compiler can't follow through the
  // field; hence the assertions.
  if (record.windowFromFile) Object.assign(record, { windowCenter: first!.center, windowWidth: first!.width });
}
