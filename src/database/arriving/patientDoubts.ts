/** Asks about a study that came again with a patient who may be the same, corrected, or somebody else. */
import type { PatientDoubt, Person } from '../../base/records/studies.ts';
import { recorded } from '../../i18n/language.ts';
import { el } from '../../kit/dom.ts';
import { hideNotice, noticeButton, noticeClose, showNotice } from '../../kit/status/noticeCard.ts';
import { showStatus } from '../../kit/status/status.ts';
import { fmtDate } from '../../kit/wording/dates.ts';

const KIND = 'doubt';
/** Until the doctor has time for it. */
const SHOWN_MS = 30 * 60_000;

/** Put away in this window; the next start of the program asks again. */
const seen = new Set<string>();

const REFUSED = {
  open: 'Закройте это исследование в окне просмотра и ответьте ещё раз',
  'worked on': 'Вы уже работали с этим исследованием, поэтому в списке остались оба. Лишнее можно удалить.',
};

/**
 * Runs of spaces and carets become one space: "IVANOV^IVAN^" is shown as "IVANOV IVAN". An empty
 * name becomes a dash, while an empty date or number is left out together with its separator.
 */
const personText = ({ patientName, birth, patientId }: Person) =>
  el('b', {
    className: 'no-i18n',
    textContent: recorded(
      [patientName.replace(/[\s^]+/g, ' ').trim() || '—', fmtDate(birth), patientId].filter(Boolean).join(' · '),
    ),
  });

function ask({ studyUid, was, now }: PatientDoubt): void {
  const settle = (isCorrected: boolean) => async () => {
    // Marked before the request goes out: a database change during the wait also runs `askNext`,
    // which would otherwise show this doubt again.
    seen.add(studyUid);
    const outcome = await api.db.settleDoubt(studyUid, isCorrected);
    if (outcome) showStatus(outcome === 'settled' ? '' : REFUSED[outcome]);
    // The answer was not accepted because the study is open, so the mark is taken back and the
    // doubt can be asked again. After the other refusal it stays marked.
    if (outcome === 'open') seen.delete(studyUid);
    await askNext();
  };
  showNotice({
    kind: KIND,
    ms: SHOWN_MS,
    givesWay: true,
    content: [
      noticeClose(KIND, () => seen.add(studyUid)),
      el(
        'div',
        {},
        el('span', {}, 'Исследование пришло снова с другими данными пациента:'),
        ' ',
        personText(was),
        ' → ',
        personText(now),
      ),
      noticeButton(KIND, 'Данные исправлены', settle(true)),
      ' ',
      noticeButton(KIND, 'Это разные люди', settle(false)),
    ],
  });
}

/**
 * Shows the first doubt not yet seen, or hides the card when none is left. One card at a time is
 * enough, since each answer ends by calling this again.
 */
async function askNext(): Promise<void> {
  const [doubt] = (await api.db.doubts()).filter(({ studyUid }) => !seen.has(studyUid));
  if (doubt) ask(doubt);
  else hideNotice(KIND);
}

export function askPatientDoubts(): void {
  api.db.onChanged(() => void askNext());
  void askNext();
}
