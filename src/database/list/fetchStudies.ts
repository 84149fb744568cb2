import { type ListedStudy, listedStudy } from './listedStudy.ts';

/** The number of the last answer that was taken. */
let answer = 0;
let known = new Map<string, ListedStudy>();
let list: ListedStudy[] = [];
/** Whether anybody has looked yet what there is: until then an empty list says nothing. */
let isRead = false;
let isAway = false;

export const isListRead = (): boolean => isRead;
/** The studies that there are can't be reached. */
export const isListAway = (): boolean => isAway;

/**
 * The studies as the main process lists them now. Those that stayed as they were are the same objects as before. One
 * answer is taken at a time.
 */
export async function fetchStudies(): Promise<ListedStudy[]> {
  try {
    return await takeNews();
  } catch (error) {
    // What was heard until then may lack its order.
    answer = 0;
    throw error;
  }
}

async function takeNews(): Promise<ListedStudy[]> {
  let order: string[] | undefined;
  let isNew = false;
  for (let more = true; more; ) {
    const news = await api.db.news(answer);
    for (const entry of news.changed) known.set(entry.studyUid, listedStudy(entry));
    order = news.uids ?? order;
    isNew ||= !!news.uids || news.changed.length > 0;
    ({ answer, more } = news);
    // A list that is still on its way isn't empty, whatever is drawn meanwhile.
    if (!more) [isRead, isAway] = [!news.unread, !!news.away];
  }
  if (!isNew) return list;
  if (order) known = new Map(order.map((uid) => [uid, known.get(uid)!]));
  list = [...known.values()];
  return list;
}
