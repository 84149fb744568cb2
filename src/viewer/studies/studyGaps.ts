/** Tells when an open study lacks images, and remembers it for those who pass the study on. */
import type { StudyRecord } from '../../base/records/series.ts';
import type { StudyGaps } from '../../base/records/studies.ts';
import { gapsText, HOW_TO_TAKE } from '../../database/opening/gaps.ts';
import { el } from '../../kit/dom.ts';
import { noticeClose, showNotice } from '../../kit/status/noticeCard.ts';
import { fmtDate } from '../../kit/wording/dates.ts';
import { app } from '../display/app.ts';

const KIND = 'gaps';
/** Nobody should read a study without having seen this. */
const SHOWN_MS = 120_000;

const gaps = new Map<string, StudyGaps>();

export const gapsOf = (studyUid: string): StudyGaps | undefined => gaps.get(studyUid);

/** The study may come to lack images while it is open. */
export function followGaps(): void {
  api.db.onGaps((uid, found) => {
    const study = app.studies.find((one) => one.uid === uid);
    if (study) noteGaps(study, found);
  });
}

/** Without `found` the window shows a part that the doctor chose. */
export function noteGaps({ uid, date, desc }: StudyRecord, found: StudyGaps | null): void {
  const text = found ? gapsText(found) : '';
  if (!found || !text) {
    gaps.delete(uid);
    return;
  }
  gaps.set(uid, found);
  const study = el(
    'div',
    { className: 'quiet' },
    fmtDate(date) || 'без даты',
    ' · ',
    el('span', { className: 'no-i18n', textContent: desc || '—' }),
  );
  const advice = found.refused
    ? HOW_TO_TAKE
    : 'Подключите диск, с которого открыто исследование, или загрузите его ещё раз.';
  showNotice({
    kind: KIND,
    ms: SHOWN_MS,
    content: [noticeClose(KIND), el('b', { textContent: text }), study, el('div', { textContent: advice })],
  });
}
