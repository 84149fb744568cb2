/** When frames are drawn: small, coarse ones while the view moves, and the sharp one soon after. */
import { latestOnly } from '../../base/latestOnly.ts';
import { findBody, isBodyKnown } from './body.ts';
import { rayCaster } from './gpu/context.ts';
import { canvas } from './panel/elements.ts';
import { planFrame, QUALITY } from './scene/framePlan.ts';
import { type RenderState, refreshControls, view, viewEvents } from './state.ts';

const SETTLE_MS = 150;
/** One turn in about seven seconds. */
const SPIN_PER_SECOND = 0.9;
const LONGEST_SPIN_STEP = 0.1;

const frames = latestOnly();
let frameRequest = 0;
let settleTimer = 0;
let spinRequest = 0;
/** A moving picture is on the GPU. It is waited for: if each movement gave the last one up, none would ever show. */
let moving: { again: boolean } | null = null;

export function draw(): void {
  const { vol, st } = view;
  const caster = rayCaster();
  if (!vol || !caster?.textures.ready || !view.visible || !canvas.clientWidth || !canvas.clientHeight) return;
  if (moving) {
    moving.again = true;
    return;
  }
  if (st.mode === 'minip' && !isBodyKnown()) {
    void findBody().then((found) => found && render());
    return;
  }
  const inDevicePixels = (pixels: number) => Math.max(1, Math.round(pixels * devicePixelRatio));
  const size = { width: inDevicePixels(canvas.clientWidth), height: inDevicePixels(canvas.clientHeight) };
  const quality = st.lite ? QUALITY.lite : caster.software ? QUALITY.software : QUALITY.full;
  const camera = { ...view.cam };
  const plan = planFrame(caster.textures.volume!, camera, size, st.interacting, quality);
  const own = plan.moving ? { again: false } : null;
  moving = own;
  void caster.draw(plan, st, frames.begin()).then((shown) => {
    if (moving === own) moving = null;
    if (own?.again) requestFrame();
    if (!shown) return;
    view.shownCam = camera;
    if (!plan.moving && !frameRequest && !st.interacting) canvas.ariaBusy = 'false';
    viewEvents.emit('presented');
  });
}

function requestFrame(): void {
  canvas.ariaBusy = 'true';
  frameRequest ||= requestAnimationFrame(() => {
    frameRequest = 0;
    draw();
  });
}

/** Asks for a picture of the present state. Without a graphics card a sharp one takes seconds: a coarse one leads. */
export function render(): void {
  if (!view.visible) return;
  if (rayCaster()?.software) renderStep();
  else requestFrame();
}

/** For each move of a drag, which ends with `settle`. */
export function renderMoving(): void {
  clearTimeout(settleTimer);
  view.st.interacting = true;
  requestFrame();
}

export function settle(): void {
  clearTimeout(settleTimer);
  settleTimer = window.setTimeout(() => {
    view.st.interacting = false;
    requestFrame();
  }, SETTLE_MS);
}

/** For a movement that has no end of its own, as that of the wheel. */
export function renderStep(): void {
  renderMoving();
  settle();
}

export function changeAppearance(change: Partial<RenderState>): void {
  Object.assign(view.st, change);
  refreshControls();
  render();
}

export function setSpin(on: boolean): void {
  cancelAnimationFrame(spinRequest);
  view.st.spin = on;
  refreshControls();
  let before: number | undefined;
  const step = (now: number) => {
    view.cam.yaw -= Math.min(LONGEST_SPIN_STEP, ((now - (before ?? now)) / 1000) * SPIN_PER_SECOND);
    before = now;
    renderStep();
    spinRequest = requestAnimationFrame(step);
  };
  if (on) spinRequest = requestAnimationFrame(step);
}

/** Gives up the frames under way, frees the video memory and blanks the canvas. */
export function releaseGraphics(): void {
  frames.cancel();
  cancelAnimationFrame(frameRequest);
  clearTimeout(settleTimer);
  frameRequest = 0;
  moving = null;
  view.st.interacting = false;
  view.shownCam = null;
  rayCaster()?.release();
  viewEvents.emit('presented');
}
