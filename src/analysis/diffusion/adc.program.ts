/*
 * Tells the launcher what diffusion work it can offer for a DWI or an ADC map, and on which series
 * the window opens. An offer chosen where no tool is open opens a program window and hands the
 * wanted start on to it; inside a tool the same offer works in place. The tool's module is
 * imported on demand, so listing the offers does not load it.
 */
import type { ViewerOpenOptions } from '../../base/records/opening.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import { isAdcSeries } from '../../dicom/recognising/seriesRole.ts';
import { provide } from '../../kit/registry.ts';
import { Charts } from '../../viewer/charts/charts.ts';
import { app } from '../../viewer/display/app.ts';
import { studyOf } from '../../viewer/display/openStudies.ts';
import type { AnalysisItem, ProgramEntry } from '../../viewer/launcher/programEntry.ts';
import { openProgramWindow } from '../../viewer/launcher/programWindow.ts';
import { bestSeries } from '../../viewer/launcher/seriesChoice.ts';
import { scannerAdc } from '../../viewer/studies/seriesFolders.ts';
import { scannerMapOf } from './matching.ts';

/** A program's window does the work itself; any other asks for the diffusion window. */
const starting =
  (adcStart: ViewerOpenOptions['adcStart']): AnalysisItem['run'] =>
  async (_, series) => {
    // A computed map exists in this window only: the new one opens on its DWI.
    if (!app.tool) return openProgramWindow('adc', series.computedFrom?.[0] ?? series, { adcStart });
    // The histogram is a chart over what is on the screen and needs no calculation; the other
    // starts go through showMap.
    return adcStart === 'hist' ? Charts.open('hist') : (await import('./adcTool.ts')).showMap(adcStart);
  };

const CALCULATE: AnalysisItem = {
  id: 'adc-calc',
  icon: 'calc',
  name: 'Рассчитать ADC',
  title: 'Рассчитать карту ADC по b-факторам этой DWI',
  run: starting('calculate'),
};

const HISTOGRAM: AnalysisItem = {
  id: 'hist',
  icon: 'hist',
  name: 'Гистограмма ADC',
  title: 'Нарисуйте ROI: среднее, медиана, P10',
  run: starting('hist'),
};

function dwiOffers(dwi: SeriesRecord): AnalysisItem[] {
  // The title carries the number of the map that was found: for map 750 it ends in "(серия 750)".
  const map = scannerAdc(dwi);
  if (!map) return [CALCULATE];
  const title = `Открыть ADC томографа (серия ${map.number})`;
  return [CALCULATE, { id: 'adc', icon: 'adc', name: 'ADC томографа', title, run: starting('scanner') }];
}

export const program: ProgramEntry = {
  name: 'Диффузия и ADC',
  // A DWI whose study is not open is matched against an empty list, which gives null.
  start: () => provide('Adc', { findScanner: (dwi) => scannerMapOf(dwi, studyOf(dwi)?.series ?? []) }),
  offers: { dwi: dwiOffers, adcMap: () => [HISTOGRAM] },
  // An ADC series is the second choice, for a study where no DWI is found.
  pickSeries: (study) => bestSeries(study, ({ bGroup }) => bGroup) ?? bestSeries(study, isAdcSeries),
  open: async (series, { adcStart }) => (await import('./adcTool.ts')).openAdcTool(series, adcStart),
};
