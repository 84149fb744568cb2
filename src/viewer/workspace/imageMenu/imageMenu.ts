/** The menu at the pointer on a viewport, from top to bottom. */

import type { Measurement } from '../../../base/records/measurements.ts';
import type { ViewportPoint } from '../../../base/records/points.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { keyOf } from '../../../kit/commands/commands.ts';
import { iconPath } from '../../../kit/look/icons.ts';
import type { MenuEntry, MenuItem } from '../../../kit/menu/menuItems.ts';
import { provide, use } from '../../../kit/registry.ts';
import { app } from '../../display/app.ts';
import { viewerEvents } from '../../display/events.ts';
import { setActive } from '../../display/grid/activeViewport.ts';
import { numberedSeriesTitle } from '../../display/names.ts';
import { studyOf } from '../../display/openStudies.ts';
import { refreshUi } from '../../display/redraw.ts';
import { spaceKey } from '../../display/spaces.ts';
import type { Viewport } from '../../display/viewport.ts';
import { isKey } from '../../notes/keyImages.ts';
import { notes } from '../../notes/notes.ts';
import { keysOf } from '../../notes/studyNotes.ts';
import { seriesThumb } from '../../studies/column/thumbnails.ts';
import { pickComparison } from '../../studies/compare/compareButton.ts';
import { compareWithPrior } from '../../studies/compare/compareStored.ts';
import { seriesPicked } from '../../studies/compare/comparison.ts';
import { compareBaseItem, compareItems } from '../../studies/compare/otherStudies.ts';
import { listByStudy } from '../../studies/seriesList.ts';
import { listedName } from '../../studies/seriesNames.ts';
import { matchByEye, matchReset } from '../links/matchByEye.ts';
import { spreadGroup } from '../links/spreadGroup.ts';
import { setTool } from '../tools/toolChoice.ts';
import { command, type Entry, entry, type Offer, submenu } from './entries.ts';
import { looks } from './looks.ts';
import { allMeasurements, copying, measuringTools, onMeasurement } from './measuring.ts';
import { onVertebra } from './vertebraEntries.ts';

/**
 * Assembles the menu for a viewport and later runs what was picked from it. viewportMenu makes the
 * viewport active, builds a tree of offers and has offered turn it into plain entries; on the way
 * each run function is moved into the shared actions map under its entry's id. onViewportMenu gets
 * only the id back, looks the function up, then redraws. So the menu has to be built before a pick
 * can do anything, and an id may stand for only one action in the whole tree, submenus included.
 */
declare module '../../../kit/registry.ts' {
  interface PageModules {
    /** The submenu of the series that can be laid over the viewport. */
    fusionEntry(viewport: Viewport): Offer;
    onViewportMenu(viewport: Viewport, id: MenuItem['id'], hit: Measurement | null): void;
    viewportMenu(viewport: Viewport, hit: Measurement | null, point: ViewportPoint): MenuEntry[];
  }
}

function snapshots({ series }: Viewport, hit: Measurement | null): Offer[] {
  if (!series) return [];
  const sub = [
    command('copySnapshot', 'Снимок в буфер'),
    command('copyLayout', 'Все окна в буфер'),
    command('saveSnapshot', 'Сохранить снимок как PNG…'),
    copying(hit),
  ];
  // A command that the window doesn't have comes back as null. If nothing is left, the submenu
  // goes together with its separator, so the menu doesn't open with a bare line.
  return sub.some(Boolean) ? [submenu('snapshot', 'Снимок', sub, { img: iconPath('camera') }), '-'] : [];
}

function seriesRow(viewport: Viewport): Offer[] {
  const { series } = viewport;
  if (!series) return [];
  // The event goes out while the viewport still holds its old series, and seriesPicked is called
  // once the new one is set. Listeners may rely on this order.
  const show = (one: SeriesRecord) => () => {
    viewerEvents.emit('beforeSeriesPick', viewport);
    viewport.setSeries(one);
    seriesPicked(viewport);
  };
  // The uid makes each id distinct, so the rows don't overwrite one another in actions. The
  // thumbnail is passed as markup, because the entry takes html and not an element.
  const row = (one: SeriesRecord) =>
    entry(`series:${one.uid}`, listedName(one), show(one), {
      literal: true,
      html: seriesThumb(one).outerHTML,
      checked: one === series,
    });
  const title = { literal: true, html: seriesThumb(series).outerHTML };
  return [submenu('series', numberedSeriesTitle(series), listByStudy(row), title), '-'];
}

/** Offered while the viewports show studies that the scanner did not put into one space. */
function matching(): Offer[] {
  // Images without a position can't be placed in space and don't count. Three viewports with the
  // keys A, A and B make a set of two, so matching is offered; A and A make one, and nothing is.
  const placed = app.viewports.map(({ image }) => image).filter((image) => image?.position);
  if (new Set(placed.map((image) => spaceKey(image!))).size < 2) return [];
  // The reset appears only while app.reg holds something to drop.
  const matched = app.reg.size > 0;
  return [
    entry('reg:do', 'Сопоставить по текущим срезам', matchByEye, { img: iconPath('compare') }),
    matched && entry('reg:off', 'Сбросить сопоставление', matchReset, { img: iconPath('reset') }),
    '-',
  ];
}

/**
 * The first word of each pair serves as the tool, as the name of its icon and as the command whose
 * key is shown, so it has to be known in all three places.
 */
const VIEW_TOOLS = [
  ['wl', 'Яркость и контраст'],
  ['pan', 'Сдвиг'],
  ['zoom', 'Масштаб'],
  ['scroll', 'Листание'],
] as const;

const viewingTools = (): Offer[] =>
  VIEW_TOOLS.map(([tool, name]) =>
    entry(`tool:${tool}`, name, () => setTool(tool), {
      img: iconPath(tool),
      key: keyOf(tool),
      checked: app.tools.left === tool,
    }),
  );

/**
 * Phases are preferred over b-factors when a series has both. Fewer than two members leave nothing
 * to spread, and without a series the length counts as 0, so the result is false and the entry is
 * dropped.
 */
function spreading({ series }: Viewport): Offer {
  const [group, name] = series?.phases
    ? [series.phases, 'Разложить фазы по окнам']
    : [series?.bGroup, 'Разложить b-факторы по окнам'];
  return (group?.length ?? 0) > 1 && entry('spread', name, () => spreadGroup(), { img: iconPath('layout') });
}

const PRIOR = 'Прошлое исследование этого пациента — открытое или из базы — встаёт рядом, срезы сопоставлены';

function comparing(viewport: Viewport): Offer[] {
  const more = { img: iconPath('compare'), disabled: !viewport.series };
  const open = compareItems(viewport);
  // The items come from another menu, which runs them by id. Separators and headers pass
  // unchanged; the rest lose their submenu and get a run of their own that hands the same id to
  // pickComparison.
  const studies = [...open, ...compareBaseItem(open.length)].map((item): Offer => {
    if (item === '-' || !('name' in item)) return item;
    const id = String(item.id);
    return { ...item, sub: undefined, id, run: () => pickComparison(id) };
  });
  return [
    entry('compare:prior', 'Сравнить с прошлым', compareWithPrior, { title: PRIOR, ...more }),
    submenu('compare', 'Сравнить с другим исследованием', studies, more),
  ];
}

function printing({ series }: Viewport): Offer {
  // Counted while the menu is being built, so the number in the label is the one at the moment of
  // opening.
  const keys = keysOf(studyOf(series)?.uid ?? '').length;
  const sub: Offer[] = [
    command('print', 'Этот снимок…'),
    command('printKeys', `Ключевые снимки (${keys})…`),
    '-',
    command('printAnonymous', 'Этот снимок без данных пациента…'),
    command('printKeysAnonymous', 'Ключевые снимки без данных пациента…'),
  ];
  return submenu('print', 'Печать', sub, { disabled: !series });
}

const CLIP =
  'Видео из срезов вокруг текущего (до 61) в буфер обмена, без подписей с данными пациента. Перед отправкой проверьте изображение';

function exporting({ series }: Viewport): Offer {
  const sub: Offer[] = [
    command('exportDialog', 'Экспорт…'),
    command('exportRange', 'Экспорт части серии…'),
    '-',
    command('clip', 'Скопировать клип для чата', { title: CLIP }),
  ];
  // Disabled both without a series and with a series that has no images, since either way the
  // length is missing or 0.
  return submenu('export', 'Экспорт', sub, { disabled: !series?.images.length });
}

/** Notes, papers and other studies. */
const around = (viewport: Viewport): Offer[] => [
  command('orthoReset', 'Сбросить наклон плоскостей MPR'),
  spreading(viewport),
  command('keyImage', isKey(viewport) ? 'Убрать из ключевых' : 'Отметить как ключевое', {
    img: iconPath('star'),
  }),
  command('notes', 'Заметки и ключевые изображения', { run: () => notes?.toggle(true) }),
  command('report', 'Описание исследования', { run: () => void use('Report')?.toggle(true) }),
  printing(viewport),
  command('protocol', 'Протокол последовательности'),
  command('tags', 'Метаданные DICOM'),
  use('fusionEntry')?.(viewport),
  ...comparing(viewport),
  exporting(viewport),
  use('sendToPacsEntry')?.(viewport),
];

/**
 * The order here is the order on screen. Groups that may come out empty, such as matching, bring
 * their own closing separator; the separators written here follow groups that have entries
 * whatever the state.
 */
function tree(viewport: Viewport, hit: Measurement | null, point: ViewportPoint): Offer[] {
  return [
    ...snapshots(viewport, hit),
    ...onVertebra(viewport, point),
    ...onMeasurement(viewport, hit),
    ...seriesRow(viewport),
    ...matching(),
    ...viewingTools(),
    measuringTools(viewport),
    '-',
    ...looks(viewport),
    '-',
    ...around(viewport),
    '-',
    ...allMeasurements(viewport),
  ];
}

/** What the open menu does, by its entries' ids. */
let actions = new Map<string, () => unknown>();

/**
 * Empty offers vanish, separators and headers pass through, and submenus are handled the same way
 * at each depth. An entry with the id "spread" leaves its run in actions under "spread" and goes
 * on with only its name, icon and other data. A repeated id would replace the earlier action.
 */
function offered(offers: readonly Offer[]): MenuEntry[] {
  return offers.flatMap((offer): MenuEntry[] => {
    if (!offer) return [];
    if (offer === '-' || !('name' in offer)) return [offer];
    const { run, sub, ...item }: Entry = offer;
    if (run) actions.set(item.id, run);
    return [sub ? { ...item, sub: offered(sub) } : item];
  });
}

export function startImageMenu(): void {
  provide('viewportMenu', (viewport, hit, point) => {
    // Starts afresh at each opening, so that no id can reach a function made for an earlier
    // viewport or series.
    actions = new Map();
    // The commands of the menu work on the active viewport.
    if (app.active !== viewport) setActive(viewport);
    // Built after the viewport became active, because the entries ask their commands whether they
    // are enabled while the tree is being made.
    return offered(tree(viewport, hit, point));
  });
  provide('onViewportMenu', (viewport, id) => {
    // An id without an action, such as that of a submenu, runs nothing, but the redraw below still
    // follows.
    actions.get(String(id))?.();
    // The action may have changed the grid and taken this viewport out of it; then there is
    // nothing left to draw here.
    if (app.viewports.includes(viewport)) viewport.draw();
    refreshUi();
  });
}
