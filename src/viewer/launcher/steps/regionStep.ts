/** The step in which the doctor draws regions for a chart. */
import type { Region } from '../../../base/records/measurements.ts';
import { askConfirmation } from '../../../kit/dialogs/confirm.ts';
import { button, el } from '../../../kit/dom.ts';
import { chartWhenRoi } from '../../charts/charts.ts';
import { app } from '../../display/app.ts';
import { refreshUi } from '../../display/redraw.ts';
import { measuresChanged } from '../../measurements/changed.ts';
import { measuresHere } from '../../measurements/lists/viewportLists.ts';
import { setRoiShare } from '../../measurements/mirror/roiSharing.ts';
import { removeMeasureObjects } from '../../measurements/remove.ts';
import { colourOf } from '../../measurements/shapes/curveColours.ts';
import { COLOR, isClosed } from '../../measurements/shapes/tools.ts';
import { setTool } from '../../workspace/tools/toolChoice.ts';
import { regionsOf } from '../mirror.ts';
import type { Step, StepBody } from './tool.ts';

/** The closed regions on the active viewport's slice. */
export const toolRois = (): Region[] => (app.active ? measuresHere(app.active) : []).filter((one) => isClosed(one));

/** Whether a viewport has such a region on any slice. */
export const holdsRegion = (test: (region: Region) => unknown = () => true): boolean =>
  app.viewports.some((viewport) => regionsOf(viewport).some(test));

function remove(regions: Region[]): void {
  removeMeasureObjects(regions);
  // Without this the selection would still point at a region that has been removed.
  if (regions.some((one) => one === app.selected)) app.selected = null;
  measuresChanged();
  refreshUi();
}

/** A single one may go as it does by its own button. */
async function removeAll(regions: Region[]): Promise<void> {
  // The list was taken at the click, so the number in the question is the number removed after the
  // answer.
  const question = `Удалить все ROI на этом срезе (${regions.length})?`;
  if (regions.length < 2 || (await askConfirmation(question, 'Удалить'))) remove(regions);
}

function regionRow(region: Region, index: number): HTMLElement {
  const dot = el('span', { className: 'chart-dot' });
  dot.style.background = colourOf(region) ?? COLOR;
  // The row can outlive the region objects it was built from, because an unchanged key keeps the
  // old body. The ✕ therefore asks `toolRois()` again and takes the region at its own position;
  // `slice` gives an empty list when that position is gone.
  return el(
    'div',
    { className: 'step-region' },
    dot,
    `ROI ${index + 1}`,
    region.mirrored && el('small', {}, 'отражённая'),
    button('✕', () => remove(toolRois().slice(index, index + 1)), {
      className: 'button plain',
      title: 'Удалить эту ROI',
    }),
  );
}

function sharingSwitch(): HTMLElement {
  // The `active` class is set only while the switch is built. A new choice shows because
  // `app.roiShare` is part of the body's key, so a change of it makes the body build anew.
  const choice = (text: string, shared: boolean) =>
    button(
      text,
      () => {
        setRoiShare(shared);
        refreshUi();
      },
      { className: app.roiShare === shared ? 'active' : '' },
    );
  const title = 'Где видна ROI, нарисованная на карте';
  return el(
    'div',
    { className: 'choice-row', title },
    choice('На всех картах', true),
    choice('Только на этой карте', false),
  );
}

interface RegionStep extends Pick<Step, 'id' | 'hint' | 'next'> {
  chart: 'tic' | 'hist';
  /** Where the doctor draws; it changes the words. */
  on: 'image' | 'map';
  /** Offers the choice whether a region shows on all maps. */
  sharing?: boolean;
  /** Runs first, for example to make the map's viewport active. */
  prepare?(): void;
}

function regionBody({ on, sharing }: RegionStep): StepBody {
  const regions = toolRois();
  // Holds just what the rows display. Going from one region to two, or recolouring one, changes
  // the key; moving or resizing a region doesn't, so the rows stay in place.
  return {
    key: JSON.stringify([app.roiShare, regions.map((one) => [colourOf(one), one.mirrored])]),
    fill(body) {
      if (sharing) body.append(sharingSwitch());
      const invitation =
        on === 'map'
          ? 'Нарисуйте эллипс на карте мышью: инструмент уже выбран'
          : 'Нарисуйте эллипс на снимке мышью: инструмент уже выбран';
      // Uses the same list as the key, so the rows agree with it. The button for all regions reads
      // the list afresh at the click instead.
      if (!regions.length) body.append(el('p', { className: 'step-note' }, invitation));
      else
        body.append(
          ...regions.map(regionRow),
          button('Удалить все ROI на срезе', () => void removeAll(toolRois())),
        );
    },
  };
}

export function regionStep(options: RegionStep): Step {
  const { id, hint, next, chart, prepare } = options;
  return {
    id,
    name: 'ROI',
    hint,
    next,
    run() {
      prepare?.();
      // The invitation in the body says that the tool is already chosen, and this line makes that
      // true. It comes after `prepare`, which may change the active viewport.
      setTool('oval');
      chartWhenRoi(chart);
    },
    // Counts regions on any slice of any viewport, while the body lists those of the active slice.
    // The step can thus be marked done while the body still invites to draw.
    done: () => holdsRegion(),
    body: () => regionBody(options),
  };
}
