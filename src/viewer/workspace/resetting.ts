/** Ways back: one viewport to its first view, a series to no measurements, a study to its first opening. */

import type { StudyRecord } from '../../base/records/series.ts';
import { seriesOfMeasureKey } from '../../dicom/recognising/savedSeries.ts';
import { areSinglePictures } from '../../dicom/recognising/singlePictures.ts';
import { addCommands, keyOf } from '../../kit/commands/commands.ts';
import { askConfirmation } from '../../kit/dialogs/confirm.ts';
import { iconPath } from '../../kit/look/icons.ts';
import { openMenu } from '../../kit/menu/dropdown.ts';
import { use } from '../../kit/registry.ts';
import { showStatus } from '../../kit/status/status.ts';
import { app } from '../display/app.ts';
import { viewerEvents } from '../display/events.ts';
import { setLayout } from '../display/grid/grid.ts';
import { studyOf } from '../display/openStudies.ts';
import { refreshUi } from '../display/redraw.ts';
import type { Viewport } from '../display/viewport.ts';
import { measuresChanged } from '../measurements/changed.ts';
import { measureList } from '../measurements/lists/viewportLists.ts';
import { removeMeasureObjects } from '../measurements/remove.ts';
import { anchorAnew } from '../studies/compare/compareScroll.ts';
import { stopCompare } from '../studies/compare/comparison.ts';
import { forgetSession } from '../studies/session/session.ts';
import { showStudy } from '../studies/showStudy.ts';
import { forgetTurns, withGroups } from '../studies/turns.ts';
import { Cine, cineStop } from './cine/cine.ts';
import { setLink } from './links/setLink.ts';

/** The viewport that the doctor works in: under the mouse, else the one last touched, else the active one. */
function workVp(): Viewport | null {
  const under = app.viewports.find((viewport) => viewport.mouseIn && viewport.series);
  // The viewport last touched may have left the grid since, so it counts only while it is still
  // listed and has a series.
  const touched = app.touched?.series && app.viewports.includes(app.touched) ? app.touched : null;
  return under ?? touched ?? app.active;
}

/** Viewports of a working mode keep what they show. */
function keepsPicture(viewport: Viewport): boolean {
  const cpr = use('Cpr');
  // With a vessel the curved mode claims every viewport, without one only those that show its
  // series.
  const curved = cpr?.on && (cpr.vessel || viewport.series === cpr.series);
  return !!(app.tool || curved || (app.ortho && app.orthoVps?.includes(viewport)));
}

/**
 * Without an argument it takes the viewport the doctor works in; an explicit null does nothing.
 * The kept turn of the series is forgotten before the picture is set up again.
 */
export function resetView(viewport: Viewport | null = workVp()): void {
  const series = viewport?.series;
  if (!series) return;
  app.turns.delete(series.uid);
  if (keepsPicture(viewport)) {
    // Loading the series anew would take away the picture of the mode, so only the view of it is
    // reset.
    viewport.reset();
    viewport.draw();
  } else {
    // Stopped before the series is set, so that the running playback does not move the viewport on
    // from its first slice.
    if (Cine.vp === viewport) cineStop();
    // A stack goes to its middle; a radiograph or a photograph stays the one it is.
    viewport.setSeries(series, areSinglePictures(series) ? viewport.index : Math.floor(series.images.length / 2));
  }
  // The viewport may have jumped to another slice, so the scrolling in step has to start from the
  // new position.
  anchorAnew(viewport);
  refreshUi();
}

function measureKeys(study: StudyRecord): string[] {
  const uids = new Set(withGroups(study).map(({ uid }) => uid));
  // A key begins with the uid of its series, up to the first "|". Keys that do not match in this
  // way may still belong to the study by seriesOfMeasureKey.
  return [...app.measures.keys()].filter((key) => uids.has(key.split('|', 1)[0]!) || seriesOfMeasureKey(study, key));
}

function startOverQuestion(count: number): string {
  const what = count
    ? `Удалятся все измерения на всех сериях (${count}), сбросятся окна, яркость, MPR и наложение. Заметки и ключевые изображения останутся.`
    : 'Сбросятся окна, яркость, MPR и наложение. Заметки и ключевые изображения останутся.';
  return `Вернуть исследование к началу?\n\n${what}`;
}

/**
 * Takes back what the doctor set up in the study, then shows it anew. Modes, links and the kept
 * session are cleared before showStudy runs, and the listeners are told last, when the new state
 * stands.
 */
async function startOver(): Promise<void> {
  const study = studyOf(app.active?.series);
  if (!study) return;
  const count = measureKeys(study).reduce((sum, key) => sum + app.measures.get(key)!.length, 0);
  const agreed = await askConfirmation(startOverQuestion(count), 'Начать заново');
  // Another study may have become the active one while the question was open, and the consent was
  // not given for that.
  if (!agreed || studyOf(app.active?.series) !== study) return;
  // The keys are gathered again, since measurements may have been added or removed during the
  // question. The number in the final message is the one from before it.
  for (const key of measureKeys(study)) app.measures.delete(key);
  forgetTurns(study);
  app.selected = null;
  // Fusion and the modes below come from the registry and may be absent, hence the optional calls.
  for (const viewport of app.viewports) use('Fusion')?.stop(viewport);
  stopCompare();
  if (app.ortho || app.mpr3d || use('Cpr')?.on) use('exitTo2D')?.();
  app.preOrtho = null;
  app.locate = null;
  for (const kind of ['slices', 'zoom', 'wl'] as const) setLink(kind, false);
  forgetSession(study.uid);
  setLayout('1x1');
  showStudy(study);
  viewerEvents.emit('viewReset');
  measuresChanged();
  refreshUi();
  const done = 'Исследование открыто заново';
  showStatus(count ? `${done} · удалено измерений: ${count}` : done);
}

async function clearSeries(): Promise<void> {
  const viewport = app.active;
  const listed = viewport ? measureList(viewport) : [];
  if (!viewport || !listed.length) return;
  const question = `Удалить все измерения на этой серии (${listed.length})?`;
  const { series } = viewport;
  // The list was made before the question, so it is used only if the same viewport is still active
  // with the same series.
  if (!(await askConfirmation(question, 'Удалить')) || app.active !== viewport || viewport.series !== series) return;
  removeMeasureObjects(listed);
  app.selected = null;
  viewerEvents.emit('viewReset');
  measuresChanged();
}

/**
 * The two entries have different targets: the first acts on the viewport being worked in, the
 * second on the study of the active one. Each is therefore disabled by a test of its own.
 */
function openResetMenu(button: HTMLElement): void {
  const [view, study] = [iconPath('reset'), iconPath('clear')];
  const entries = [
    { id: 'view', name: 'Вид этого окна', img: view, key: keyOf('reset'), disabled: !workVp()?.series },
    { id: 'study', name: 'Всё исследование — к началу', img: study, disabled: !app.active?.series },
  ];
  // The viewport is looked up again on the choice, so it is the one being worked in then, not the
  // one from when the menu opened.
  openMenu(button, entries, (id) => (id === 'view' ? resetView() : void startOver()));
}

export function startResetting(): void {
  const open = () => !!app.active?.series;
  addCommands({
    reset: {
      name: 'Сброс вида окна',
      label: 'Сброс',
      icon: 'reset',
      enabled: open,
      // Called from a button, the command offers the menu there; without one it resets the view at
      // once.
      run: (button) => (button ? openResetMenu(button) : resetView()),
    },
    startOver: { name: 'Всё исследование — к началу', icon: 'reset', enabled: open, run: () => void startOver() },
    clear: { name: 'Удалить все измерения на серии', icon: 'clear', enabled: open, run: () => void clearSeries() },
  });
}
