/** What a row shows in each column. */

import { unambiguous } from '../../i18n/language.ts';
import { esc } from '../../kit/dom.ts';
import { dayAndTime, fmtDate } from '../../kit/wording/dates.ts';
import { StudyPrograms } from '../opening/studyPrograms.ts';
import { state } from '../state.ts';
import { COLUMNS, type ColumnId } from './columns.ts';
import type { ListedStudy } from './listedStudy.ts';
import { plainName, SEXES, SOURCES } from './naming.ts';
import { isTime } from './order.ts';
import { statusOf } from './statusCell.ts';

const FOLD = unambiguous('Свернуть', 'Свернуть исследования пациента');
const OPEN_IN = 'Открыть в программе: Quillora Vurare, перфузия, MPR… (⇧Enter, правая кнопка)';

/** As it was recorded: never translated. */
const recorded = (text: string, className = '') => `<td class="no-i18n ${className}">${esc(text ?? '')}</td>`;
/**
 * The text goes in as markup, unlike in recorded(): callers must escape whatever comes from a
 * study.
 */
const own = (text: string, className = '') => `<td class="${className}">${text}</td>`;

/** The studies that are folded into the row of their first. */
const groupOf = (study: ListedStudy) => (study.live ? undefined : state.groups.get(study.patient));
/**
 * A study without a group, such as a live one, is compared with itself and so is never under a
 * head. In the patient view the groups are empty, and the same holds for each row.
 */
export const isUnderHead = (study: ListedStudy): boolean => (groupOf(study)?.[0] ?? study) !== study;

function foldButton(study: ListedStudy): string {
  // Only the head of a group offers folding: with three studies it counts 3, while the two under
  // it count 1 and get an empty span in place of the button.
  const count = isUnderHead(study) ? 1 : (groupOf(study)?.length ?? 1);
  if (count < 2) return '<span class="fold"></span>';
  const open = state.unfolded.has(study.patient);
  const hint = open ? FOLD : `Исследований пациента: ${count} — развернуть, чтобы выбрать нужное`;
  return `<button type="button" class="fold" title="${hint}" aria-label="${hint}" aria-pressed="${open}" aria-expanded="${open}">${open ? '−' : '+'}</button>`;
}

function patient(study: ListedStudy): string {
  // The recorded name is escaped and kept from translation; the words for a missing name lack the
  // no-i18n class, since they belong to the interface.
  const name = plainName(study);
  return own(`${foldButton(study)}${name ? `<b class="no-i18n">${esc(name)}</b>` : '<b>Без имени</b>'}`, 'patient');
}

function description({ desc, summary }: ListedStudy): string {
  const noted = summary && (summary.note || summary.keys);
  const mark = noted ? ' <span class="noted" title="Есть заметка или ключевые снимки">✎</span>' : '';
  return own(`<span class="no-i18n">${esc(desc || '—')}</span>${mark}`);
}

function addition({ added }: ListedStudy): string {
  // A missing, zero or non-finite time would give no sensible day. The same test makes the order
  // put such studies last.
  if (!isTime(added)) return own('—', 'less');
  const [day, time] = dayAndTime(added);
  return `<td class="less" title="${day} ${time}">${day}<span class="time"> ${time}</span></td>`;
}

/** With nothing but the viewer to choose from, a double click does. */
const openIn = ({ live, mods }: ListedStudy) =>
  live || StudyPrograms.offered(mods).length < 2
    ? ''
    : `<button type="button" class="open-in drop-btn" aria-haspopup="menu" title="${OPEN_IN}">Открыть в…</button>`;

/**
 * The Record type demands a cell for each column id, so a column added to COLUMNS doesn't compile
 * until it has one here.
 */
const CELLS: Record<ColumnId, (study: ListedStudy) => string> = {
  patientName: patient,
  patientId: ({ patientId }) => recorded(patientId),
  birth: ({ birth }) => recorded(fmtDate(birth)),
  // The sex comes from the study and may be any text. Asking for an own property keeps a value
  // such as "constructor" from finding something inherited; an unknown one leaves the cell empty.
  sex: ({ sex }) => own(Object.hasOwn(SEXES, sex) ? SEXES[sex]! : ''),
  date: ({ date }) => recorded(fmtDate(date)),
  added: addition,
  desc: description,
  mods: ({ mods }) => recorded(mods),
  nseries: ({ nseries }) => own(String(nseries), 'number'),
  count: ({ count }) => own(String(count), 'number count'),
  source: ({ source }) => own(SOURCES[source] ?? '', 'less'),
  status: (study) => own(`<div>${statusOf(study)}${openIn(study)}</div>`, 'state'),
};

/**
 * Gives the cells without the row element around them, which is left to the caller.
 */
export const rowHtml = (study: ListedStudy): string => COLUMNS.map(({ id }) => CELLS[id](study)).join('');
