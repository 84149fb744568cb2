/** Offers to compare a study that was just opened with another one of the same patient. */

import type { StudyRecord } from '../../../base/records/series.ts';
import type { StudyListEntry } from '../../../base/records/studies.ts';
import { el } from '../../../kit/dom.ts';
import { loadPref } from '../../../kit/preferences/preferences.ts';
import { hideNotice, noticeButton, noticeClose, showNotice } from '../../../kit/status/noticeCard.ts';
import { fmtDate } from '../../../kit/wording/dates.ts';
import { compareWithStored } from './compareStored.ts';
import { compareWith } from './comparison.ts';

const KIND = 'compare';
const SHOWN_MS = 15_000;

function newest(studies: readonly StudyRecord[]): StudyRecord | undefined {
  return studies.reduce<StudyRecord | undefined>(
    (best, one) => (best && best.date >= one.date ? best : one),
    undefined,
  );
}

/** The offer speaks of the study that was opened last. */
export const withdrawOffer = (): void => hideNotice(KIND);

export function offerCompare(prior: StudyRecord[], stored?: StudyListEntry): void {
  // The tutorial asks for other things.
  if (loadPref('osr_tutor_state', '') === 'run') return;
  const offered = stored ?? newest(prior);
  if (!offered) return;
  const compare = () => {
    if (stored) void compareWithStored(stored.studyUid);
    else compareWith((offered as StudyRecord).uid);
  };
  const study = el(
    'div',
    { className: 'quiet' },
    el('span', { textContent: fmtDate(offered.date) || 'без даты' }),
    ' · ',
    el('span', { className: 'no-i18n', textContent: offered.desc || '—' }),
    stored && ' · в базе',
  );
  showNotice({
    kind: KIND,
    ms: SHOWN_MS,
    content: [
      noticeClose(KIND),
      el('b', { textContent: 'У пациента есть другое исследование' }),
      study,
      noticeButton(KIND, 'Сравнить', compare, 'button primary'),
    ],
  });
}
