/** Dates and times of DICOM, as people read them. */

/** YYYYMMDD as DD.MM.YYYY; anything else stays. */
export function fmtDate(value: string | undefined | null): string {
  if (!value) return '';
  return value.length === 8 ? `${value.slice(6)}.${value.slice(4, 6)}.${value.slice(0, 4)}` : value;
}

/** HHMMSS as HH:MM. */
export function fmtTime(value: string): string {
  const [, hours, minutes] = /^(\d\d)(\d\d)/.exec(value) ?? [];
  return hours ? `${hours}:${minutes}` : '';
}

/** A local day as DICOM writes it. */
export function dicomDay(date: Date): string {
  return `${date.getFullYear()}${twoDigits(date.getMonth() + 1)}${twoDigits(date.getDate())}`;
}

/** DD.MM.YYYY and HH:MM in local time. */
export function dayAndTime(ms: number): [day: string, time: string] {
  const date = new Date(ms);
  return [fmtDate(dicomDay(date)), `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`];
}

const twoDigits = (n: number) => String(n).padStart(2, '0');
