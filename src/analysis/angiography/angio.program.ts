/*
 * Tells the launcher how to recognise, offer and open the multiphase angiography program. One
 * test, `isAngio`, decides for recognition, for offers on subtractions and for the choice of a
 * series from a study. The offer only asks for a program window; the tool itself starts through
 * `open`.
 */
import { app } from '../../viewer/display/app.ts';
import type { AnalysisItem, ProgramEntry } from '../../viewer/launcher/programEntry.ts';
import { openProgramWindow } from '../../viewer/launcher/programWindow.ts';
import { bestSeries } from '../../viewer/launcher/seriesChoice.ts';
import { isAngio } from './recognise.ts';

const NAME = 'Многофазная ангиография';

const OFFER: AnalysisItem = {
  id: 'angio',
  icon: 'angio',
  name: NAME,
  title: 'MIP каждой фазы со временем, 3D по фазам, сравнение фаз, MIP по всем фазам и время прихода контраста',
  rec: true,
  // The id equals this file's name without its suffix, the key under which the build lists the
  // entry.
  run: (_, series) => openProgramWindow('angio', series),
};

export const program: ProgramEntry = {
  name: NAME,
  recognises: { angiography: isAngio },
  offers: {
    angiography: () => (app.tool === 'angio' ? [] : [OFFER]),
    // A new window could not open a subtraction that is not saved yet.
    subtraction: (series) => (app.tool !== 'angio' && !series.subPreview && isAngio(series) ? [OFFER] : []),
  },
  pickSeries: (study) => bestSeries(study, isAngio),
  // Imported here, so that the tool's code is loaded only on opening.
  open: async (series) => (await import('./angioTool.ts')).openAngioTool(series),
};
