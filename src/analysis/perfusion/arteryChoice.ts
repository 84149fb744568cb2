/** The ways in which the doctor changes the arterial input. */
import type { ImageRecord } from '../../base/records/images.ts';
import type { ImagePoint } from '../../base/records/points.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import { Progress } from '../../kit/progress/progress.ts';
import { showHint, showStatus } from '../../kit/status/status.ts';
import { drawAll } from '../../viewer/display/redraw.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { runReported } from '../../viewer/launcher/programs.ts';
import { highlight } from './arteryMarks.ts';
import {
  type ArterialInput,
  type ArteryRecord,
  applyGrid,
  findArtery,
  findArteryAuto,
  MAX_ARTERIES,
  mergeArteries,
  remeasure,
} from './core/arteries.ts';
import { rowOf, rows } from './core/sliceTable.ts';
import { belongsTo, type DscGroup, groupOf } from './group.ts';
import { build } from './mapSeries.ts';
import { withTable } from './signal.ts';
import { perfusionEvents, setDirty, state } from './state.ts';
import { settingsOf } from './storedSettings.ts';
import { layout, showsOwnSlices, viewportsOf } from './viewports.ts';

/**
 * Each change of the arterial input by the doctor follows one path: the present input is copied
 * into a history for its group, the new one is stored and announced, then the maps are built again
 * and laid out. Changing the pixels of one artery stops before the build and only marks the maps
 * as out of date. Undo takes the latest copy back out of the history and enters at the storing
 * step, so it leaves no copy of its own. Searches and measurements run inside `withTable`, and
 * their results come back as new inputs rather than being stored by the search itself.
 */
export const arteriesOf = (source: SeriesRecord): ArteryRecord[] => groupOf(source).perfOpts?.aif?.arteries ?? [];

/**
 * The light goes out first, because `state.lit` holds an index into the list that is about to be
 * replaced. The event comes after the assignment, so that listeners read the new input. The maps
 * are not recalculated here.
 */
export function setInput(source: SeriesRecord, aif: ArterialInput | null): void {
  highlight(source, null);
  settingsOf(groupOf(source)).aif = aif;
  perfusionEvents.emit('arteriesChanged');
  drawAll();
}

const MOST_STEPS = 20;
/** What the doctor has replaced, the latest last. */
const replaced = new WeakMap<DscGroup, (ArterialInput | null)[]>();

/** Comes before every change by the doctor. The pixels of an artery are chosen in place. */
function keepInput(source: SeriesRecord): void {
  const group = groupOf(source);
  const { aif } = settingsOf(group);
  // The copy must be deep: `toggleCell` alters the stored artery itself, and a shared object would
  // change the history with it. A null input is kept as an entry too, so that undo can return to
  // having no artery. With 20 entries held, the next one pushes out the oldest.
  replaced.set(group, [...(replaced.get(group) ?? []), structuredClone(aif)].slice(-MOST_STEPS));
}

export const canUndo = (source: SeriesRecord): boolean => !!replaced.get(groupOf(source))?.length;

/** Recalculates, and lays the maps out at `image` or where the viewports stand by then. */
async function useInput(source: SeriesRecord, aif: ArterialInput | null, image?: ImageRecord): Promise<void> {
  keepInput(source);
  await calculateWith(source, aif, image);
}

export async function undoArteries(source: SeriesRecord): Promise<void> {
  const group = groupOf(source);
  const before = replaced.get(group)?.pop();
  // Only undefined means an empty history; null is an earlier state without arteries and is
  // restored like the others.
  if (before === undefined) return;
  // The phases may have been moved meanwhile.
  const aif = before && (await withTable(group, () => remeasure(group, before, settingsOf(group))));
  // Going through `useInput` would put the state just undone back on the history, and a second
  // undo would bring it back instead of going further.
  await calculateWith(source, aif);
}

async function calculateWith(source: SeriesRecord, aif: ArterialInput | null, image?: ImageRecord): Promise<void> {
  setInput(source, aif);
  await build(source, true);
  layout(source, image ?? viewportsOf(source)[0]?.image);
}

export function searchBrain(source: SeriesRecord): Promise<ArterialInput | null> {
  const group = groupOf(source);
  return withTable(group, () => findArteryAuto(group, settingsOf(group)));
}

export async function findArteries(source: SeriesRecord): Promise<void> {
  showStatus('Поиск артерии по всему мозгу…');
  // In a record, since the progress line takes null for a failure.
  const search = searchBrain(source).then((aif) => ({ aif }));
  const { aif } = await Progress.track('perf-aif', 'Поиск артерии', search);
  // `aif.k` is the slice row of the first artery, so the maps open on the first phase of that
  // slice.
  if (aif) await useInput(source, aif, rows(groupOf(source))[aif.k]?.[0]);
  else showStatus('Артерия не нашлась: нет кривых заметно выше мозга. Укажите её щелчком.');
}

/** After the phases were moved. */
export async function renewArteries(source: SeriesRecord): Promise<void> {
  const group = groupOf(source);
  const settings = settingsOf(group);
  const { aif } = settings;
  if (!aif) return;
  // `auto` holds only if every artery was found by the search, so a single clicked one is enough
  // to keep all places and only measure the curves again. The same happens when a new search finds
  // nothing.
  const found = aif.auto ? await searchBrain(source) : null;
  const renewed = found ?? (await withTable(group, () => remeasure(group, aif, settings)));
  // The input may have been replaced during the awaits. Comparing the object itself drops a result
  // that belongs to the former one.
  if (settings.aif === aif) setInput(source, renewed);
}

/**
 * `toSpliced` leaves the stored list whole for the copy that `useInput` takes. Removing the last
 * artery merges an empty list, which gives null.
 */
export const removeArtery = (source: SeriesRecord, index: number): Promise<void> =>
  useInput(source, mergeArteries(arteriesOf(source).toSpliced(index, 1)));

export const dropArteries = (source: SeriesRecord): Promise<void> => useInput(source, null);

export function setPicking(on: boolean): void {
  state.picking = on;
  if (on) showHint('Щёлкните по артерии на исходной серии перфузии', () => state.picking);
  perfusionEvents.emit('arteriesChanged');
}

/** Answers at once whether it takes the click; the search follows. */
export function pick(viewport: Viewport, [x, y]: ImagePoint): boolean {
  const { picking, panelSeries: source } = state;
  const { series, image } = viewport;
  if (!picking || !source || !image || !belongsTo(source, series) || !showsOwnSlices(viewport)) return false;
  // Picking ends before the search starts, so one click gives one artery and a further click
  // meanwhile is refused.
  setPicking(false);
  const group = groupOf(source);
  void runReported(async () => {
    const artery = await withTable(group, (table) =>
      findArtery(group, rowOf(table, image), [Math.floor(x), Math.floor(y)], settingsOf(group)),
    );
    // The list is read after the search, so it includes changes made meanwhile. An eighth artery
    // pushes out the first, and the others move up a number.
    if (artery) await useInput(source, mergeArteries([...arteriesOf(source), artery].slice(-MAX_ARTERIES)), image);
    else showStatus('Рядом с точкой нет сигнала мозга — щёлкните ближе к артерии');
  });
  return true;
}

/** Keeps or drops one of the pixels around an artery. The last one stays. */
export function toggleCell(source: SeriesRecord, artery: ArteryRecord, cell: number): void {
  const { grid } = artery;
  if (!grid.curves[cell]) {
    showStatus('В этом пикселе нет сигнала мозга');
    return;
  }
  const sel = grid.sel.includes(cell) ? grid.sel.filter((kept) => kept !== cell) : [...grid.sel, cell];
  // An empty selection returns before `keepInput`, so a refused click leaves no entry in the
  // history. From [12, 13], dropping 12 gives [13]; dropping 13 as well is refused.
  if (!sel.length) return;
  // This has to precede the next two lines, which overwrite the cells, points and curve of the
  // stored artery.
  keepInput(source);
  grid.sel = sel;
  applyGrid(artery);
  setInput(source, mergeArteries(arteriesOf(source)));
  setDirty(true);
  showStatus('Пиксели артерии изменены: нажмите «Пересчитать карты»');
}
