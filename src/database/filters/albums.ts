import { memoizeLast } from '../../base/memoizeLast.ts';
import type { ListedStudy } from '../list/listedStudy.ts';

export interface Album {
  id: string;
  name: string;
  hint?: string;
  has(study: ListedStudy, today: Today): boolean;
  /** Under the default order, the study that was opened last comes first. */
  byOpened?: true;
}

/** Two moments that albums ask for, taken once for all studies. */
interface Today {
  weekAgo: number;
  began: number;
  ends: number;
}

const WEEK_MS = 7 * 86_400_000;

export const ALBUMS: readonly Album[] = [
  { id: 'all', name: 'Все исследования', has: () => true },
  {
    id: 'opened',
    name: 'Недавно открытые',
    has: ({ opened }, { weekAgo }) => opened > 0 && opened > weekAgo,
    byOpened: true,
  },
  {
    id: 'today',
    name: 'Принятые сегодня',
    has: ({ source, added }, { began, ends }) =>
      (source === 'received' || source === 'pacs') && added >= began && added < ends,
  },
  { id: 'received', name: 'С томографа', has: ({ source }) => source === 'received' },
  { id: 'pacs', name: 'Из PACS', has: ({ source }) => source === 'pacs' },
  { id: 'import', name: 'Скопированные в базу', has: ({ source }) => source === 'import' },
  { id: 'recent', name: 'Открытые с диска', has: ({ source }) => source === 'recent' },
  {
    id: 'notes',
    name: 'С заметками',
    hint: 'Исследования, где врач написал заметку или отметил ключевые снимки',
    has: ({ summary }) => !!summary && (!!summary.note || summary.keys > 0),
  },
  {
    id: 'partial',
    name: 'Пришли не полностью',
    has: ({ transfer, partialFiles, absent, refused }) =>
      Boolean(partialFiles || absent || refused) || (!!transfer && transfer.got < transfer.expected),
  },
];

export const isAlbum = (id: unknown): boolean => ALBUMS.some((album) => album.id === id);
/** An id that no album has means all studies. */
export const albumOf = (id: string): Album => ALBUMS.find((album) => album.id === id) ?? ALBUMS[0]!;

/** The beginning of a local day, 0 being today and 1 tomorrow. */
export function dayBegins(day: number): number {
  const date = new Date();
  return new Date(date.getFullYear(), date.getMonth(), date.getDate() + day).getTime();
}

const today = (): Today => ({ weekAgo: Date.now() - WEEK_MS, began: dayBegins(0), ends: dayBegins(1) });

export function studiesOf(album: Album, all: readonly ListedStudy[]): ListedStudy[] {
  const now = today();
  return all.filter((study) => album.has(study, now));
}

/** How many studies each album has. The clock matters to some, but not within a minute. */
export const countAlbums = memoizeLast((all: readonly ListedStudy[], _minute: number): number[] => {
  const now = today();
  return ALBUMS.map((album) => all.reduce((count, study) => count + Number(album.has(study, now)), 0));
});
export const minuteNow = (): number => Math.floor(Date.now() / 60_000);
