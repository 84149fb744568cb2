/** Offers to compare a study that was just opened with another one of the same patient. */

import { newestFirst } from '../../../base/newestFirst.ts';
import type { StudyRecord } from '../../../base/records/series.ts';
import type { StudyListEntry } from '../../../base/records/studies.ts';
import { el } from '../../../kit/dom.ts';
import { loadPref } from '../../../kit/preferences/preferences.ts';
import { noticeButton, noticeClose, showNotice } from '../../../kit/status/noticeCard.ts';
import { fmtDate } from '../../../kit/wording/dates.ts';
import { app } from '../../display/app.ts';
import { apartInDay } from '../../display/names.ts';
import { whileShown } from '../../display/shown.ts';
import { compareWithStored } from './compareStored.ts';
import { compareWith, OFFER } from './comparison.ts';
import { otherPatient } from './otherStudies.ts';

const SHOWN_MS = 15_000;

/** Beside the study that is read: the newest of other open ones, or one of the database. */
export function offerCompare(read: StudyRecord, prior: StudyRecord[], stored?: StudyListEntry): void {
  // The tutorial asks for other things.
  if (loadPref('osr_tutor_state', '') === 'run') return;
  const offered = stored ?? prior.toSorted(newestFirst)[0];
  if (!offered) return;
  const patient = otherPatient(read, offered);
  const compare = () => {
    if (stored) void compareWithStored(stored.studyUid);
    else compareWith((offered as StudyRecord).uid);
  };
  const study = el(
    'div',
    { className: 'quiet' },
    el('span', { textContent: fmtDate(offered.date) || 'без даты' }),
    ' · ',
    el('span', { className: 'no-i18n', textContent: apartInDay(offered) || offered.desc || '—' }),
    patient && el('span', { className: 'no-i18n', textContent: ` · ${patient}` }),
    stored && ' · в базе',
  );
  // The doctor may go on to another patient, also before the database has answered.
  const isShown = whileShown(read);
  const isThere = () => !!stored || app.studies.some(({ uid }) => uid === (offered as StudyRecord).uid);
  showNotice({
    kind: OFFER,
    ms: SHOWN_MS,
    holds: () => isShown() && isThere(),
    content: [
      noticeClose(OFFER),
      el('b', { textContent: patient ? 'С тем же ID есть исследование' : 'У пациента есть другое исследование' }),
      study,
      noticeButton(OFFER, 'Сравнить', compare, 'button primary'),
    ],
  });
}
