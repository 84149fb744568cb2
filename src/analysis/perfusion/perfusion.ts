/** Brain perfusion by dynamic susceptibility contrast. Loaded when it is first used. */
import './perfusion.css';
import { provide } from '../../kit/registry.ts';
import { viewerEvents } from '../../viewer/display/events.ts';
import { setLayer } from '../../viewer/display/frame/layers.ts';
import { studyOf } from '../../viewer/display/openStudies.ts';
import { renderToolBody } from '../../viewer/launcher/steps/stepColumn.ts';
import { pick } from './arteryChoice.ts';
import { drawArteries } from './arteryMarks.ts';
import { graph } from './graph/graph.ts';
import { open } from './operations.ts';
import { closePanel } from './panel/panel.ts';
import { perfusionEvents, state } from './state.ts';
import { layout } from './viewports.ts';

export { openPerfusion, showSettings } from './steps.ts';

/**
 * Types only: it lets the registry know what the name `Perf` stands for. The object itself is
 * handed over by `provide` below.
 */
declare module '../../kit/registry.ts' {
  interface PageModules {
    Perf: typeof Perf;
  }
}

export const Perf = {
  open,
  layout,
  graph,
  pick,
  // A getter, because a plain property would keep the value from the moment of loading.
  get picking(): boolean {
    return state.picking;
  },
};

// From here on the module acts as it loads, so the marks layer and both listeners exist only after
// the first import.
provide('Perf', Perf);
setLayer('perfusionMarks', drawArteries);
perfusionEvents.on('dirtyChanged', () => renderToolBody());
viewerEvents.on('studyClosed', () => {
  // The event comes for any study. While the panel's series still belongs to an open one, nothing
  // changes; otherwise the panel closes and the state lets go of the closed series.
  if (studyOf(state.panelSeries)) return;
  closePanel();
  Object.assign(state, { panelSeries: undefined, lit: null });
});
