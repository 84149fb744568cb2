/** Whether the panel still shows what the doctor is reading, for whoever had to wait. */
import { keyOfStudy } from '../../dicom/recognising/samePatient.ts';
import { isOpen } from '../elements/elements.ts';
import { panelStudy } from './panelStudy.ts';
import { panel, type StudyReport } from './state.ts';

/** Of the report that the panel should show. */
export const wantedKey = () => {
  const study = panelStudy();
  return study && keyOfStudy(study);
};

/** The panel is open on this report, and the active viewport is still on its study. */
export const isAtHand = (held: StudyReport): boolean => isOpen() && panel.shown === held && wantedKey() === held.key;
