/** Everything that can be done with a mark by itself, whichever window shows it. */
import { provide } from '../kit/registry.ts';
import { fmtVal } from '../kit/wording/numbers.ts';
import { drawMark } from './drawing/drawMark.ts';
import { labelAt } from './drawing/labels.ts';
import { GrowCore } from './growCore.ts';
import { hitTest, segDist } from './hitTest.ts';
import { labelText } from './labelText.ts';
import { fmtLen, mirrorPts, mmDist, shapePts } from './millimetres.ts';
import { curveHandles, editOpenCurve, screenDistance } from './openCurve.ts';
import { insideTest } from './regions/insideTest.ts';
import { isCt, regionStats } from './regions/regionStats.ts';
import { BY_ID, HOVER_HANDLES, isClosed, PALETTE, ROI_TOOLS } from './tools.ts';
import { ADC_UNIT, valueText } from './valueText.ts';

/**
 * Gathers functions from several modules under one name, for code that takes them from the
 * registry instead of importing them. `drawMark` goes by the name `draw` here.
 */
export const Rois = {
  TOOLS: ROI_TOOLS,
  BY_ID,
  PALETTE,
  HOVER_HANDLES,
  ADC_UNIT,
  isClosed,
  isCt,
  fmtVal,
  fmtLen,
  valueText,
  mmDist,
  labelText,
  regionStats,
  insideTest,
  shapePts,
  mirrorPts,
  draw: drawMark,
  labelAt,
  hitTest,
  segDist,
  screenDistance,
  curveHandles,
  editOpenCurve,
};

/**
 * The types are derived with typeof, so a member added to `Rois` reaches the registry's type
 * without a second list.
 */
declare module '../kit/registry.ts' {
  interface PageModules {
    Rois: typeof Rois;
    GrowCore: typeof GrowCore;
  }
}

/**
 * Importing this module registers nothing; both names are provided only when this function runs.
 */
export function startRois(): void {
  provide('Rois', Rois);
  provide('GrowCore', GrowCore);
}
