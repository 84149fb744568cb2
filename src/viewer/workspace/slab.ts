/** Thick slabs of the viewports, asked for by the controls, the keys and the edges of the scroll bar. */

import type { SlabMode, SlabSetting } from '../../base/records/volumes.ts';
import { addCommands } from '../../kit/commands/commands.ts';
import { byId } from '../../kit/dom.ts';
import { provide } from '../../kit/registry.ts';
import { showStatus } from '../../kit/status/status.ts';
import { app } from '../display/app.ts';
import { leaveModes } from '../display/modes.ts';
import { onRefreshUi, refreshUi } from '../display/redraw.ts';
import { thicknessText } from '../display/viewport/slabTexts.ts';
import type { Viewport } from '../display/viewport.ts';
import { formsVolume, showOneSeries } from '../studies/blocks/askBlock.ts';

declare module '../../kit/registry.ts' {
  interface PageModules {
    sideSlab: typeof sideSlab;
  }
}

const USUAL_MM = 20;
/** Where the slider gives no thickness. */
const FIRST_MM = 10;
/** The slider's end stands for the whole volume. */
const SLIDER_END = 150;

async function setSlab(mode: SlabSetting['mode'], mm: number, viewport = app.active): Promise<void> {
  if (!viewport?.series || (mode !== 'none' && !(await showOneSeries(viewport)))) return;
  leaveModes('3d');
  const done = await viewport.setSlab(mode, mm);
  if (done) refreshUi();
  else if (!formsVolume(viewport)) showStatus('Толстый срез недоступен: серия не образует единый объём');
}

const waiting = new Map<Viewport, SlabSetting>();
const rebuilding = new Set<Viewport>();

/** While a viewport rebuilds its slab, only the last setting that comes for it counts. */
async function queueSlab(viewport: Viewport, setting: SlabSetting): Promise<void> {
  waiting.set(viewport, setting);
  if (rebuilding.has(viewport)) return;
  rebuilding.add(viewport);
  try {
    for (let next = waiting.get(viewport); next; next = waiting.get(viewport)) {
      waiting.delete(viewport);
      await setSlab(next.mode, next.mm, viewport);
    }
  } finally {
    rebuilding.delete(viewport);
    viewport.slabDragMm = null;
    viewport.placeSlabBar();
  }
}

/** The slab's edges on the scroll bar are dragged. Less than a slice makes a thin slice again. */
async function sideSlab(viewport: Viewport, mm: number): Promise<void> {
  if (!formsVolume(viewport)) {
    showStatus('MIP недоступен: серия не образует единый объём');
    return;
  }
  const { slab } = viewport;
  viewport.slabDragMm = mm;
  viewport.placeSlabBar();
  const thick: SlabSetting = { mode: slab.mode === 'none' ? 'mip' : slab.mode, mm };
  await queueSlab(viewport, mm < 1 ? { mode: 'none', mm: slab.mm } : thick);
}

const modeList = () => byId<HTMLSelectElement>('slab-mode');
const slider = () => byId<HTMLInputElement>('slab-mm');

function chooseThickness(mm: number): void {
  byId('slab-mm-val').textContent = thicknessText(mm);
  const { active } = app;
  const mode = modeList().value as SlabSetting['mode'];
  if (active?.series) void queueSlab(active, { mode: mode === 'none' ? 'mip' : mode, mm });
}

function refreshControls(): void {
  const { active } = app;
  const possible = formsVolume(active);
  const { mode, mm } = active?.slab ?? { mode: 'none', mm: USUAL_MM };
  const whole = byId<HTMLButtonElement>('slab-all');
  for (const control of [modeList(), slider(), whole]) control.disabled = !possible;
  modeList().value = mode;
  const isWhole = mode !== 'none' && !Number.isFinite(mm);
  whole.classList.toggle('on', isWhole);
  whole.ariaPressed = String(isWhole);
  // It is being dragged.
  if (document.activeElement === slider()) return;
  slider().value = String(Number.isFinite(mm) ? mm : SLIDER_END);
  byId('slab-mm-val').textContent = thicknessText(mm);
}

/** A slab that is on keeps its thickness; a new one takes the slider's. */
export function chooseSlab(mode: SlabSetting['mode']): void {
  const slab = app.active?.slab;
  void setSlab(mode, slab && slab.mode !== 'none' ? slab.mm : Number(slider().value) || FIRST_MM);
}

/** Switches a mode on, or back to thin slices. */
function toggle(mode: SlabMode): void {
  const slab = app.active?.slab;
  void setSlab(slab?.mode === mode ? 'none' : mode, slab?.mm ?? USUAL_MM);
}

export function startSlab(): void {
  provide('sideSlab', sideSlab);
  addCommands({
    mip: { name: 'MIP вкл./выкл.', run: () => toggle('mip') },
    slabMinip: { name: 'Толстый срез MinIP вкл./выкл.', run: () => toggle('minip') },
    slabAvg: { name: 'Толстый срез среднее (AvgIP) вкл./выкл.', run: () => toggle('avg') },
    slabNone: { name: 'Обычный срез', run: () => void setSlab('none', app.active?.slab.mm ?? USUAL_MM) },
  });
  modeList().addEventListener('change', () => {
    const mm = app.active?.slab.mm ?? Number(slider().value);
    void setSlab(modeList().value as SlabSetting['mode'], mm);
  });
  slider().addEventListener('input', () => chooseThickness(Number(slider().value)));
  byId('slab-all').addEventListener('click', () => chooseThickness(Infinity));
  onRefreshUi(refreshControls);
}
