/** The mouse and the wheel on the picture. */
import { clamp } from '../../../base/numbers.ts';
import { effectiveButton, LEFT, MIDDLE, RIGHT } from '../../../viewer/mouse/press.ts';
import { wheelZoom } from '../../../viewer/mouse/wheelZoom.ts';
import { toggleDockSize } from '../dock/dockHead.ts';
import { renderMoving, renderStep, settle } from '../frames.ts';
import { MOST_PITCH } from '../scene/camera.ts';
import { middleOf, widthOf, windowAround } from '../scene/levels.ts';
import { type MouseAction, view } from '../state.ts';
import { canvas, followDrag } from './elements.ts';
import { rightAction } from './mouseActions.ts';
import { startContour } from './scissors.ts';

/**
 * A drag of 100 pixels turns by 1 radian, about 57 degrees.
 */
const RADIANS_PER_PIXEL = 0.01;
/** As much distance zooms by the factor e. */
const ZOOM_DRAG = 200;
/**
 * Level and width are fractions of the volume's range: 100 pixels down raise the level by 0.2, and
 * 100 to the right widen the window by 0.3.
 */
const LEVEL_PER_PIXEL = 0.002;
const WIDTH_PER_PIXEL = 0.003;
const NARROWEST = 0.01;

const limitZoom = (zoom: number) => clamp(zoom, 0.2, 20);

/** Each notes where the view stands at the press, and gives what sets it from the way of the mouse since. */
const DRAGS: Record<MouseAction, () => (dx: number, dy: number) => void> = {
  // The angles are set from those at the press plus the whole way since, so rounding doesn't add
  // up over many moves. Yaw may run on without end, but pitch stops at `MOST_PITCH` on either
  // side.
  turn() {
    const { yaw, pitch } = view.cam;
    return (dx, dy) => {
      view.cam.yaw = yaw - RADIANS_PER_PIXEL * dx;
      view.cam.pitch = clamp(pitch + RADIANS_PER_PIXEL * dy, -MOST_PITCH, MOST_PITCH);
    };
  },
  pan() {
    const { panX, panY, zoom } = view.cam;
    // Makes the shift match the way of the pointer at the current zoom. With a diagonal of 500 mm,
    // zoom 2 and a canvas 500 pixels high, one pixel is 0.5 mm.
    const mmPerPixel = view.vol!.diag / zoom / canvas.clientHeight;
    return (dx, dy) => Object.assign(view.cam, { panX: panX - dx * mmPerPixel, panY: panY + dy * mmPerPixel });
  },
  zoom() {
    const { zoom } = view.cam;
    // Equal distances multiply by equal factors: 200 pixels up give 2.72 times the zoom at the
    // press, 200 down divide by it.
    return (_, dy) => {
      view.cam.zoom = limitZoom(zoom * Math.exp(-dy / ZOOM_DRAG));
    };
  },
  win() {
    const { st } = view;
    const start = st.win[st.mode];
    return (dx, dy) => {
      // Dragging far to the left would make the width negative: 0.2 with 100 pixels gives -0.1, so
      // it is held at 0.01.
      const width = Math.max(NARROWEST, widthOf(start) + WIDTH_PER_PIXEL * dx);
      st.win[st.mode] = windowAround(middleOf(start) + LEVEL_PER_PIXEL * dy, width);
    };
  },
};

/**
 * Shift with the left button pans whatever mode is chosen. Null, for a button that isn't known
 * here, leaves the press without a drag.
 */
function actionOf(button: number, shift: boolean): MouseAction | null {
  if (button === LEFT) return shift ? 'pan' : view.leftMode;
  if (button === MIDDLE) return 'win';
  return button === RIGHT ? rightAction() : null;
}

function press(event: MouseEvent): void {
  // No scrolling by the pressed wheel. A slider that kept the focus would not follow the window.
  event.preventDefault();
  (document.activeElement as HTMLElement | null)?.blur();
  const button = effectiveButton(event);
  // With Shift the left button still pans while the scissors are on, so the volume can be moved
  // without leaving them.
  if (view.scissors && button === LEFT && !event.shiftKey) {
    startContour(event);
    return;
  }
  const action = actionOf(button, event.shiftKey);
  if (!action) return;
  // Must be called at the press and not in `move`, since it notes the state from which the drag is
  // measured.
  const drag = DRAGS[action]();
  const move = ({ clientX, clientY }: MouseEvent) => {
    drag(clientX - event.clientX, clientY - event.clientY);
    renderMoving();
  };
  // Settles only if the view is marked as interacting at the release, so a plain click needn't
  // cause another rendering.
  followDrag(move, () => view.st.interacting && settle());
}

function turnWheel(event: WheelEvent): void {
  event.preventDefault();
  view.cam.zoom = limitZoom(view.cam.zoom * wheelZoom(event));
  renderStep();
}

export function bindMouse(): void {
  canvas.addEventListener('mousedown', press);
  // Without `passive: false` the browser may ignore `preventDefault` in `turnWheel` and scroll the
  // page as well.
  canvas.addEventListener('wheel', turnWheel, { passive: false });
  canvas.addEventListener('contextmenu', (event) => event.preventDefault());
  canvas.addEventListener('dblclick', toggleDockSize);
}
