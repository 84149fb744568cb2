/** Typing errors: a letter too many, missing, wrong, or two neighbours swapped. */

/** How many errors a typed word may hold; short words have too many neighbours. */
const allowed = (length: number) => (length >= 8 ? 2 : length >= 4 ? 1 : 0);

const FAR = 60_000;
/** Three rows of the table, used again and again: one search compares a hundred thousand words. */
let rows: [Uint16Array, Uint16Array, Uint16Array] = [new Uint16Array(0), new Uint16Array(0), new Uint16Array(0)];

/**
 * The errors between a text and every beginning of another, as far as they are `most` at most; nothing when none is.
 * The answer is good until the next call.
 */
function errorsToBeginnings(from: string, to: string, most: number): Uint16Array | undefined {
  if (rows[0].length <= to.length + 1) {
    const fresh = () => new Uint16Array(to.length + 2);
    rows = [fresh(), fresh(), fresh()];
  }
  let [before, row, next] = rows;
  for (let j = 0; j <= Math.min(to.length, most) + 1; j++) row[j] = j;
  for (let i = 1; i <= from.length; i++) {
    // More than `most` places apart there are more errors than that in any case.
    const first = Math.max(1, i - most);
    const last = Math.min(to.length, i + most);
    next[first - 1] = first === 1 ? i : FAR;
    let least = next[first - 1]!;
    for (let j = first; j <= last; j++) {
      const same = from.charCodeAt(i - 1) === to.charCodeAt(j - 1);
      let errors = Math.min(row[j]! + 1, next[j - 1]! + 1, row[j - 1]! + (same ? 0 : 1));
      if (!same && i > 1 && j > 1 && isSwapped(from, i, to, j)) errors = Math.min(errors, before[j - 2]! + 1);
      next[j] = errors;
      if (errors < least) least = errors;
    }
    next[last + 1] = FAR;
    if (least > most) return undefined;
    [before, row, next] = [row, next, before];
  }
  return row;
}

const isSwapped = (from: string, i: number, to: string, j: number) =>
  from.charCodeAt(i - 1) === to.charCodeAt(j - 2) && from.charCodeAt(i - 2) === to.charCodeAt(j - 1);

export function distance(a: string, b: string): number {
  return errorsToBeginnings(a, b, Math.max(a.length, b.length))![b.length]!;
}

/**
 * How far a typed word is from a stored one or its beginning: 2 for each error, and 1 when the stored word goes on.
 * Nothing when it holds more errors than it may.
 */
export function farness(typed: string, stored: string): number | undefined {
  const most = allowed(typed.length);
  if (most === 0 || stored.length < typed.length - most) return undefined;
  const errors = errorsToBeginnings(typed, stored, most);
  if (!errors) return undefined;
  let least: number | undefined;
  for (let end = Math.max(0, typed.length - most); end <= Math.min(stored.length, typed.length + most); end++) {
    if (errors[end]! > most) continue;
    const far = 2 * errors[end]! + Number(end < stored.length);
    if (least === undefined || far < least) least = far;
  }
  return least;
}
