/**
 * A field for a day, written like every date of the program. The browser's own follows the order of its language, which
 * may be the month first, beside a list with the day first. Only its calendar is used.
 */
import './dayField.css';
import { dateOf } from '../base/typedDates.ts';
import { T } from '../i18n/language.ts';
import { el } from './dom.ts';
import { fmtDate } from './wording/dates.ts';

/** YYYY-MM-DD of a whole date that the calendar has; else nothing. */
export function dayIn(typed: string): string {
  const { y, m, d } = dateOf(typed) ?? {};
  const day = y && m && d ? `${y}-${m}-${d}` : '';
  const date = new Date(`${day}T00:00:00Z`);
  return day && !Number.isNaN(date.getTime()) && date.toISOString().startsWith(day) ? day : '';
}

export const shownDay = (day: string): string => fmtDate(day.replaceAll('-', ''));

/** Gives the field with its calendar; `dayIn` reads it. Text that is no date makes it invalid. */
export function dayField(field: HTMLInputElement): HTMLElement {
  const calendar = el('input', { type: 'date', tabIndex: -1, title: T('Календарь') });
  const check = () => {
    const isWrong = field.value.trim() !== '' && !dayIn(field.value);
    field.setCustomValidity(isWrong ? T('Дата в виде дд.мм.гггг') : '');
    return !isWrong;
  };
  field.placeholder = T('дд.мм.гггг');
  field.addEventListener('input', check);
  field.addEventListener('change', () => {
    if (check()) field.value = shownDay(dayIn(field.value));
  });
  calendar.addEventListener('pointerdown', () => {
    calendar.value = dayIn(field.value);
  });
  calendar.addEventListener('input', (event) => {
    event.stopPropagation();
    field.value = shownDay(calendar.value);
    field.dispatchEvent(new Event('input', { bubbles: true }));
  });
  const whole = el('span', { className: 'day-field' });
  field.replaceWith(whole);
  whole.append(field, calendar);
  return whole;
}
