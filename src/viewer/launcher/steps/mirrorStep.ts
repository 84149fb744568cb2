/** The step in which a region is compared with the other side. */
import { button } from '../../../kit/dom.ts';
import { app } from '../../display/app.ts';
import { refreshUi } from '../../display/redraw.ts';
import { axisOf } from '../../measurements/mirror/mirrorRegions.ts';
import { leaveMirror, lockAxis, mirrorMode, reflectRegions } from '../mirror.ts';
import { analysisMain, runAnalysis } from '../offers.ts';
import { holdsRegion, toolRois } from './regionStep.ts';
import type { Step, StepAction, StepBody } from './tool.ts';

function nextInMirror(finish: StepAction): StepAction | null {
  const viewport = app.active;
  if (!viewport) return null;
  if (!app.preMirror) return { label: 'Открыть зеркало', run: () => mirrorMode(viewport) };
  if (!axisOf(viewport)?.locked) return { label: 'Зафиксировать ось', run: () => lockAxis(viewport) };
  if (toolRois().some(({ mirrored, hasMirror }) => !mirrored && !hasMirror))
    return { label: 'Отразить ROI', run: () => reflectRegions(viewport) };
  return finish;
}

function leave(): void {
  leaveMirror();
  refreshUi();
}

/** The mirror's offers that the main button does not make already. */
function mirrorBody(mainLabel: string | undefined): StepBody | null {
  const series = app.active?.series;
  if (!app.preMirror || !series) return null;
  const offers = analysisMain(series).filter(({ id, name }) => id.startsWith('mirror-') && name !== mainLabel);
  return {
    key: JSON.stringify(offers),
    fill: (body) =>
      body.append(
        ...offers.map(({ id, name, title }) => button(name, () => runAnalysis(id), { title })),
        button('Выйти из зеркала', leave),
      ),
  };
}

/** `finish` is the main button once every region has its reflection. The program offers `mirrorItems` for its series. */
export function mirrorStep(finish: StepAction): Step {
  return {
    id: 'mirror',
    name: 'Зеркало',
    hint: 'Ось по средней линии, «Зафиксировать ось», затем «Отразить ROI»',
    run: () => app.active && mirrorMode(app.active),
    done: () => holdsRegion(({ mirrored }) => mirrored),
    body: () => mirrorBody(nextInMirror(finish)?.label),
    next: () => nextInMirror(finish),
  };
}
