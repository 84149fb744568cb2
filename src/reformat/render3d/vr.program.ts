/*
 * Enters volume rendering among the launcher's programs: `bestVolume` picks the study's series,
 * and `View3d` shows it as "vr".
 */
import type { ProgramEntry } from '../../viewer/launcher/programEntry.ts';
import { bestVolume } from '../../viewer/launcher/seriesChoice.ts';
import { View3d } from './view3d.ts';

export const program: ProgramEntry = {
  name: 'Объёмный рендеринг',
  pickSeries: (study) => bestVolume(study),
  open: (series) => View3d.open(series, 'vr'),
};
