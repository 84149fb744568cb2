/** How layouts, the studies that they suit and the series in their viewports are named. */

import type { StandardPlane } from '../../../base/records/volumes.ts';
import { areaGroup, areaName } from '../../../dicom/recognising/bodyAreas.ts';
import type { SeriesRole } from '../../../dicom/recognising/seriesRole.ts';
import { quoted } from '../../../i18n/language.ts';
import type { DocLayout } from './docLayouts.ts';

const PLANE_SHORT: Record<StandardPlane, string> = { axial: 'акс', sagittal: 'саг', coronal: 'кор' };

/**
 * An id that is its own group stands for a whole section; another one is shown after the name of
 * its section.
 */
export function areaFull(id: string): string {
  const section = areaGroup(id);
  return section === id ? `${areaName(id)}, весь раздел` : `${areaName(section)}: ${areaName(id)}`;
}

/**
 * The area goes before the description, as in layoutFits, which ignores `desc` when an area is
 * set.
 */
export function ruleText({ mod, area, desc }: DocLayout): string {
  const studies = area ? areaFull(area) : desc ? `«${quoted(desc)}»` : 'любое исследование';
  return [mod, studies].filter(Boolean).join(' · ');
}

/**
 * T1 with `c`, `fs` and an axial plane gives "T1+C FS · акс". Without a kind, the description or a
 * dash stands in and `b`, `c` and `fs` are left out.
 */
export function roleName({ kind, desc, b, c, fs, plane }: Partial<SeriesRole>): string {
  const name = kind ? `${kind}${b ? ` b=${b}` : ''}${c ? '+C' : ''}${fs ? ' FS' : ''}` : desc || '—';
  return plane ? `${name} · ${PLANE_SHORT[plane]}` : name;
}
