/** A study's date as YYYYMMDD and its time as HHMMSS; either may be missing. */
interface Dated {
  date: string;
  time: string;
}

const momentOf = ({ date, time }: Dated): string => (date ? date + (time || '') : '');

/** A patient may be scanned again on the same day. Studies without a date come last. */
export const newestFirst = (a: Dated, b: Dated): number => momentOf(b).localeCompare(momentOf(a));
