/** Starts the set of open studies and what shows them. */
import { mammoViews } from '../../dicom/recognising/standardViews.ts';
import { addCommands } from '../../kit/commands/commands.ts';
import { app } from '../display/app.ts';
import { viewerEvents } from '../display/events.ts';
import { addMode } from '../display/modes.ts';
import { studyOf } from '../display/openStudies.ts';
import { startColumn } from './column/column.ts';
import { stopCompare } from './compare/comparison.ts';
import { startCompare } from './compare/startCompare.ts';
import { hangBar, showHangBar } from './layouts/hangBar.ts';
import { openMammoLayout } from './layouts/plainStudy.ts';
import { stepPatient, stepSeries } from './stepping.ts';
import { followGaps } from './studyGaps.ts';
import { startSwitcher } from './switcher/startSwitcher.ts';

/**
 * The other studies modules are started first, then the layout bar's two listeners, the compare
 * mode and the stepping commands are added.
 */
export function startStudies(): void {
  startCompare();
  startSwitcher();
  startColumn();
  followGaps();
  viewerEvents.on('hangChanged', hangBar);
  viewerEvents.on('shownChanged', showHangBar);
  // Without an open comparison the callback does nothing, so it may be called at any time.
  addMode('compare', () => app.compare && stopCompare());
  const several = () => app.patients.length > 1;
  // This asks only for an open study. With no active viewport, or an empty one, `stepSeries`
  // itself returns without a change.
  const open = () => app.studies.length > 0;
  // Looked up at each call, because the active viewport changes while the commands stay
  // registered.
  const shownStudy = () => studyOf(app.active?.series);
  addCommands({
    mammoLayout: {
      name: 'Маммография: четыре проекции',
      // The first test comes before the second so that `mammoViews` is never handed a missing
      // study.
      enabled: () => !!shownStudy() && !!mammoViews(shownStudy()!),
      // The `!` relies on `enabled` having held for the same active viewport.
      run: () => void openMammoLayout(shownStudy()!),
    },
    prevSeries: { name: 'Предыдущая серия', icon: 'prev', enabled: open, run: () => stepSeries(-1) },
    nextSeries: { name: 'Следующая серия', icon: 'next', enabled: open, run: () => stepSeries(1) },
    prevPatient: { name: 'Предыдущий пациент', icon: 'patient-prev', enabled: several, run: () => stepPatient(-1) },
    nextPatient: { name: 'Следующий пациент', icon: 'patient-next', enabled: several, run: () => stepPatient(1) },
  });
}
