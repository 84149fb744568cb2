/** While a viewer shows no study, its series column offers those that were read last. */
import { latestOnly } from '../../base/latestOnly.ts';
import type { StudyListEntry } from '../../base/records/studies.ts';
import { byId, el } from '../../kit/dom.ts';
import { fmtDate } from '../../kit/wording/dates.ts';
import { app } from '../../viewer/display/app.ts';
import { viewerEvents } from '../../viewer/display/events.ts';
import { ptName } from '../../viewer/display/names.ts';
import { monitorLink } from '../../viewer/workspace/monitors/monitorLink.ts';
import { dotted, patientName, recordedText } from '../shared/parts.ts';
import { openStored } from './openStored.ts';
import './recentStudies.css';

/** Most viewers are empty only until their study comes. */
const WAIT_MS = 400;

const requests = latestOnly();

function row({ studyUid, patientName: name, date, desc }: StudyListEntry): HTMLElement {
  return el(
    'button',
    { type: 'button', className: 'recent-study', onclick: () => void openStored(studyUid) },
    el('b', {}, patientName(ptName(name))),
    el('small', {}, ...dotted(fmtDate(date), recordedText(desc || '—'))),
  );
}

async function renderRecent(): Promise<void> {
  const isLatest = requests.begin();
  // The second window of a pair waits for the patient of the first one.
  const isWanted = () => isLatest() && !app.studies.length && !app.opening && !monitorLink.secondary;
  await new Promise((resolve) => setTimeout(resolve, WAIT_MS));
  const studies = isWanted() && (await api.db.recent());
  if (!studies || !isWanted()) return;
  const rows = studies.map(row);
  document.getElementById('recent-studies')?.remove();
  document.querySelector('#series .sc-empty')!.textContent = 'Откройте исследование в базе (⌘B) или папку (⌘O)';
  if (rows.length) byId('series').append(el('section', { id: 'recent-studies' }, el('h3', {}, 'Недавние'), ...rows));
}

export function startRecentStudies(): void {
  viewerEvents.on('columnEmptied', () => void renderRecent());
  api.db.onChanged(() => void renderRecent());
  void renderRecent();
}
