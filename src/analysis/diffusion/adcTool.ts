/** The diffusion window: the DWI on the left, its ADC map beside it, then regions with their histogram. */
import type { ViewerOpenOptions } from '../../base/records/opening.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import { isAdcSeries } from '../../dicom/recognising/seriesRole.ts';
import { app } from '../../viewer/display/app.ts';
import { setActive } from '../../viewer/display/grid/activeViewport.ts';
import { regionStep } from '../../viewer/launcher/steps/regionStep.ts';
import { enterTool, goToStep, toolStep } from '../../viewer/launcher/steps/stepColumn.ts';
import type { StepAction, Tool } from '../../viewer/launcher/steps/tool.ts';
import { layOutSeries } from '../../viewer/launcher/steps/toolWindow.ts';
import { calculationBody } from './panel.ts';
import { calculateAndShow, currentSource, showScannerMap } from './showing.ts';
import { bValuesInUse, stateOf } from './state.ts';

/**
 * The first viewport whose series passes the test. Empty viewports are skipped, so a test never
 * receives undefined.
 */
const viewportWith = (test: (series: SeriesRecord) => unknown) =>
  app.viewports.find(({ series }) => series && test(series));

const isComputedMap = (series: SeriesRecord) => isAdcSeries(series) && series.images[0]?.adcCalculated;

/**
 * The first case that holds wins: a running calculation shows a resting button, then missing or
 * outdated maps offer a calculation, then an ADC map on the screen leads on to the regions.
 * Without any of these there is no next action.
 */
function calculationAction(): StepAction | null {
  const group = currentSource()?.group;
  if (group) {
    const { busy, dirty } = stateOf(group);
    if (busy) return { label: 'Расчёт ADC…', run: calculateAndShow, disabled: true };
    // Before the first calculation group.adc is undefined and equals no shown series, so the
    // calculation is offered. It is offered again when the map exists but has left the screen.
    if (bValuesInUse(group).length > 1 && (dirty || !viewportWith((series) => series === group.adc)))
      return { label: dirty && group.adc ? 'Пересчитать ADC' : 'Рассчитать ADC', run: calculateAndShow };
  }
  return viewportWith(({ images }) => images[0]?.isAdc) ? goToStep('ROI и гистограмма', 'hist') : null;
}

const ADC_TOOL: Tool = {
  id: 'adc',
  name: 'Диффузия и ADC',
  hideSteps: true,
  calcNote: true,
  owns: (series) => !!series.bGroup || isAdcSeries(series),
  layOut: (series) => layOutSeries('1x2', [series]),
  steps: [
    {
      id: 'adc-calc',
      name: 'Расчёт ADC',
      // The scanner's map does not complete this step, because its images lack the adcCalculated
      // mark.
      done: () => !!viewportWith(isComputedMap),
      body: calculationBody,
      next: calculationAction,
    },
    regionStep({
      id: 'hist',
      hint: 'Нарисуйте эллипс на карте ADC: среднее, медиана, P10 справа',
      chart: 'hist',
      on: 'map',
      // Regions belong on the map, so its viewport becomes the active one in place of the DWI's.
      prepare() {
        const viewport = viewportWith(isAdcSeries);
        if (viewport) setActive(viewport);
      },
      next: () => goToStep('К расчёту ADC', 'adc-calc'),
    }),
  ],
};

/** Computes the map, or shows the scanner's, beside the DWI of this window. */
export async function showMap(start: ViewerOpenOptions['adcStart']): Promise<void> {
  // For 'hist' or no start at all nothing is computed or shown.
  if (start === 'calculate') await calculateAndShow();
  else if (start === 'scanner') showScannerMap();
}

/**
 * The tool is entered first and its step opened next, because showMap puts the map into the window
 * that these two have set up. The promise settles after a requested calculation has ended.
 */
export async function openAdcTool(series: SeriesRecord, start: ViewerOpenOptions['adcStart']): Promise<void> {
  enterTool(ADC_TOOL, series);
  await toolStep(start === 'hist' ? 'hist' : 'adc-calc');
  await showMap(start);
}
