/** Tells whether two axial images may belong to blocks of one scan. */

import { hasPatientPlane, normalOf } from '../../../base/geometry/imagePlane.ts';
import { type ImageRecord, UNKNOWN_UID } from '../../../base/records/images.ts';
import { isOriginal } from '../../../dicom/header/imageTypes.ts';
import { recordedSeriesName } from '../../display/names.ts';
import { blockName } from './blockNames.ts';

const COMPUTED = /LOCALIZER|PROJECTION|MIP|DIFFUSION|PERFUSION|SUBTRACT|MOSAIC|ANGIO|VELOCITY/;

/** One plain slice as it was scanned, at most 45° from axial. */
function isAxialSlice(image: ImageRecord): boolean {
  const { imageType, mrAcqType, rows, cols } = image;
  const moments = [image.bValue, image.temporalPosition, image.triggerTime, image.cardiacPct];
  return (
    image.modality === 'MR' &&
    !!image.frameOfReference &&
    image.seriesUid !== UNKNOWN_UID &&
    image.samples === 1 &&
    image.frames === 1 &&
    !image.enhanced &&
    !image.isAdc &&
    moments.every((moment) => moment === undefined) &&
    (!mrAcqType || mrAcqType === '2D') &&
    isOriginal(image) &&
    !COMPUTED.test(imageType) &&
    rows > 1 &&
    cols > 1 &&
    hasPatientPlane(image) &&
    Math.abs(normalOf(image)![2]) >= Math.SQRT1_2
  );
}

/**
 * Empty for an image that is no such slice. The settings of the scan count as well: echoes, regions and fat
 * suppression often share a name.
 */
export function axialBlockKey(image: ImageRecord, withFrame = true): string {
  const name = isAxialSlice(image) ? blockName(recordedSeriesName(image)) : '';
  if (!name) return '';
  return JSON.stringify([
    name,
    blockName(image.protocolName),
    image.bodyPart,
    image.patientPosition,
    withFrame && image.frameOfReference,
    image.pulseSequenceName,
    image.sequenceName,
    image.imageType,
    image.mrAcqType,
    image.scanningSequence,
    image.sequenceVariant,
    image.scanOptions,
    image.contrastAgent,
    image.echoTime,
    image.repetitionTime,
    image.inversionTime,
    image.flipAngle,
    image.rows,
    image.cols,
    image.rowSpacing,
    image.colSpacing,
    image.sliceThickness,
  ]);
}
