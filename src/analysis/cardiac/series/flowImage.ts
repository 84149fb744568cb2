/** Telling phase-contrast images by their headers. */
import type { ImageRecord } from '../../../base/records/images.ts';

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
