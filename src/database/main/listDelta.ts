import type { StudyListDelta, StudyListEntry } from '../../base/records/studies.ts';
import type { RequestSource } from '../../bridge/main/bridge.ts';
import type { StudyDatabase } from '../../shell/main/program.ts';

/** What a page was told of the list. */
interface Told {
  answer: number;
  /** By the study's UID, in the order of the list. */
  entries: Map<string, StudyListEntry>;
  /** Those of them that it has still to hear. */
  rest: StudyListEntry[];
}

const NOTHING: Told = { answer: 0, entries: new Map(), rest: [] };
const AT_ONCE = 1000;

/**
 * Every opened study and saved note changes the list. With tens of thousands of studies it would hold up both sides to
 * pass it anew each time, so a page is told only what is new, and of that only so much at once.
 */
export function createListDelta(studies: Pick<StudyDatabase, 'list' | 'isSynced' | 'hasOwn'>) {
  const told = new WeakMap<object, Told>();
  let last = 0;

  return async ({ window }: RequestSource, since: unknown): Promise<StudyListDelta> => {
    const before = told.get(window);
    // A page that was loaded anew, or didn't get an answer, begins again.
    let { entries, rest } = before && before.answer === since ? before : NOTHING;
    let uids: string[] | undefined;
    if (!rest.length) {
      // Entries are replaced, never changed in place.
      const list = await studies.list();
      rest = list.filter((entry) => entries.get(entry.studyUid) !== entry);
      if (!hasOrder(list, entries)) uids = list.map(({ studyUid }) => studyUid);
      entries = new Map(list.map((entry) => [entry.studyUid, entry]));
    }
    const changed = rest.slice(0, AT_ONCE);
    rest = rest.slice(AT_ONCE);
    last += 1;
    told.set(window, { answer: last, entries, rest });
    const unread = entries.size === 0 && !studies.isSynced;
    const away = entries.size === 0 && studies.hasOwn;
    const why = { ...(unread && { unread }), ...(away && { away }) };
    return { answer: last, changed, ...(uids && { uids }), more: rest.length > 0, ...why };
  };
}

function hasOrder(list: StudyListEntry[], entries: Map<string, StudyListEntry>): boolean {
  if (list.length !== entries.size) return false;
  const uids = entries.keys();
  return list.every(({ studyUid }) => studyUid === uids.next().value);
}
