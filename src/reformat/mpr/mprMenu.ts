/** The menu of everything about planes and volumes of the active viewport's series. */
import type { SlabSetting } from '../../base/records/volumes.ts';
import { commandOf, keyOf, runCommand } from '../../kit/commands/commands.ts';
import { type IconName, iconPath } from '../../kit/look/icons.ts';
import { openMenu } from '../../kit/menu/dropdown.ts';
import type { MenuEntry, MenuItem } from '../../kit/menu/menuItems.ts';
import { app } from '../../viewer/display/app.ts';
import { setActive } from '../../viewer/display/grid/activeViewport.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { formsVolume } from '../../viewer/studies/blocks/askBlock.ts';
import { chooseSlab } from '../../viewer/workspace/slab.ts';

/**
 * The command doubles as the row's id, so `mpr3dAction` can run it without a lookup.
 */
type Row = [command: string, name: string, icon: IconName];

// A feature joins the menu by adding the command of its row; until then the row is left out.
const REFORMATS: Row[] = [
  ['ortho', 'Ортогональная MPR', 'mpr'],
  ['mpr3d', 'MPR + 3D', 'vr'],
  ['orthoWin', 'MPR в новом окне (рядом с 2D)', 'mprwin'],
  ['cpr', 'Криволинейная MPR', 'cpr'],
  ['vessels', 'Сосуды (бета): стеноз, аневризма', 'vessel'],
];
const VIEWS_3D: Row[] = [
  ['mip3d', '3D MIP', 'mip3d'],
  ['vr3d', 'Объёмный рендеринг (VR)', 'vr'],
];
const CHARTS: Row[] = [
  ['chartProfile', 'Профиль сигнала', 'profile'],
  ['chartHist', 'Гистограмма ROI', 'hist'],
];

const CUBE = '<path d="M4 8h12v12H4zM4 8l4-4h12v12l-4 4M16 8l4-4" opacity=".55"/>';
const cut = (outline: string) => `${CUBE}<path d="${outline}" fill="currentColor" fill-opacity=".4"/>`;
const PLANES = [
  ['axial', 'Аксиальная', cut('M4 14l4-4h12l-4 4z')],
  ['coronal', 'Корональная', cut('M6 6h12v12H6z')],
  ['sagittal', 'Сагиттальная', cut('M10 8l4-4v12l-4 4z')],
] as const;

const STACK = '<path d="M3 7h11M3 12h11M3 17h11"/>';
/**
 * The first column is the slab mode, which is what gets applied. The third is a command name used
 * only to look up the shortcut: the `minip` row shows the key of `slabMinip`.
 */
const SLABS = [
  ['mip', 'MIP — самое яркое', 'mip', `${STACK}<path d="M19 18V6m-3 3 3-3 3 3"/>`],
  ['minip', 'MinIP — самое тёмное', 'slabMinip', `${STACK}<path d="M19 6v12m-3-3 3 3 3-3"/>`],
  ['avg', 'Среднее (AvgIP)', 'slabAvg', `${STACK}<path d="M17 10h5M17 14h5"/>`],
  ['none', 'Обычный срез', 'slabNone', '<path d="M3 15l5-6h13l-5 6z"/>'],
] as const;

/**
 * Marks the rows that set a slab mode, as all other ids are run as commands. `slab:avg` loses its
 * first five characters and leaves `avg`.
 */
const SLAB_ROW = 'slab:';

/**
 * A row whose command is not registered is dropped, while `disabled` greys out the remaining ones
 * together.
 */
const commandRows = (rows: Row[], disabled: boolean): MenuItem[] =>
  rows
    .filter(([id]) => commandOf(id))
    .map(([id, name, icon]) => ({ id, name, img: iconPath(icon), key: keyOf(id), disabled }));

/**
 * The three cut planes need a volume; going back to the native one needs only a series.
 */
function planeRows(viewport: Viewport | null, flat: boolean): MenuItem[] {
  const shown = viewport?.orientation ?? 'native';
  const rows: MenuItem[] = [
    ...PLANES.map(([id, name, icon]) => ({ id, name, icon, disabled: flat })),
    { id: 'native', name: 'Исходная', img: iconPath('reset'), disabled: !viewport?.series },
  ];
  return rows.map((row) => ({ ...row, key: keyOf(String(row.id)), checked: row.id === shown }));
}

/**
 * The plain slice is the way out of a slab, so it stays available even without a volume, and is
 * disabled only when no slab is on. It never gets a tick: with `mip` shown, `mip` is ticked and
 * `none` can be clicked.
 */
function slabRows(viewport: Viewport | null, flat: boolean): MenuItem[] {
  const shown = viewport?.slab.mode ?? 'none';
  return SLABS.map(([mode, name, command, icon]) => ({
    id: SLAB_ROW + mode,
    name,
    icon,
    key: keyOf(command),
    disabled: mode === 'none' ? shown === 'none' : flat,
    checked: mode !== 'none' && mode === shown,
  }));
}

/**
 * An empty group yields nothing at all, so no divider or header is left over when none of its
 * commands exist.
 */
function group(rows: MenuItem[], header?: string): MenuEntry[] {
  return rows.length ? ['-', ...(header ? [{ header }] : []), ...rows] : [];
}

function entriesFor(viewport: Viewport | null): MenuEntry[] {
  // True also when there is no active viewport or its series does not form a volume. The charts
  // below are not bound to it.
  const flat = !formsVolume(viewport);
  return [
    { header: 'Плоскость окна' },
    ...planeRows(viewport, flat),
    ...group(commandRows(REFORMATS, flat), 'Реконструкции'),
    ...group(commandRows(VIEWS_3D, flat)),
    ...group(slabRows(viewport, flat), 'Толстый срез'),
    ...group(commandRows(CHARTS, false), 'Графики'),
  ];
}

/** Carries out a row of the menu on a viewport. */
function mpr3dAction(viewport: Viewport | null, id: string): void {
  // The menu may have stayed open while the viewport lost its series or left the grid; the choice
  // is then dropped.
  if (!viewport?.series || !app.viewports.includes(viewport)) return;
  // Must precede the action, because commands such as `ortho` read `app.active` rather than take a
  // viewport.
  if (viewport !== app.active) setActive(viewport);
  if (id.startsWith(SLAB_ROW)) chooseSlab(id.slice(SLAB_ROW.length) as SlabSetting['mode']);
  else runCommand(id);
}

export function openMprMenu(button: HTMLElement): void {
  // Held from the opening on, so the choice lands on the viewport whose ticks the menu shows, even
  // if another has become active since.
  const viewport = app.active;
  openMenu(button, entriesFor(viewport), (id) => mpr3dAction(viewport, id));
}
