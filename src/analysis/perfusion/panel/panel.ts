/** The panel of the calculation's settings. A window has one at most; its controls change the settings at once. */
import type { SeriesRecord } from '../../../base/records/series.ts';
import { el } from '../../../kit/dom.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { app } from '../../../viewer/display/app.ts';
import { viewerEvents } from '../../../viewer/display/events.ts';
import { toolSlot } from '../../../viewer/launcher/steps/stepColumn.ts';
import { highlight } from '../arteryMarks.ts';
import { button } from '../controls.ts';
import { sourceOf } from '../group.ts';
import { build } from '../mapSeries.ts';
import { NO_SERIES, perfusionEvents, state } from '../state.ts';
import { arteryBlock } from './arteryBlock.ts';
import { float } from './floating.ts';
import { PreparationBlock } from './preparationBlock.ts';

/** What takes the open panel away. */
let undo: (() => void)[] = [];

/**
 * There is no separate flag: a list with steps in it means that a panel is open, so `openPanel`
 * must leave at least one.
 */
export const isPanelOpen = (): boolean => undo.length > 0;

export function closePanel(): void {
  for (const step of undo) step();
  undo = [];
  state.picking = false;
}

function calculateButton(source: SeriesRecord) {
  // `show` and `setBusy` use `root` before its declaration. That works because neither runs until
  // the button exists.
  const show = () => {
    const idle = state.dirty ? 'Пересчитать карты' : 'Рассчитать';
    root.textContent = root.disabled ? 'Считаю…' : idle;
    root.classList.toggle('primary', state.dirty);
  };
  const setBusy = (busy: boolean) => {
    root.disabled = busy;
    show();
  };
  const root = button('', () => {
    setBusy(true);
    // `finally` frees the button after a failure too, so the doctor can try again.
    return build(source, true).finally(() => setBusy(false));
  });
  root.classList.add('perf-calculate');
  show();
  return { root, show };
}

export async function openPanel(): Promise<void> {
  // The active viewport has the first say, then the others in their order. A viewport that shows a
  // map counts for the map's source.
  const source = [app.active, ...app.viewports].map((viewport) => sourceOf(viewport?.series)).find(Boolean);
  if (!source) return showStatus(NO_SERIES);
  // Awaited before the old panel is closed, so a failed calculation leaves that panel as it was.
  await build(source);
  closePanel();
  state.panelSeries = source;

  const arteries = arteryBlock(source);
  const preparation = new PreparationBlock(source, arteries.draw);
  const calculate = calculateButton(source);
  const close = button('✕', closePanel, 'Закрыть');
  close.classList.add('plain');
  const header = el('header', {}, el('b', {}, 'Настройка расчёта перфузии'), close);
  const root = el(
    'div',
    { className: 'perf-panel perf-stack' },
    header,
    preparation.root,
    arteries.root,
    calculate.root,
  );
  // Serves twice: when the mouse leaves the panel, and as the first step of closing, so no artery
  // stays highlighted.
  const putOut = () => highlight(source, null);
  root.addEventListener('mouseleave', putOut);

  // A picture gets its size only when its step or its folded section shows.
  const sizes = new ResizeObserver(() => {
    preparation.draw();
    arteries.drawPictures();
  });
  for (const canvas of root.querySelectorAll('.perf-picture')) sizes.observe(canvas);
  // Each observer and subscription made for the panel needs its counterpart here. Otherwise events
  // would go on redrawing a panel that has been removed.
  undo = [
    putOut,
    () => root.remove(),
    () => sizes.disconnect(),
    perfusionEvents.on('dirtyChanged', calculate.show),
    perfusionEvents.on('arteriesChanged', arteries.draw),
    perfusionEvents.on('litChanged', arteries.showLit),
    viewerEvents.on('sliceChanged', () => preparation.drawMask()),
  ];
  // The slot is looked up only while the perfusion tool is active. Without a slot the panel
  // floats, and what ends the floating joins the closing steps.
  const slot = app.tool === 'perf' && toolSlot();
  if (slot) slot.append(root);
  else {
    header.title = 'Перетащите, чтобы сдвинуть';
    undo.push(float(root, header));
  }
  // Comes after the panel is attached, because a canvas outside the document has no size and would
  // not be drawn.
  arteries.draw();
  await preparation.update();
}
