/** The search over all chapters of one language. */

export interface ManualIndexEntry {
  /** The chapter's number, its title, and its text in lower case. */
  n: number;
  t: string;
  x: string;
}

export interface Match {
  entry: ManualIndexEntry;
  inTitle: boolean;
  count: number;
  snippet: string;
}

const BEFORE = 40;
const AFTER = 60;

const fold = (text: string): string => text.toLowerCase().replaceAll(/* no-i18n */ 'ё', /* no-i18n */ 'е');

function matchOf(entry: ManualIndexEntry, query: string): Match {
  const text = fold(entry.x);
  const first = text.indexOf(query);
  const around = entry.x.slice(Math.max(0, first - BEFORE), first + AFTER).replace(/[<>&]/g, '');
  return {
    entry,
    inTitle: fold(entry.t).includes(query),
    count: text.split(query).length - 1,
    snippet: first < 0 ? '' : `…${around}…`,
  };
}

/** The matching chapters, best first; null when too little has been typed to search for. */
export function searchManual(index: readonly ManualIndexEntry[], typed: string): Match[] | null {
  const query = fold(typed.trim());
  if (query.length < 2) return null;
  return index
    .map((entry) => matchOf(entry, query))
    .filter(({ inTitle, count }) => inTitle || count)
    .sort((a, b) => Number(b.inTitle) - Number(a.inTitle) || b.count - a.count || a.entry.n - b.entry.n);
}
