/**
 * Shapes that take a click for each point. The unfinished shape has one point more than were placed: the last one
 * follows the mouse.
 */

import { samePt, toScreen } from '../../../base/geometry/viewTransform.ts';
import type { ImagePoint } from '../../../base/records/points.ts';
import { T } from '../../../i18n/language.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { app } from '../../display/app.ts';
import type { Viewport } from '../../display/viewport.ts';
import { canMeasureCtr } from '../../measurements/canMeasureCtr.ts';
import { cobbPlanes } from '../../measurements/cobb.ts';
import { commit } from '../../measurements/commit.ts';
import type { Draft } from '../../measurements/draft.ts';
import { BY_ID, isClosed, kindOf, type MarkTool } from '../../measurements/shapes/tools.ts';
import { imageOfSlice } from '../../measurements/slicePlanes.ts';
import { POINT_REACH } from '../hits/editPoints.ts';
import type { Claim, Press } from '../press.ts';
import { stepHint } from './stepHints.ts';

/** The unfinished shape, if it takes a click for each point. */
export function growingShape({ draft }: Viewport): Draft | null {
  return draft && BY_ID.get(draft.type)?.kind === 'multi' ? draft : null;
}

const placed = ({ pts }: Draft): ImagePoint[] => pts.slice(0, -1);

export function placePoint(press: Press, tool: MarkTool): Claim {
  const { viewport, index } = press;
  if (tool.id === 'ctr' && !canMeasureCtr(viewport)) {
    showStatus(T('Для КТИ откройте рентгенограмму грудной клетки в проекции PA.'));
    return 'done';
  }
  const { draft } = viewport;
  const goesOn =
    draft?.type === tool.id &&
    (draft.sl !== undefined || draft.slice === index) &&
    (tool.id !== 'cobb' || draft._stack === viewport.stack);
  if (goesOn) addPoint(press, tool, draft);
  else beginShape(press, tool);
  return 'done';
}

function beginShape({ viewport, point, index: slice }: Press, { id: type, slices }: MarkTool): void {
  const draft: Draft = { type, slice, pts: [point, point] };
  if (slices) draft.sl = [slice];
  if (type === 'cobb') draft._stack = viewport.stack;
  stepHint(type, 1);
  viewport.draft = draft;
  viewport.draw();
}

function addPoint({ viewport, event, transform, point, index, x, y }: Press, tool: MarkTool, draft: Draft): void {
  const before = placed(draft);
  const count = before.length;
  const endsLine = count % 2 === 1;
  if (tool.id === 'cobb') {
    const refusal = cobbRefusal(viewport, draft, count);
    if (refusal) {
      showStatus(T(refusal));
      return;
    }
  }
  // The second press of a double click places nothing, even if the hand shook.
  if (event.detail > 1) return;
  // A line needs two different ends; a second line may begin where the first one ended.
  if (samePt(point, before.at(-1)!) && (endsLine || !tool.apart)) return;
  if (isClosed(draft) && count >= 3) {
    const [firstX, firstY] = toScreen(transform, before[0]!);
    if (Math.hypot(firstX - x, firstY - y) < POINT_REACH) {
      finishMulti(viewport);
      return;
    }
  }
  draft.pts = [...before, point, point];
  draft.sl?.push(index);
  stepHint(tool.id, count + 1);
  if (count + 1 === tool.max) finishMulti(viewport);
  else viewport.draw();
}

/** Why the shown slice can't take the angle's next point. */
function cobbRefusal(viewport: Viewport, { sl }: Draft, count: number): string | undefined {
  const { index, image } = viewport;
  if (count % 2) return sl![count - 1] === index ? undefined : 'Завершите линию на том же срезе.';
  const first = imageOfSlice(viewport, sl![0]!);
  return cobbPlanes(first, image, sl![0] === index)
    ? undefined
    : 'Для второй линии выберите параллельный срез этой серии.';
}

/** Ends the unfinished shape, and keeps it when it has enough points. */
export function finishMulti(viewport: Viewport): void {
  const draft = growingShape(viewport);
  if (!draft) return;
  const { type } = draft;
  const pts = placed(draft);
  if (type === 'cobb' && pts.length < 4) return;
  // A double click places its point twice.
  while (pts.length > 1 && samePt(pts.at(-1)!, pts.at(-2)!)) pts.pop();
  if (pts.length < (kindOf(type).min ?? BY_ID.get(type)!.max!)) {
    viewport.draft = null;
    viewport.draw();
    return;
  }
  draft.pts = pts;
  if (draft.sl) {
    draft.sl.length = pts.length;
    draft.slice = draft.sl.at(-1)!;
  }
  commit(viewport, draft);
  if (app.tools.left === type) stepHint(type, 0);
}

/** A shape can't go on in another series, nor a cardiothoracic index on another image. */
export function dropDraft(viewport: Viewport, otherSeries: boolean): void {
  if (otherSeries || viewport.draft?.type === 'ctr') viewport.draft = null;
}
