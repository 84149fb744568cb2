/*
 * Lets MPR run in a window of its own. The series goes into a single viewport first, because
 * `orthoMpr`, called without one, finds it through `app.active`.
 */
import { app } from '../../viewer/display/app.ts';
import { setLayout } from '../../viewer/display/grid/grid.ts';
import type { ProgramEntry } from '../../viewer/launcher/programEntry.ts';
import { bestVolume } from '../../viewer/launcher/seriesChoice.ts';
import { orthoMpr } from './orthoMode.ts';

export const program: ProgramEntry = {
  name: 'MPR',
  openingText: 'MPR открывается в отдельном окне программы',
  pickSeries: (study) => bestVolume(study),
  open(series) {
    app.ownWindow = 'ortho';
    setLayout('1x1');
    app.active?.setSeries(series);
    return orthoMpr();
  },
};
