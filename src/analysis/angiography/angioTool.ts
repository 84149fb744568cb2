/** The angiography window: the phases one by one, in 3D, side by side, and as maps over time. */
import { latestOnly } from '../../base/latestOnly.ts';
import type { PhaseList, SeriesRecord } from '../../base/records/series.ts';
import { provide } from '../../kit/registry.ts';
import { showStatus } from '../../kit/status/status.ts';
import { View3d } from '../../reformat/render3d/view3d.ts';
import { app } from '../../viewer/display/app.ts';
import { setActive } from '../../viewer/display/grid/activeViewport.ts';
import { setLayout } from '../../viewer/display/grid/grid.ts';
import { leaveModes } from '../../viewer/display/modes.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { enterTool, goToStep, toolStep } from '../../viewer/launcher/steps/stepColumn.ts';
import type { Tool } from '../../viewer/launcher/steps/tool.ts';
import { setLink } from '../../viewer/workspace/links/setLink.ts';
import { takeArrowKeys } from '../derivedMaps/arrowKeys.ts';
import { phaseMips, temporalMaps } from './calculations.ts';
import { compareBody, mapsBody, phasesBody } from './panels.ts';
import { movePhase, pickPhase, showCompared, showProjection, showSingle, stopShowing, wheel } from './phaseViews.ts';
import { state, toolPhases } from './state.ts';
import { laterPhase, peakPhase } from './temporal.ts';

declare module '../../kit/registry.ts' {
  interface PageModules {
    /** In the angiography window only. */
    Angio: {
      pickPhase(viewport: Viewport, phase: number): void;
      /** Goes through the phases in the viewports that show one. Answers whether it took the turn. */
      wheel(viewport: Viewport, event: WheelEvent): boolean;
    };
  }
}

/**
 * Shared by all steps, so that beginning one makes the `isCurrent` of the step before it answer
 * false.
 */
const steps = latestOnly();

/** Later visits keep the phases that the doctor chose. */
async function findPeak(phases: PhaseList): Promise<void> {
  state.mips = await phaseMips(phases);
  // Phases count from 0, so a peak of 0 is a found one and only undefined means that none was
  // sought yet.
  if (state.peak !== undefined) return;
  const peak = peakPhase(state.mips.map(({ brightness }) => brightness));
  // The single view and the left side of the comparison start at the peak, the right side at a
  // later phase chosen from it.
  Object.assign(state, { peak, phase: peak, left: peak, right: laterPhase(peak, phases.length) });
}

/** Without a layout the step is shown in the 3D view. */
function step(layout: string | null, show: (phases: PhaseList, isCurrent: () => boolean) => Promise<void>) {
  // Makes the `run` of a step. Everything up to `findPeak` happens at once; `show` comes after it
  // because it reads the phases that `findPeak` puts into `state`.
  return async () => {
    const phases = toolPhases();
    // Without phases the step ends before it touches the views or outdates another step.
    if (!phases) return;
    const isCurrent = steps.begin();
    // Ends the earlier step's showing before the layout changes under it.
    stopShowing();
    if (layout) {
      leaveModes('3d', 'planes');
      setLayout(layout, { keepEmpty: true });
    }
    await findPeak(phases);
    // The doctor may have gone to another step during the calculation. The peak stays in `state`
    // even then; only the showing is left out.
    if (isCurrent()) await show(phases, isCurrent);
  };
}

const showPhases = step('1x1', async (phases, isCurrent) => {
  await showSingle(state.phase);
  if (!isCurrent()) return;
  setActive(app.viewports[0]!);
  // Phases are shown counted from 1: a peak at index 2 reads as "фаза 3".
  showStatus(`Фаз: ${phases.length}. Подсказка: пик артерий — фаза ${state.peak! + 1}`);
});

/**
 * Opens the phase that `state` holds, so a choice made in the first step carries over.
 */
const show3d = step(null, async (phases) => View3d.open(phases[state.phase]!, 'mip'));

const showComparison = step('1x2', async (_, isCurrent) => {
  await showCompared('left', state.left);
  // Asked again after each wait, or an abandoned comparison would go on filling the viewports of
  // the next step.
  if (isCurrent()) await showCompared('right', state.right);
  if (!isCurrent()) return;
  setActive(app.viewports[0]!);
  if (app.autoWindowLinks) setLink('zoom', true);
});

const showMaps = step('1x2', async (phases, isCurrent) => {
  // When no maps come, the step stops here with nothing shown. Maps that arrive too late are still
  // kept in `state`.
  state.maps = (await temporalMaps(phases)) ?? undefined;
  if (!state.maps || !isCurrent()) return;
  await showProjection(app.viewports[0]!, state.maps.tmip);
  const second = app.viewports[1];
  // The projection took time, so both the second viewport and the step itself are checked again
  // before the arrival map goes in.
  if (!second || !isCurrent()) return;
  second.setSeries(state.maps.arrival);
  setActive(second);
  // The zoom of the comparison would stay on one map only.
  setLink('zoom', app.link.zoom);
});

/**
 * The four steps in the order in which their `next` leads through them. A step's id is what
 * `goToStep` and `toolStep` name it by, so renaming one means changing those calls too.
 */
const ANGIO_TOOL: Tool = {
  id: 'angio',
  name: 'Многофазная ангиография',
  // Belongs to series that carry a list of phases.
  owns: ({ phases }) => !!phases,
  steps: [
    {
      id: 'phases',
      name: 'Фазы',
      hint: 'Колесо мыши над снимком или ← → листают фазы — время; полка слева — все фазы сразу, щелчок открывает фазу. «Пик» — подсказка, где артерии ярче всего',
      run: showPhases,
      body: phasesBody,
      next: () => goToStep('Дальше: 3D →', '3d'),
    },
    {
      id: '3d',
      name: '3D',
      hint: 'Объёмный MIP выбранной фазы: вращайте, фазы — стрелками ← → или полосой фаз',
      run: show3d,
      next: () => goToStep('Дальше: сравнить фазы →', 'compare'),
    },
    {
      id: 'compare',
      name: 'Сравнить',
      hint: 'Две фазы рядом, например артериальная и венозная; масштаб и сдвиг связаны',
      run: showComparison,
      body: compareBody,
      next: () => goToStep('Дальше: карты →', 'maps'),
    },
    {
      id: 'maps',
      name: 'Карты',
      hint: 'MIP по всем фазам и время прихода контраста; можно сохранить в исследование',
      run: showMaps,
      body: mapsBody,
    },
  ],
};

/**
 * Publishes the wheel and phase functions and takes the arrow keys before entering the tool, so
 * that they are in place when the first step shows its images. `toolStep` comes last, since it
 * names a step of the tool just entered.
 */
export async function openAngioTool(series: SeriesRecord): Promise<void> {
  provide('Angio', { pickPhase, wheel });
  // The 3D view steps through the phases by itself.
  takeArrowKeys((by) => !View3d.open3d && movePhase(app.active, by));
  enterTool(ANGIO_TOOL, series);
  await toolStep('phases');
}
