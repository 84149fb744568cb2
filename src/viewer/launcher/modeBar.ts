/** The row under the toolbar: the mode of the active viewport, its next steps and the way out. */
import { keepRows } from '../../kit/barRows/barRows.ts';
import { byId, el } from '../../kit/dom.ts';
import { app } from '../display/app.ts';
import { refreshUi } from '../display/redraw.ts';
import type { Viewport } from '../display/viewport.ts';
import { launcherIcon } from './icons.ts';
import { mirrorItems } from './mirror.ts';
import { analysisList } from './offers.ts';
import type { AnalysisItem } from './programEntry.ts';
import { runReported } from './programs.ts';
import { currentMode, type ViewerMode } from './viewerModes.ts';

/** In a program's window the step column holds the commands of these modes. */
const IN_STEP_COLUMN = new Set(['dwi', 'adc', 'perfmap', 'dsc', 'dyn', 'mirror']);

let shownKey = '';

function content(): { mode?: ViewerMode; buttons: AnalysisItem[] } {
  const viewport = app.active;
  const mode = viewport ? currentMode(viewport) : undefined;
  if (!viewport || !mode || (app.tool && IN_STEP_COLUMN.has(mode.id))) return { buttons: [] };
  const buttons = mode.buttons ?? (viewport.series ? analysisList(viewport.series) : []);
  return { mode, buttons: [...buttons, ...stepsInMirror(viewport, buttons)] };
}

/** The mirror's own steps, where the series' programs don't offer them. */
function stepsInMirror({ series, orientation }: Viewport, offered: AnalysisItem[]): AnalysisItem[] {
  if (!app.preMirror || !series || orientation !== 'native') return [];
  return mirrorItems(series, false).filter(({ id }) => id !== 'mirror' && !offered.some((one) => one.id === id));
}

// The bar outlives changes of viewport and phase, so a button looks up what it does when it is pressed.
function press(id: string): void {
  // A mode's own buttons also work while one of its empty viewports is active.
  const viewport = app.active?.series ? app.active : app.viewports.find(({ series }) => series);
  const series = viewport?.series;
  const button = content().buttons.find((one) => one.id === id);
  if (series && button) void runReported(() => button.run(viewport, series)).then(refreshUi);
}

function leave(): void {
  const viewport = app.active;
  if (viewport) void runReported(() => content().mode?.exit?.run(viewport)).then(refreshUi);
}

function modeName({ name, icon, brand, hint = '' }: ViewerMode): HTMLElement {
  const parts = brand ? [brand, el('i', { className: 'mi-beta' }, 'бета')] : [launcherIcon(icon), name];
  return el('strong', { className: 'mode-name', title: hint }, ...parts);
}

function offerButton({ id, icon, name, title, rec }: AnalysisItem): HTMLElement {
  const star = rec && el('span', { className: 'mode-star', title: 'Рекомендуемый шаг' }, '★');
  const button = el('button', { type: 'button', className: 'button plain', title }, launcherIcon(icon), name, star);
  button.dataset.offer = id;
  button.addEventListener('click', () => press(id));
  return button;
}

function exitButton({ name, icon = 'back' }: NonNullable<ViewerMode['exit']>): HTMLElement {
  return el('button', { type: 'button', className: 'button mode-exit', onclick: leave }, launcherIcon(icon), name);
}

export function renderModebar(): void {
  const { mode, buttons } = content();
  const key = mode ? JSON.stringify([mode, buttons]) : '';
  if (key === shownKey) return;
  shownKey = key;
  const bar = byId('modebar');
  bar.hidden = !mode;
  bar.className = mode ? `mode-bar mode-${mode.id}` : 'mode-bar';
  if (!mode) {
    bar.replaceChildren();
    return;
  }
  const offers = buttons.map(offerButton);
  const row = el('div', { className: 'mode-offers' }, ...offers);
  bar.replaceChildren(modeName(mode), row, ...(mode.exit ? [exitButton(mode.exit)] : []));
  keepRows(row, 1, offers.toReversed());
}
