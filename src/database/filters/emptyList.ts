/** An empty list says which filters leave it empty, and lifts them. */
import { el } from '../../kit/dom.ts';
import { savePref } from '../../kit/preferences/preferences.ts';
import { albumInForce, countWith } from '../list/content.ts';
import { drawList } from '../redraw.ts';
import { editFilters } from '../savedSearches/modes.ts';
import { state } from '../state.ts';
import { ALBUMS, type Album } from './albums.ts';
import { type ListFilters, noFilters, WHEN } from './filters.ts';

interface Narrowed {
  filters: ListFilters;
  album: Album;
}

interface Narrowing {
  name: string;
  lift(narrowed: Narrowed): Narrowed;
}

const without = (...fields: (keyof ListFilters)[]) => {
  const none = noFilters();
  const lifted = Object.fromEntries(fields.map((field) => [field, none[field]]));
  return (narrowed: Narrowed): Narrowed => ({ ...narrowed, filters: { ...narrowed.filters, ...lifted } });
};

/** The filters that are set, except the search line, which is in view. */
function narrowings({ filters, album }: Narrowed): Narrowing[] {
  const { when, from, to, mods, sex } = filters;
  const day = from || to ? 'Период' : when === 'all' ? '' : WHEN.find(([id]) => id === when)![1];
  const fields: [string, ...(keyof ListFilters)[]][] = [
    [day, 'when', 'from', 'to'],
    [mods.length ? 'Тип исследования' : '', 'mods'],
    [sex && 'Пол', 'sex'],
    [filters.name && 'Фамилия', 'name'],
    [filters.id && 'ID пациента', 'id'],
    [filters.birth && 'Дата рождения', 'birth'],
    [filters.desc && 'Описание', 'desc'],
  ];
  const set = fields.flatMap(([name, ...own]) => (name ? { name, lift: without(...own) } : []));
  const all = ALBUMS[0]!;
  return album === all ? set : [...set, { name: album.name, lift: (narrowed) => ({ ...narrowed, album: all }) }];
}

const liftAll = (now: Narrowed, which: Narrowing[]) => which.reduce((narrowed, { lift }) => lift(narrowed), now);

/** One filter if it is enough to lift it, else all of them; none if the search line finds nothing anyway. */
function toLift(now: Narrowed): Narrowing[] {
  const set = narrowings(now);
  const shows = (which: Narrowing[]) => {
    const { filters, album } = liftAll(now, which);
    return countWith(filters, album) > 0;
  };
  const single = set.find((one) => shows([one]));
  return single ? [single] : shows(set) ? set : [];
}

function apply({ filters, album }: Narrowed): void {
  editFilters();
  state.filters = filters;
  state.album = album.id;
  savePref('osr_db_when', filters.when);
  savePref('osr_db_mods', filters.mods.join(','));
  savePref('osr_album', album.id);
  drawList();
}

/** Says that nothing was found, and offers to lift the filters that are to blame. */
export function emptyListText(): (Node | string)[] {
  const now = { filters: state.filters, album: albumInForce() };
  const which = toLift(now);
  if (!which.length) return ['Ничего не найдено'];
  const names = which.flatMap(({ name }, i) => [i ? ', «' : ' «', el('span', {}, name), '»']);
  const label = el('span', {}, which.length > 1 ? 'Снять фильтры' : 'Снять фильтр');
  const lift = el('button', { type: 'button', className: 'button', onclick: () => apply(liftAll(now, which)) });
  lift.append(label, ...names);
  return [el('span', {}, 'Ничего не найдено'), lift];
}
