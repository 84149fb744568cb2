/** Vessel mode, which runs on top of the curved reformat. Importing this file joins it to the viewer. */

import { provide } from '../../kit/registry.ts';
import { showHint, showStatus } from '../../kit/status/status.ts';
import { cprStart } from '../../reformat/curved/curved.ts';
import { Cpr, planeViews, thisSession } from '../../reformat/curved/state.ts';
import { app } from '../../viewer/display/app.ts';
import { studyOf } from '../../viewer/display/openStudies.ts';
import { drawAll, refreshUi } from '../../viewer/display/redraw.ts';
import { isOpenElsewhere, tellWork, workOn } from '../../viewer/launcher/openWork.ts';
import { oneSeries } from '../../viewer/studies/blocks/askBlock.ts';
import { editEnd, editMove, editStart } from './state/contourEditing.ts';
import { loadHistory } from './state/history.ts';
import { ANGIOGRAPHY, isOutlining } from './state/outlining.ts';
import { planeClick } from './state/planeClicks.ts';
import { restore } from './state/restore.ts';
import { copyResults } from './state/resultsText.ts';
import { saveNow } from './state/saving.ts';
import { stopSearch } from './state/search.ts';
import { onCt, resetState, state } from './state/state.ts';
import { armTool, clearMeasures, dropTool, pick } from './state/tools.ts';
import { drawVessel } from './view/drawing.ts';
import { hidePanel, showPanel } from './view/panel.ts';

const ACTIONS = {
  'v-stenosis': () => armTool('stenosis'),
  'v-aneurysm': () => armTool('aneurysm'),
  'v-length': () => armTool('length'),
  'v-copy': copyResults,
  'v-clear': clearMeasures,
};
export type VesselAction = keyof typeof ACTIONS;

/** On the active viewport's series, or one of its blocks. The curved reformat tells why when it can't start. */
async function open(): Promise<void> {
  const series = await oneSeries(app.active);
  const study = series && studyOf(series);
  const work = study && workOn('vessels', study, [series]);
  if (work && (await isOpenElsewhere(work))) return;
  if ((await cprStart(series)) !== Cpr.session) return;
  if (work) tellWork(work);
  const stillOn = thisSession();
  resetState(true);
  Object.assign(Cpr, { vessel: true, bridges: [] });
  showPanel();
  // In a soft-tissue window vessel and muscle look alike, and a click has to hit the lumen.
  if (onCt()) for (const plane of planeViews()) plane.applyPreset(ANGIOGRAPHY);
  const restored = await restore();
  if (!stillOn()) return;
  const isEmpty = () => stillOn() && !Cpr.pts.length;
  if (restored) showStatus('Сосуды восстановлены: линии, правки и измерения этого исследования');
  else if (onCt()) showHint('Сосуды: нажмите «Найти сосуды» или щёлкните по сосуду в нижнем окне', isEmpty);
  else showHint('Сосуды: щёлкните по сосуду в одном из трёх нижних окон', isEmpty);
  drawAll();
  refreshUi();
  await loadHistory();
}

function stop(): void {
  if (!state.on) return;
  const searched = stopSearch();
  tellWork(null);
  void saveNow();
  resetState(false);
  hidePanel();
  // Whoever ends the mode may still clear the status line.
  if (searched) queueMicrotask(() => showStatus('Поиск сосудов остановлен: окно «Сосуды» закрыто'));
}

export const Vessels = {
  open,
  stop,
  draw: drawVessel,
  pick,
  planeClick,
  dropTool,
  editStart,
  editMove,
  editEnd,
  action: (id: VesselAction): unknown => state.on && ACTIONS[id](),
  get on(): boolean {
    return state.on;
  },
  get pending(): boolean {
    return !!state.pending;
  },
  /** Sections of the current line still wait for their contours. */
  get outlining(): boolean {
    return isOutlining();
  },
  /** For reading. */
  state,
};

provide('Vessels', Vessels);
