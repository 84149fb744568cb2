/** The automatic contour: it grows from the press, and dragging sideways widens or narrows what it takes. */

import { T } from '../../../i18n/language.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { showToolHint } from '../../display/hints.ts';
import { drawAll } from '../../display/redraw.ts';
import type { Draft } from '../../measurements/draft.ts';
import { type GrowContour, GrowCore } from '../../measurements/shapes/growCore.ts';
import type { Claim, Press } from '../press.ts';
import { finishDrawn } from './drawn.ts';

export const RAN_OUT = 'Контур растёкся за пределы структуры. Тяните влево, чтобы сузить';
export const RAN_OUT_DROPPED = 'Контур растёкся и не сохранён. Щёлкните снова и тяните влево, чтобы сузить';

/**
 * A share of 0.12 reads as ±12 %. Once the contour has run out, the warning takes the place of the
 * figure.
 */
const hintOf = ({ ran, share }: GrowContour) =>
  ran ? RAN_OUT : `Автоконтур: похожая яркость ±${Math.round(share * 100)} % окна. Тяните вправо — шире, влево — уже`;

export function startGrow(press: Press): Claim {
  const { viewport, image, point, index: slice, view } = press;
  // Point and window width stay those of the press, so the result depends on `dx` alone and
  // dragging back brings back the earlier contour.
  const grow = (dx: number) => GrowCore.contour(image, point, view.ww, dx);
  let grown = grow(0);
  if (!grown) {
    viewport.draft = null;
    showStatus(T('Автоконтур: здесь нет пикселей снимка'));
    viewport.draw();
    return 'done';
  }
  const draft: Draft = { type: 'pencil', slice, pts: [], auto: true };
  const show = ({ pts, edge }: GrowContour) => {
    // The draft is filled in place and not replaced, because `move` and `release` compare
    // `viewport.draft` with this very object to see whether it was dropped.
    Object.assign(draft, { pts, edge });
    showToolHint(T(hintOf(grown!)));
    viewport.draw();
  };
  viewport.draft = draft;
  show(grown);
  return {
    move({ dx }) {
      // Growing again is worth it only when the drag reaches another share.
      if (!press.moved || viewport.draft !== draft || GrowCore.share(dx) === grown!.share) return;
      // If nothing grows at this share, the last contour stays.
      grown = grow(dx) ?? grown;
      show(grown!);
    },
    release() {
      // A contour that has run out may still be narrowed during the drag; only the release
      // discards it. Otherwise `finishDrawn` commits four points or more and treats fewer as a
      // click.
      if (!grown!.ran || viewport.draft !== draft) {
        finishDrawn(press, draft, draft.pts.length >= 4);
        return;
      }
      viewport.draft = null;
      showStatus(T(RAN_OUT_DROPPED));
      drawAll();
    },
  };
}
