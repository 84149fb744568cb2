/** The subtraction window. Its two steps are two ways of working, and each keeps its own choice. */
import type { SeriesRecord } from '../../base/records/series.ts';
import { viewerEvents } from '../../viewer/display/events.ts';
import { studyOf } from '../../viewer/display/openStudies.ts';
import { currentStep, enterTool, setToolHeading, toolStep } from '../../viewer/launcher/steps/stepColumn.ts';
import type { Step } from '../../viewer/launcher/steps/tool.ts';
import { takeArrowKeys } from '../derivedMaps/arrowKeys.ts';
import { dynamicsOf } from './candidates.ts';
import { computeNow, stopComputing } from './computing.ts';
import { moveCurrent } from './layout.ts';
import { subtractionBody } from './panel.ts';
import { saveAction, stopWork } from './saving.ts';
import { type Mode, setDynamic, state } from './state.ts';

export { headerGroup, roleHeader } from './layout.ts';

function modeStep(mode: Mode, name: string): Step {
  async function run(): Promise<void> {
    await stopWork();
    if (currentStep() !== mode) return;
    state.mode = mode;
    await computeNow();
  }
  return { id: mode, name, run, body: subtractionBody, next: saveAction };
}

/** `chosen`: the doctor named the series, and so its dynamic. Otherwise one of several dynamics is not guessed. */
export async function openSubtractTool(series: SeriesRecord, chosen: boolean): Promise<void> {
  const steps = [modeStep('dyn', 'Динамика'), modeStep('man', 'Вручную')];
  enterTool({ id: 'subtract', name: 'Субтракция', steps, beforeClose: stopWork }, series);
  setToolHeading('После контраста − маска');
  takeArrowKeys(moveCurrent);
  viewerEvents.on('studyClosed', stopComputing);
  const dynamics = dynamicsOf(studyOf(series));
  const own = chosen ? dynamics.find((phases) => phases === series.phases) : undefined;
  setDynamic(own ?? (dynamics.length === 1 ? dynamics[0]! : null));
  await toolStep(dynamics.length ? 'dyn' : 'man');
}
