/** What the mode bar and the viewports' headers say while the curved reformat is on. */
import type { Orientation } from '../../base/records/volumes.ts';
import { app } from '../../viewer/display/app.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import type { AnalysisItem } from '../../viewer/launcher/programEntry.ts';
import type { ViewerMode } from '../../viewer/launcher/viewerModes.ts';
import { setTool } from '../../viewer/workspace/tools/toolChoice.ts';
import { backTo2D } from '../mpr/orthoMode.ts';
import { removeAllPoints } from './points.ts';
import { cprPlane } from './projection.ts';
import { Cpr, resultViews } from './state.ts';
import { cprVessel } from './trace.ts';

const HINT =
  'Точки вдоль структуры в любом окне, листайте между ними · тяните точку · ⌘/Ctrl + щелчок — точка в середину · ⌫ — убрать последнюю · ⌥ + колесо на результате — поворот';

/**
 * Built anew on each call, because the title depends on how many points there are: from a single
 * point the vessel is followed both ways, from several it is traced between the first and the
 * last.
 */
const traceButton = (): AnalysisItem => ({
  id: 'cpr-vessel',
  icon: 'vessel',
  name: 'Провести по сосуду',
  title:
    Cpr.pts.length === 1
      ? 'Сосуд найдётся сам от этой точки в обе стороны, по центру просвета'
      : 'Кривая сама пройдёт по просвету сосуда от первой точки до последней, через поставленные точки, по центру',
  run: cprVessel,
});

/**
 * Offered even while there are no points. Running it also gives the left button back to the curve
 * tool.
 */
const CLEAR_BUTTON: AnalysisItem = {
  id: 'cpr-clear',
  icon: 'close',
  name: 'Удалить все точки',
  title: 'Убрать кривую и начать заново',
  run: removeAllPoints,
};

/** The tool has no button in the toolbar: without this one, changing the brightness would cost the curve. */
const TOOL_BUTTON: AnalysisItem = {
  id: 'cpr-tool',
  icon: 'curve',
  name: 'Точки кривой',
  title: 'Снова ставить и двигать точки левой кнопкой',
  run: () => setTool('cpr'),
};

export function barMode(): ViewerMode | null {
  if (!Cpr.on) return null;
  // Tracing needs a point to start from, so its button is left out while the curve is empty.
  const buttons = [
    ...(Cpr.pts.length ? [traceButton()] : []),
    CLEAR_BUTTON,
    ...(app.tools.left === 'cpr' ? [] : [TOOL_BUTTON]),
  ];
  // Without the const assertion the id and the icon would widen to plain strings before they are
  // spread into the result.
  const mode = { id: 'cpr', icon: 'grid', hint: HINT, buttons } as const;
  return Cpr.vessel
    ? { ...mode, name: 'Сосуды (бета)', brand: 'Quillora Angio', exit: { name: 'К исходным снимкам', run: backTo2D } }
    : { ...mode, name: 'Криволинейная MPR', exit: { name: 'Вернуться в 2D', run: backTo2D } };
}

/**
 * Looked up by a viewport's place among the result views, so both have to keep the same order:
 * straightened image, second projection, cross-section.
 */
const RESULT_NAMES = ['Выпрямленный сосуд', 'Вторая проекция', 'Поперечное сечение'];
const PLANE_NAMES: Partial<Record<Orientation, string>> = {
  axial: 'Аксиальная',
  sagittal: 'Сагиттальная',
  coronal: 'Корональная',
};

/** In the vessel analysis a viewport is named by its role, not by its series. */
export function cprViewName(viewport: Viewport): string | undefined {
  if (!Cpr.vessel) return undefined;
  // A viewport that is not a result has the place -1, where the list holds nothing, so the lookup
  // falls through to the name of its plane. One that shows another series gets no name from here.
  const role = RESULT_NAMES[resultViews().indexOf(viewport)];
  return role ?? (viewport.series === Cpr.series ? PLANE_NAMES[cprPlane(viewport, viewport.image)] : undefined);
}
