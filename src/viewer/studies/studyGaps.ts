/** Tells when an open study lacks images, and remembers it for those who pass the study on. */
import type { StudyRecord } from '../../base/records/series.ts';
import type { StudyGaps } from '../../base/records/studies.ts';
import { gapsText, HOW_TO_TAKE } from '../../database/opening/gaps.ts';
import { el } from '../../kit/dom.ts';
import { hideNotice, noticeClose, showNotice } from '../../kit/status/noticeCard.ts';
import { fmtDate } from '../../kit/wording/dates.ts';
import { app } from '../display/app.ts';
import { viewerEvents } from '../display/events.ts';
import { apartInDay } from '../display/names.ts';
import { studiesInView } from '../display/openStudies.ts';

const KIND = 'gaps';
/** Nobody should read a study without having seen this. */
const SHOWN_MS = 120_000;

const gaps = new Map<string, StudyGaps>();
/** Those whose notice the doctor has put away. */
const seen = new Set<string>();
/** The study that the notice speaks of. */
let told: string | undefined;

export const gapsOf = (studyUid: string): StudyGaps | undefined => gaps.get(studyUid);

/** The study may come to lack images while it is open. */
export function followGaps(): void {
  viewerEvents.on('shownChanged', tellGaps);
  api.db.onGaps((uid, found) => {
    const study = app.studies.find((one) => one.uid === uid);
    if (study) noteGaps(study, found);
  });
}

/** Without `found` the window shows a part that the doctor chose. */
export function noteGaps({ uid }: StudyRecord, found: StudyGaps | null): void {
  seen.delete(uid);
  told = undefined;
  if (found && gapsText(found)) gaps.set(uid, found);
  else gaps.delete(uid);
  tellGaps();
}

/** Of the studies in view, each time that they come there until the doctor has put the notice away. */
function tellGaps(): void {
  const study = studiesInView().find(({ uid }) => gaps.has(uid) && !seen.has(uid));
  if (study?.uid === told) return;
  told = study?.uid;
  if (study) show(study, gaps.get(study.uid)!);
  else hideNotice(KIND);
}

function show(open: StudyRecord, found: StudyGaps): void {
  const study = el(
    'div',
    { className: 'quiet' },
    fmtDate(open.date) || 'без даты',
    ' · ',
    el('span', { className: 'no-i18n', textContent: apartInDay(open) || open.desc || '—' }),
  );
  const advice = found.refused
    ? HOW_TO_TAKE
    : 'Подключите диск, с которого открыто исследование, или загрузите его ещё раз.';
  showNotice({
    kind: KIND,
    ms: SHOWN_MS,
    content: [
      noticeClose(KIND, () => seen.add(open.uid)),
      el('b', { textContent: gapsText(found) }),
      study,
      el('div', { textContent: advice }),
    ],
  });
}
