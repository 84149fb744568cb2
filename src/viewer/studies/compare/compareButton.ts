/*
 * Handles the compare button and the choices of its menu, which meet in pickComparison. A press
 * gathers the open studies and, after a wait, the stored ones; it then starts the only candidate
 * at once, goes to the database window when there is nothing to offer, or opens the menu. During a
 * comparison a press leads straight to the menu, where it can also be ended.
 */
import { likelySamePatient } from '../../../dicom/recognising/samePatient.ts';
import { T } from '../../../i18n/language.ts';
import { openMenu } from '../../../kit/menu/dropdown.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { app } from '../../display/app.ts';
import { studyOf } from '../../display/openStudies.ts';
import { returnToStudy } from '../session/session.ts';
import { compareFromBase, compareWithStored } from './compareStored.ts';
import { compareWith, stopCompare } from './comparison.ts';
import { compareBaseItem, compareItems, compareTargets, priorStudies } from './otherStudies.ts';

/** The study that was read before stands again as it was then. */
function leaveCompare(): void {
  // Taken before stopCompare, which sets app.compare to null.
  const { studies } = app.compare ?? {};
  stopCompare();
  if (studies) returnToStudy(studies);
}

/** What a choice in any comparison menu does. */
export function pickComparison(id: string): void {
  // Only the first colon separates: 'stored:a:b' gives the kind 'stored' and the value 'a:b'.
  const [kind, ...rest] = id.split(':');
  const value = rest.join(':');
  if (kind === 'stored') void compareWithStored(value);
  else if (value === 'off') leaveCompare();
  else if (value === 'base') compareFromBase();
  else compareWith(value);
}

/** One candidate is compared at once; of several the doctor chooses. */
export async function pressCompare(button: HTMLElement): Promise<void> {
  const viewport = app.active;
  const study = studyOf(viewport?.series);
  const targets = viewport ? compareTargets(viewport) : [];
  const prior = await priorStudies(study);
  // The active viewport may have changed to another study during the wait, and then the lists
  // gathered above no longer fit.
  if (study !== studyOf(app.active?.series)) return;
  if (!app.compare) {
    if (!study) {
      showStatus(T('Сначала откройте серию, которую нужно сравнить'));
      return;
    }
    if (!targets.length && !prior.length) {
      compareFromBase();
      return;
    }
    const candidates = [
      ...targets.filter((other) => likelySamePatient(study, other)).map(({ uid }) => `compare:${uid}`),
      ...prior.map(({ studyUid }) => `stored:${studyUid}`),
    ];
    if (candidates.length === 1) {
      pickComparison(candidates[0]!);
      return;
    }
  }
  const items = viewport ? compareItems(viewport, prior) : [];
  openMenu(button, [{ header: 'Сравнить с исследованием' }, ...items, ...compareBaseItem(true)], pickComparison);
}
