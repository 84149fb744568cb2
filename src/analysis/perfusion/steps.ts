/** The program's window: five steps in the column on the left. */
import type { SeriesRecord } from '../../base/records/series.ts';
import { yieldToPage } from '../../base/yielding.ts';
import { el } from '../../kit/dom.ts';
import { showStatus } from '../../kit/status/status.ts';
import { chartWhenRoi } from '../../viewer/charts/charts.ts';
import { app } from '../../viewer/display/app.ts';
import { toggleMaximize } from '../../viewer/display/grid/enlarging.ts';
import { refreshUi } from '../../viewer/display/redraw.ts';
import { Refusal } from '../../viewer/launcher/refusal.ts';
import { mirrorStep } from '../../viewer/launcher/steps/mirrorStep.ts';
import { regionStep } from '../../viewer/launcher/steps/regionStep.ts';
import { enterTool, goToStep, markStep, setToolHint, toolStep } from '../../viewer/launcher/steps/stepColumn.ts';
import type { StepBody, Tool } from '../../viewer/launcher/steps/tool.ts';
import { button } from './controls.ts';
import { groupOf, sourceOf } from './group.ts';
import { autoRun, open, recalc, type Stage, summary } from './operations.ts';
import { isPanelOpen, openPanel } from './panel/panel.ts';
import { NO_SERIES, state } from './state.ts';

/**
 * Keyed by `Stage`, so a new stage without a text fails type checking.
 */
const STAGES: Record<Stage, string> = { motion: 'Коррекция движения…', aif: 'Поиск артерий…', maps: 'Расчёт карт…' };

/**
 * Summary lines and one button for each map that is on screen. A map that no viewport shows gets
 * no button, since there would be nothing to enlarge.
 */
function mapsBody(source: SeriesRecord): StepBody {
  const { arteries, motion, leak, gaps, maps } = summary(source);
  const lines = [arteries, motion, leak, ...gaps];
  const shown = maps.flatMap(({ name, series }) => {
    const viewport = app.viewports.find((one) => one.series === series);
    return viewport ? [{ name, viewport, on: viewport === app.maxVp }] : [];
  });
  // `on` was read when the body was made, so the pressed state is right only for that moment.
  // After a click `refreshUi` brings the page up to date with the new enlarged viewport.
  const mapButton = ({ name, viewport, on }: (typeof shown)[number]) => {
    const enlarge = () => {
      toggleMaximize(viewport);
      refreshUi();
    };
    return Object.assign(button(name, enlarge, 'На всё окно; ещё щелчок — обратно 2 × 3'), { ariaPressed: String(on) });
  };
  // The key covers all that `fill` puts on the page: the lines, and for each button its name, its
  // viewport and its pressed state. The viewport goes in as its index, which keeps the whole
  // object out of the JSON text.
  return {
    key: JSON.stringify([lines, shown.map(({ name, viewport, on }) => [name, app.viewports.indexOf(viewport), on])]),
    fill: (body) =>
      body.append(
        el('div', { className: 'perf-summary' }, ...lines.map((line) => el('div', {}, line))),
        el('div', { className: 'perf-buttons' }, ...shown.map(mapButton)),
      ),
  };
}

/**
 * The steps belong to one source, but `done`, `needed` and `body` are functions that read the
 * group and the shared state when called. They follow a calculation without the tool being built
 * again.
 */
function toolFor(source: SeriesRecord): Tool {
  const group = groupOf(source);
  const hasMaps = () => !!group.perfMaps;
  // Two steps run this, and the check keeps the second from opening a panel that is already there.
  const showPanel = () => isPanelOpen() || openPanel();
  return {
    id: 'perf',
    name: 'Перфузия',
    calcNote: true,
    // Takes in maps as well as the source, so moving to a map does not leave the tool.
    owns: (series) => !!sourceOf(series),
    recalculation: { needed: () => state.dirty, run: recalc },
    steps: [
      {
        id: 'mask',
        name: 'Маска и фазы',
        hint: 'Проверьте маску мозга, полосы исходного уровня и первого прохода и движение головы',
        run: showPanel,
        done: hasMaps,
        next: () => goToStep('Дальше: артерия →', 'aif'),
      },
      {
        id: 'aif',
        name: 'Артерия',
        hint: 'Проверьте найденные артерии: наведите на строку — она подсветится на снимке, лишнюю уберите ✕',
        run: showPanel,
        done: () => !!group.perfOpts?.aif,
        next: () => goToStep('Дальше: карты →', 'maps'),
      },
      {
        id: 'maps',
        name: 'Карты',
        hint: 'Исходная серия и карты в окнах 2 × 3, листаются вместе. Щелчок по названию карты — на всё окно',
        run: open,
        done: hasMaps,
        body: () => mapsBody(source),
        next: () => goToStep('Дальше: ROI →', 'roi'),
      },
      regionStep({
        id: 'roi',
        hint: 'Нарисуйте эллипс на любой карте: кривая появится справа',
        chart: 'tic',
        on: 'map',
        sharing: true,
        next: () => goToStep('Сравнить со второй стороной →', 'mirror'),
      }),
      mirrorStep(goToStep('Готово: к картам', 'maps')),
    ],
  };
}

/**
 * The order matters: the tool and its first step come up, the page gets time to draw, then the
 * automatic run reports its stages. Only after it has succeeded do the panel and the next step
 * open. A series without a source ends with a status message, and no tool is entered.
 */
export async function openPerfusion(series: SeriesRecord): Promise<void> {
  const source = sourceOf(series);
  if (!source) return showStatus(NO_SERIES);
  enterTool(toolFor(source), source);
  markStep('mask');
  // The window shows its new layout before the series' many images are gathered.
  await yieldToPage();
  // Resolves to whether there is an artery, which decides between the maps and the artery step
  // below.
  const hasArtery = await autoRun(source, (stage) => {
    setToolHint(STAGES[stage]);
    showStatus(STAGES[stage]);
  }).catch((error: Error) => {
    // A `Refusal` already carries a sentence for the user and is shown as it stands; other errors
    // get a lead-in.
    setToolHint(error instanceof Refusal ? error.message : `Не удалось выполнить анализ: ${error.message}`);
    // Thrown again so that the steps below don't run on a failed analysis and the caller learns of
    // it.
    throw error;
  });
  // Needed for both outcomes: of the two steps that may follow, only `aif` has the panel as its
  // own action.
  await openPanel();
  await toolStep(hasArtery ? 'maps' : 'aif');
  // Written after the step change, so that it is the last hint set here and replaces the one about
  // checking arteries that were found.
  if (!hasArtery) setToolHint('Артерия не нашлась сама: нажмите «Указать» и щёлкните по артерии на исходной серии');
  chartWhenRoi('tic');
}

/** In the program's own window the panel shows with its steps only. */
export const showSettings = (): Promise<void> => (app.tool === 'perf' ? toolStep('aif') : openPanel());
