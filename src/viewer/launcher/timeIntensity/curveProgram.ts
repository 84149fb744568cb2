/** The window of the enhancement curve. */
import type { SeriesRecord } from '../../../base/records/series.ts';
import { Charts } from '../../charts/charts.ts';
import { addChartProvider } from '../../charts/providers.ts';
import { app } from '../../display/app.ts';
import { studyOf } from '../../display/openStudies.ts';
import { drawAll } from '../../display/redraw.ts';
import { levelLike } from '../../display/viewport/inSight.ts';
import { setTool } from '../../workspace/tools/toolChoice.ts';
import { regionStep } from '../steps/regionStep.ts';
import { enterTool, goToStep, toolStep } from '../steps/stepColumn.ts';
import type { Tool } from '../steps/tool.ts';
import { enterProgramWindow, layOutSeries } from '../steps/toolWindow.ts';
import { companionsOf } from './companions.ts';

/**
 * The form with a step column, for series that `openCurveProgram` doesn't lay out in four
 * viewports. The other form takes only the name from here.
 */
const CURVE_TOOL: Tool = {
  id: 'tic',
  name: 'График накопления',
  owns: ({ phases }) => !!phases,
  steps: [
    regionStep({
      id: 'roi',
      hint: 'Нарисуйте эллипс на нужном участке, можно несколько',
      chart: 'tic',
      on: 'image',
      // `tic` is the id of the step below, by which `toolStep` finds it.
      next: () => goToStep('Дальше: кривая →', 'tic'),
    }),
    {
      id: 'tic',
      name: 'Кривая',
      hint: 'Зажмите кнопку мыши на графике и ведите: в окне сменяются фазы этого среза',
      run: () => Charts.open('tic'),
    },
  ],
};

/** The dynamic with its DWI, T2 and ADC map at one level, and the curve beside them. */
function curveWorkspace(series: SeriesRecord): void {
  const study = studyOf(series);
  // The order sets the places: dynamic, DWI, T2, ADC map. A companion that the study lacks leaves
  // its viewport empty, and the others keep their places.
  layOutSeries('2x2', study ? [series, ...companionsOf(study)] : []);
  const [first, ...others] = app.viewports;
  for (const viewport of others) levelLike(viewport, first!.image);
  drawAll();
  setTool('oval');
  Charts.open('tic');
}

export async function openCurveProgram(series: SeriesRecord): Promise<void> {
  // A subtraction can get here through the last choice of `pickSeries`; it goes through the steps
  // like a cardiac series or one without phases.
  if (!series.phases || series.cardiac || series.subtraction) {
    enterTool(CURVE_TOOL, series);
    await toolStep('roi');
    return;
  }
  document.body.classList.add('curve-workspace');
  // The curve stays while the doctor looks through the other three viewports.
  addChartProvider({ viewport: (mode) => (mode === 'tic' ? app.viewports[0] : undefined) });
  // Comes last because it runs `curveWorkspace` through `toolHome`, which opens the chart: the
  // provider has to be registered by then.
  enterProgramWindow({ id: 'tic', name: CURVE_TOOL.name, layOut: curveWorkspace }, series);
}
