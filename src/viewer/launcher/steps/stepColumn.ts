/** The column on the left of a program's window: its steps, a hint, the step's body and one main button. */
import './steps.css';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { byId } from '../../../kit/dom.ts';
import { app } from '../../display/app.ts';
import { setActive } from '../../display/grid/activeViewport.ts';
import { refreshUi } from '../../display/redraw.ts';
import type { Viewport } from '../../display/viewport.ts';
import { hintNext } from '../../workspace/nextStep.ts';
import { runReported } from '../programs.ts';
import { buildColumn, type Column, RECALCULATE } from './columnElements.ts';
import type { Step, StepAction, StepBody, Tool } from './tool.ts';
import { enterProgramWindow, toolHome } from './toolWindow.ts';

let open: { tool: Tool; column: Column } | null = null;
/** What the body shows, and which main button has pulsed. */
let bodyKey = '';
let pulsedKey = '';

/** Makes this window the program's workstation. The program then chooses its first step with `toolStep`. */
export function enterTool(tool: Tool, series: SeriesRecord): void {
  const column = buildColumn(tool, series);
  open = { tool, column };
  for (const button of column.steps) button.addEventListener('click', () => run(() => toolStep(button.dataset.step!)));
  column.main.addEventListener('click', () => run(() => shownStep()?.next?.()?.run()));
  column.recalculate.addEventListener('click', () => run(() => recalculate(tool, column.recalculate)));
  column.close.addEventListener('click', () => void runReported(() => tool.beforeClose?.()).then(() => window.close()));
  byId('grid').before(column.root);
  enterProgramWindow(tool, series);
}

const run = (work: () => unknown) => void runReported(work).then(refreshUi);

async function recalculate({ recalculation }: Tool, button: HTMLButtonElement): Promise<void> {
  Object.assign(button, { disabled: true, textContent: 'Считаю…' });
  try {
    await recalculation?.run();
  } finally {
    Object.assign(button, { disabled: false, textContent: RECALCULATE });
  }
}

export const currentStep = (): string | undefined => open?.column.root.dataset.step;

const shownStep = (): Step | undefined => open?.tool.steps.find(({ id }) => id === currentStep());

/** Where a program docks a panel that stays through the steps. The column's `data-step` names the current one. */
export const toolSlot = (): HTMLElement | undefined => open?.column.slot;

export function setToolHint(text: string): void {
  if (open) open.column.hint.textContent = text;
}

/** A text of the program in place of the series' description. */
export function setToolHeading(text: string): void {
  if (open) Object.assign(open.column.heading, { className: '', textContent: text });
}

/** Makes a step current without running it. */
export function markStep(id: string): void {
  if (!open) return;
  const { root, steps, scroll } = open.column;
  if (id !== currentStep()) scroll.scrollTop = 0;
  root.dataset.step = id;
  for (const button of steps) button.classList.toggle('on', button.dataset.step === id);
  setToolHint(shownStep()?.hint ?? '');
}

function goToOwnSeries({ owns }: Tool): void {
  const showsOwn = ({ series }: Viewport) => !!series && (owns?.(series) ?? true);
  if (app.active && showsOwn(app.active)) return;
  const viewport = app.viewports.find(showsOwn);
  if (viewport) setActive(viewport);
  else toolHome();
}

/** Makes a step current and runs it. Steps don't wait for each other: the column shows the one chosen last. */
export async function toolStep(id: string): Promise<void> {
  if (!open) return;
  markStep(id);
  goToOwnSeries(open.tool);
  await shownStep()?.run?.();
  refreshUi();
  renderToolBody(true);
}

function fillBody(place: HTMLElement, body: StepBody | null | undefined): void {
  const focused = place.contains(document.activeElement) && (document.activeElement as HTMLElement).dataset.keep;
  place.replaceChildren();
  body?.fill(place);
  if (focused) place.querySelector<HTMLElement>(`[data-keep="${CSS.escape(focused)}"]`)?.focus({ preventScroll: true });
}

/** The main button pulses once when its step gets done, and again after the step was undone. */
function pulse(main: HTMLElement, step: Step | undefined, action: StepAction | null | undefined): void {
  const key = action && !action.disabled && step?.done?.() ? `${step.id}|${action.label}` : '';
  if (key === pulsedKey) return;
  pulsedKey = key;
  if (key) hintNext(main);
  else main.classList.remove('step-next');
}

/** Brings marks, body and buttons in line with the images. An unchanged body stays unless `force` is set. */
export function renderToolBody(force = false): void {
  if (!open) return;
  const { tool, column } = open;
  for (const [i, { done }] of tool.steps.entries()) column.steps[i]!.classList.toggle('done', !!done?.());
  const step = shownStep();
  const body = step?.body?.();
  const action = step?.next?.();
  const outdated = !!tool.recalculation?.needed();
  pulse(column.main, step, action);
  const key = JSON.stringify([step?.id, body?.key, action?.label, !!action?.disabled, outdated]);
  if (!force && key === bodyKey) return;
  bodyKey = key;
  fillBody(column.body, body);
  Object.assign(column.main, { hidden: !action, disabled: !!action?.disabled, textContent: action?.label ?? '' });
  column.recalculate.hidden = !outdated;
}

/** A main button that leads to another step. */
export const goToStep = (label: string, id: string): StepAction => ({ label, run: () => toolStep(id) });
