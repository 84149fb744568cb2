/** The switch of the motion correction, with a chart of the moves. */
import type { SeriesRecord } from '../../../base/records/series.ts';
import { el } from '../../../kit/dom.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { Charts } from '../../../viewer/charts/charts.ts';
import { renewArteries } from '../arteryChoice.ts';
import { checkBox, legend, note } from '../controls.ts';
import { motionText } from '../core/motionText.ts';
import { groupOf } from '../group.ts';
import { runMotion } from '../headMotion.ts';
import { build } from '../mapSeries.ts';
import { setDirty } from '../state.ts';
import { storeMotionChoice } from '../storedSettings.ts';
import { drawMoves, MOTION_COLOURS } from './pictures.ts';

/** Renews all that depends on the pixels, and gives the text for the status line. */
async function switchMotion(source: SeriesRecord, on: boolean, update: () => Promise<void>): Promise<string> {
  const group = groupOf(source);
  // Stored before the run, so the choice stands even if the correction then fails.
  storeMotionChoice(on);
  // Each step needs the one before: the pixels change first, then `update` renews what the panel
  // shows of them, then the arteries are renewed, and the maps come last because they use both
  // pixels and arteries.
  await runMotion(source, on);
  await update();
  await renewArteries(source);
  // Maps are renewed only where there were some; the switch alone does not start a first
  // calculation.
  if (group.perfMaps) await build(source, true);
  Charts.refresh();
  if (!on) return 'Коррекция движения снята: исходные фазы';
  const { short } = motionText(group);
  return group.perfMaps
    ? `Коррекция движения выполнена: ${short}, карты пересчитаны`
    : `Коррекция движения выполнена: ${short}`;
}

export function motionRow(source: SeriesRecord, update: () => Promise<void>) {
  const group = groupOf(source);
  const box = checkBox(changed, 'Коррекция движения');
  const summary = el('button', { type: 'button', className: 'perf-fold', title: 'Показать график смещений по фазам' });
  const canvas = el('canvas', { className: 'perf-picture' });
  const text = note();
  const [across, down, turn] = MOTION_COLOURS;
  const names = legend([across, 'вправо-влево, мм'], [down, 'вперёд-назад, мм'], [turn, 'поворот, °']);
  const chart = el('div', { className: 'perf-stack', hidden: true }, canvas, names, text);
  summary.addEventListener('click', () => {
    chart.hidden = !chart.hidden;
    // Drawn after the chart is shown, since a hidden canvas has no width to draw on.
    draw();
  });

  async function changed(on: boolean): Promise<void> {
    // Compared by identity after a failure. If the moves were replaced before the error came, the
    // maps no longer belong to the present pixels and are marked for recalculation.
    const before = group.motion;
    box.input.disabled = true;
    try {
      showStatus(await switchMotion(source, on, update));
    } catch (error) {
      console.error(error);
      if (group.motion !== before) setDirty(true);
      showStatus(`Коррекция движения не удалась: ${(error as Error).message}`);
    }
    // Enabled before `draw`, which then sets the tick from the group again. After a failed
    // correction the box thus goes back to the state the phases are really in.
    box.input.disabled = false;
    draw();
  }

  function draw(): void {
    const { mm, short, long } = motionText(group);
    // While a switch is running the box keeps the doctor's tick, because `group.motion` changes
    // only later in the run.
    if (!box.input.disabled) box.input.checked = !!group.motion;
    if (!group.motion) chart.hidden = true;
    summary.disabled = !group.motion;
    summary.ariaExpanded = String(!chart.hidden);
    summary.textContent = group.motion ? short : 'Фазы как в файле, без совмещения';
    text.replaceChildren(...long.flatMap((sentence) => [sentence, ' ']));
    drawMoves(canvas, mm);
  }

  draw();
  return { root: el('div', { className: 'perf-motion' }, box.root, summary, chart), draw };
}
