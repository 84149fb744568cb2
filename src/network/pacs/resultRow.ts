/** One found study: what it is, how it stands here, and its button or its progress. */
import type { RetrieveProgress } from '../../base/records/network.ts';
import { Database } from '../../database/database.ts';
import type { ListedStudy } from '../../database/list/listedStudy.ts';
import { plainName } from '../../database/list/naming.ts';
import { PatientSearch } from '../../database/search/patientSearch.ts';
import { T } from '../../i18n/language.ts';
import { el } from '../../kit/dom.ts';
import { fillLine, line } from '../../kit/progress/line.ts';
import { fmtDate } from '../../kit/wording/dates.ts';
import { nodeName } from '../shared/pacsNodes.ts';
import { dotted, patientName, recordedText, remarkLine, showRemark } from '../shared/parts.ts';
import { copyRemark, type FoundStudy } from './foundStudies.ts';
import { loadedOf, retrievals } from './retrievals.ts';

/**
 * What a row asks of the list it stands in. `copy` is a function because the row calls it anew at
 * every `drawState`, so it sees the database as it is then.
 */
export interface RowSetting {
  /** The database's copy of the study. */
  copy(): ListedStudy | undefined;
  /**
   * Puts the names of the nodes in `study.also` at the head of the small line.
   */
  withNodes: boolean;
  /** Absent while one patient's studies are shown. */
  showPatient?(): void;
  /**
   * Called whatever the button says at the time: stop, open or load. The row passes no hint of
   * which it was, so the receiver has to decide from the present state.
   */
  press(): void;
}

/**
 * The element is built once; the two methods only change its count, remark, button and bar.
 * Heading and details stay as they were at creation, so a change in them needs a new row.
 */
export interface ResultRow {
  element: HTMLElement;
  /** Draws what may change while the row is listed. */
  drawState(): void;
  /**
   * The cheaper of the two, for each notice of progress. It leaves the row untouched unless the
   * study is in `retrievals.pending` and the database has a status for it.
   */
  drawProgress(): void;
}

/**
 * Gives one of three forms: the bare name while one patient's studies are shown, a span whose
 * title tells why no search is possible when the study yields no patient key, or else a button
 * that opens the patient's studies.
 */
function patientPart(study: FoundStudy, showPatient: RowSetting['showPatient']): HTMLElement {
  const name = patientName(study.patient);
  if (!showPatient) return name;
  if (!PatientSearch.key(study)) return el('span', { title: PatientSearch.unavailable }, name);
  const title = 'Исследования пациента';
  const ariaLabel = `${title} · ${plainName({ patientName: study.patient }) || T('Без имени')}`;
  return el('button', { type: 'button', className: 'link', title, ariaLabel, onclick: showPatient }, name);
}

/**
 * Optional parts come out falsy when their field is empty, while a missing date is said in words.
 * The time needs four leading digits: '093015' becomes '09:30', and '9:30' is left out.
 */
function heading(study: FoundStudy, { showPatient }: RowSetting): (Node | string)[] {
  const { birth, patientId, date, time } = study;
  return dotted(
    el('b', {}, patientPart(study, showPatient)),
    birth && `${T('Рожд.')} ${fmtDate(birth)}`,
    patientId && recordedText(patientId),
    fmtDate(date) || 'без даты',
    /^\d{4}/.test(time) && `${time.slice(0, 2)}:${time.slice(2, 4)}`,
  );
}

function details({ also, desc, modalities, series }: FoundStudy, { withNodes }: RowSetting): (Node | string)[] {
  return dotted(
    withNodes && recordedText(also.map(nodeName).join(', ')),
    recordedText(desc || '—'),
    modalities,
    series && `серий: ${series}`,
  );
}

/**
 * The notice of a repeated request holds only while the count still stands where the first round
 * ended. With 150 completed and 50 remaining it is shown at 150 images; at 151 the text falls back
 * to the number of errors, or to nothing.
 */
function progressText(progress: RetrieveProgress | null | undefined, got: number): string {
  if (progress?.again && got === progress.completed)
    return `Пришло ${progress.completed}, запрашиваю недостающие ${progress.remaining}…`;
  return progress?.failed ? `ошибок: ${progress.failed}` : '';
}

export function resultRow(study: FoundStudy, setting: RowSetting): ResultRow {
  const { studyUid, images } = study;
  const count = el('span', { className: 'pq-count' });
  const remark = remarkLine();
  const action = el('button', { type: 'button', className: 'button' });
  // The second press of a double click would stop what the first has begun.
  action.onclick = ({ detail }) => detail < 2 && setting.press();
  const percent = el('span');
  const bar = el('div', { className: 'pq-progress', role: 'progressbar', ariaLabel: 'Загрузка' });
  const text = el('div', {}, ...heading(study, setting), el('small', {}, ...details(study, setting), count), remark);
  const element = el('div', { className: 'net-row' }, text, action, bar);
  element.dataset.uid = studyUid;

  // Draws over what `drawState` has set, so it must run after it and not before.
  function drawProgress(): void {
    const status = Database.pacsStatus(studyUid);
    if (!status || !retrievals.pending.has(studyUid)) return;
    const { got, total } = status;
    const progress = retrievals.pending.get(studyUid);
    // The bar is filled once per showing. Later notices find it visible and only move the line, so
    // the element in it is not replaced at each image. Setting `innerHTML` drops the old contents,
    // which is why `percent` is appended again.
    if (bar.hidden) {
      bar.innerHTML = line();
      bar.append(percent);
    }
    action.textContent = 'Остановить';
    bar.hidden = false;
    // Without a total there is no share to show, hence null. More images than announced stay at
    // the end of the line: 210 of 200 gives 100.
    fillLine(bar.firstElementChild!, total ? Math.min(100, (100 * got) / total) : null);
    bar.ariaValueNow = status.percent ? String(Number.parseInt(status.percent, 10)) : null;
    percent.textContent = status.percent;
    const numbers = total ? `${got} из ${total}` : `${got} изобр.`;
    // The waiting text lasts until the PACS has sent its first word or an image has come,
    // whichever is sooner.
    count.textContent = ` · ${T(progress || got ? numbers : 'Запрашиваю у PACS…')}`;
    showRemark(remark, progressText(progress, got));
  }

  // Draws the resting state first and then lets `drawProgress` cover it if a retrieval is running.
  function drawState(): void {
    const copy = setting.copy();
    const inDatabase = copy && copyRemark(study, copy);
    const loaded = loadedOf(study);
    const error = retrievals.errors.get(studyUid);
    // An error of the last retrieval outweighs what was fetched, and that outweighs the database's
    // copy.
    const said = error ? { text: error, tone: 'error' as const } : (loaded ?? inDatabase);
    showRemark(remark, said?.text ?? '', said?.tone);
    count.textContent = images ? ` · ${T(`${images} изобр.`)}` : '';
    const isRunning = retrievals.pending.has(studyUid);
    // A copy that is not whole still offers loading, so that the rest can be fetched.
    action.textContent = isRunning ? 'Остановить' : loaded || inDatabase?.isWhole ? 'Открыть' : 'Загрузить';
    // Hiding comes first: it ends the bar of a finished retrieval, and makes `drawProgress` build
    // a new line for a running one.
    bar.hidden = true;
    drawProgress();
  }

  // The bar is created visible, so this first call is also what hides it.
  drawState();
  return { element, drawState, drawProgress };
}
