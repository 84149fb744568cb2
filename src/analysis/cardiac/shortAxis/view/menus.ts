/** Drawings and menu rows that several parts of the window share. */
import { el } from '../../../../kit/dom.ts';
import { lineDrawing } from '../../../../kit/menu/pictures.ts';

/** On a square of 24 units. */
export const ICONS = {
  ring: '<circle cx="10" cy="12" r="5"/><path d="M15 3c4.5 5 4.5 13 0 18"/>',
  pencil: '<path d="m4 20 1-4L16 5l3 3L8 19zM14 7l3 3"/>',
  click:
    '<path d="m6 17 3-8m3-1 5 3"/><circle cx="5" cy="19" r="2"/><circle cx="10" cy="7" r="2"/><circle cx="19" cy="12" r="2"/>',
  drag: '<path d="M3 20c5 0 5-8 9-8s4 8 9 8M12 9V3M9.5 5.5 12 3l2.5 2.5"/>',
  thresh: '<path d="M12 3c4 5 6 8 6 11.5a6 6 0 0 1-12 0C6 11 8 8 12 3ZM6 14h12"/>',
  brightness: '<circle cx="12" cy="12" r="8.5"/><path d="M12 3.5a8.5 8.5 0 0 1 0 17z" fill="currentColor"/>',
  pan: '<path d="M12 3v18M3 12h18M9.5 5.5 12 3l2.5 2.5M9.5 18.5 12 21l2.5-2.5M5.5 9.5 3 12l2.5 2.5M18.5 9.5 21 12l-2.5 2.5"/>',
  zoom: '<circle cx="10.5" cy="10.5" r="6.5"/><path d="m15.5 15.5 5 5M8 10.5h5M10.5 8v5"/>',
  phase: '<path d="M2 13h5l2-7 4 13 2-6h7"/>',
  remote: '<circle cx="12" cy="12" r="7"/><circle cx="12" cy="12" r="1"/>',
  exclude: '<circle cx="12" cy="12" r="8" stroke-dasharray="3 3"/><path d="m9 9 6 6m0-6-6 6"/>',
  core: '<circle cx="12" cy="12" r="8"/><circle cx="12" cy="12" r="3" fill="currentColor"/>',
  play: '<path d="M7 4.5v15L19 12z"/>',
  pause: '<path d="M8 5v14M16 5v14"/>',
  up: '<path d="m6 15 6-6 6 6"/>',
  down: '<path d="m6 9 6 6 6-6"/>',
  left: '<path d="m15 6-6 6 6 6"/>',
  right: '<path d="m9 6 6 6-6 6"/>',
  enlarge: '<path d="M4 9V4h5M15 4h5v5M20 15v5h-5M9 20H4v-5"/>',
  remove: '<path d="M4 7h16M9 7V4h6v3M6 7l1 13h10l1-13"/>',
  again: '<path d="M19 5v5h-5M18.5 9.5a8 8 0 1 0 1 5"/>',
  tiles: '<path d="M4 4h7v7H4zM13 4h7v7h-7zM4 13h7v7H4zM13 13h7v7h-7z"/>',
  count: '<path d="m5 13 4 4L19 7"/>',
  skip: '<circle cx="12" cy="12" r="8"/><path d="m6.5 17.5 11-11"/>',
  diastole: '<circle cx="12" cy="12" r="9"/><circle cx="12" cy="12" r="6.5"/>',
  systole: '<circle cx="12" cy="12" r="7.5"/><circle cx="12" cy="12" r="3"/>',
  column: '<path d="M9 3h6v18H9zM9 9h6M9 15h6"/>',
  row: '<path d="M3 9h18v6H3zM9 9v6M15 9v6"/>',
  image: '<path d="M6 6h12v12H6z"/>',
};

/**
 * Parses the markup in a throwaway span and returns its first element. Each call makes a new node,
 * so the same icon can stand in several places at once; a single node would move from one to the
 * next. The argument is inserted as markup, so it must be shapes such as those in ICONS and never
 * plain text.
 */
export const drawing = (shapes: string): Element => el('span', { innerHTML: lineDrawing(shapes) }).firstElementChild!;

/**
 * `as const` keeps each id as a literal type, so code that takes these ids can be checked against
 * them. The row menu of the grid starts the 'slice' task directly, without this list.
 */
export const RUN_ITEMS = [
  { id: 'edes', name: 'Только диастола и систола (быстрее)', icon: ICONS.phase },
  { id: 'phase', name: 'Текущая фаза', icon: ICONS.column },
  { id: 'slice', name: 'Текущий срез во всех фазах', icon: ICONS.row },
  { id: 'image', name: 'Текущее изображение', icon: ICONS.image },
  { id: 'all', name: 'Весь стек: все срезы и фазы', icon: ICONS.tiles },
] as const;

/**
 * The phase header of the grid casts the chosen id to PhaseChoice and hands it to setPhase
 * together with the column's phase. The cast silences the compiler there, so a renamed id has to
 * be changed in both places.
 */
export const PHASE_ITEMS = [
  { id: 'ed', name: 'Диастола — эта фаза', icon: ICONS.diastole },
  { id: 'es', name: 'Систола — эта фаза', icon: ICONS.systole },
  { id: 'rved', name: 'Диастола только ПЖ', icon: ICONS.diastole },
  { id: 'rves', name: 'Систола только ПЖ', icon: ICONS.systole },
  { id: 'auto', name: 'Выбрать фазы автоматически', icon: ICONS.again },
] as const;

/**
 * The row names what a click will do, which is the opposite of the present state: a counted slice
 * offers to stop counting. It has no id or disabled flag of its own; the grid adds both, and the
 * id there is the row's position in the menu.
 */
export const countItem = (counts: boolean) =>
  counts
    ? { name: 'Не считать срез в этой фазе', icon: ICONS.skip }
    : { name: 'Считать срез в этой фазе', icon: ICONS.count };
