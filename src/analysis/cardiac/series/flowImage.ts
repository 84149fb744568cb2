/** Telling phase-contrast images by their headers. */
import { normalOf } from '../../../base/geometry/imagePlane.ts';
import { dot } from '../../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { Vector } from '../../../base/records/points.ts';

/** The velocity encoding in cm/s, where the scanner recorded it. */
export function vencOf({ flow, sequenceName }: ImageRecord): number | undefined {
  const { geVenc = 0, siemens = '', philipsVenc = 0, venc: standard = 0 } = flow ?? {};
  if (geVenc > 0) return geVenc / 10;
  const named = Number((/_v(\d+)/i.exec(sequenceName) ?? /^v(\d+)/i.exec(siemens))?.[1]);
  return [named, philipsVenc, standard].find((venc) => venc > 0);
}

export function isFlow(image: ImageRecord | undefined): boolean {
  if (image?.modality !== 'MR') return false;
  return !!vencOf(image) || image.scanOptions.includes('VASCPC') || /PHASE CONTRAST|VELOCITY/.test(image.imageType);
}

const PATIENT_AXES: Record<string, Vector> = { rl: [1, 0, 0], ap: [0, 1, 0], fh: [0, 0, 1] };

/** Siemens names the axis along which velocity was measured, such as "fl2d1_v150ap", or "in" for through the plane. */
export function isMeasuredInPlane(image: ImageRecord): boolean {
  const [, named = ''] = /_v\d+(rl|ap|fh)/i.exec(image.sequenceName) ?? [];
  const axis = PATIENT_AXES[named.toLowerCase()];
  const normal = normalOf(image);
  return !!axis && !!normal && Math.abs(dot(axis, normal)) < 0.5;
}
