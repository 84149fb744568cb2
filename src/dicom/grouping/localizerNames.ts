/** Pictures for planning the other series, by their type and by the names that scanners and people give them. */
import type { ImageRecord } from '../../base/records/images.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import { hasRecordedName } from '../recognising/recordedName.ts';

const LOCALIZER_NAME =
  /\b(locali[sz]er|scout|survey|surview|tri[-_ ]?pilot|3[-_ ]?plane|loc)\b|локалайзер|локализатор/i;
const PLANNING_PLANE = /^(sag|sagittal|cor|coronal|ax|axial)\s+plan(ning)?$/i;
const PLANE_ONLY = /^(sag|sagittal|cor|coronal|ax|axial)$/i;
const KNOWN_EARLIER = /locali[sz]er|scout|survey|surview|tri-?pilot|\b(3[- ]?plane|loc)\b/i;

export function isLocalizer(series: SeriesRecord): boolean {
  if (series.images.some(isDiagnostic)) return false;
  if (wasLocalizer(series) || series.images.some(({ imageType }) => imageType.includes('LOCALIZER'))) return true;
  const name = series.desc.trim();
  if (isPlanningName(name)) return true;
  // A plane alone doesn't say what the series was taken for; the protocol may.
  return (!hasRecordedName(name) || PLANE_ONLY.test(name)) && isPlanningName(series.images[0]!.protocolName);
}

/** A "skeletal survey" plans nothing, neither in CT nor as radiographs, nor do slices that lie beside their scout. */
function isDiagnostic({ modality, imageType, radiograph }: ImageRecord): boolean {
  return radiograph !== undefined || (modality === 'CT' && /\\AXIAL(\\|$)/.test(imageType));
}

/** Earlier versions knew fewer names. Under those they kept a localizer whole, under others they cut it by plane. */
export function wasLocalizer({ images, desc }: SeriesRecord): boolean {
  return images[0]!.imageType.includes('LOCALIZER') || KNOWN_EARLIER.test(desc);
}

function isPlanningName(text: string): boolean {
  const name = text.replaceAll('_', ' ').trim();
  return LOCALIZER_NAME.test(name) || PLANNING_PLANE.test(name);
}
