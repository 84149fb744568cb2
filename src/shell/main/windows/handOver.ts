import type { ProgramWindow, Rectangle } from '../../../platform/types.ts';
import type { Program } from '../program.ts';
import { createScreens } from './screens.ts';

/** Long enough for the eye to follow one window turning into another, short enough to never wait for it. */
const HAND_OVER_MS = 260;
const TICK_MS = 16;

const easeOut = (k: number) => 1 - (1 - k) ** 3;

/** Runs an action once, when a new window has its first frame; a later reload does not repeat it. */
export function whenReady(window: ProgramWindow, action: () => void): void {
  const stop = window.on('ready', () => {
    stop();
    action();
  });
}

/**
 * On one screen the database window and the viewers share one place. The one that comes forward takes the bounds of the
 * one in front and fades in over it; only then is the old one hidden. Windows on different screens stay where they are.
 */
export function createHandOver(program: Program) {
  const { onOneScreen } = createScreens(program.platform);
  /** Counts the hand-overs: the end of one counts only while no later one has begun. */
  let latest = 0;
  /** The window that comes forward now, and its place: on the way there the desktop reports others. */
  let coming: { window: ProgramWindow; place: Rectangle } | null = null;
  const fades = new WeakMap<ProgramWindow, NodeJS.Timeout>();

  function stopFade(window: ProgramWindow): void {
    clearInterval(fades.get(window));
    fades.delete(window);
  }

  /** A later fade of the same window takes the place of the one still running. */
  function fade(window: ProgramWindow, to: number, atEnd?: () => void): void {
    stopFade(window);
    const from = window.opacity;
    const start = performance.now();
    const timer = setInterval(() => {
      if (window.destroyed) return stopFade(window);
      const k = Math.min(1, (performance.now() - start) / HAND_OVER_MS);
      window.setOpacity(from + (to - from) * easeOut(k));
      if (k < 1) return;
      stopFade(window);
      atEnd?.();
    }, TICK_MS);
    fades.set(window, timer);
  }

  function bringForward(window: ProgramWindow): void {
    if (window.minimised) window.restore();
    window.show();
    window.focus();
  }

  /** Shows a window, in a place on its screen that is free now. */
  function appear(window: ProgramWindow, bounds: Rectangle | null): void {
    if (bounds && onOneScreen(bounds, window.bounds)) window.setBounds(bounds);
    window.setOpacity(0);
    bringForward(window);
    fade(window, 1);
  }

  /** What a hand-over still running would do at its end is not done any more. */
  function dropEnd(): void {
    latest += 1;
    coming = null;
  }

  /** The windows of a pair come and go together, and each takes turns with what stands on its own screen. */
  function handOver(from: ProgramWindow | null, to: ProgramWindow, origin?: Rectangle): void {
    const { monitors } = program;
    const arriving = monitors.together(to);
    const meetings = (from ? monitors.together(from) : []).flatMap((old) => arriving.map((next) => ({ old, next })));
    const { old, next } = meetings.find(({ old, next }) => onOneScreen(old.bounds, next.bounds)) ?? {
      old: null,
      next: to,
    };
    takeTurns(old, next, origin);
    for (const other of arriving) if (from && other !== next && !other.visible) bringForward(other);
    if (next !== to) bringForward(to);
  }

  function takeTurns(from: ProgramWindow | null, to: ProgramWindow, origin?: Rectangle): void {
    const before = coming;
    dropEnd();
    const number = latest;
    const shown = from && from !== to && !from.destroyed && from.visible && !from.minimised;
    if (!shown || process.env.OSTV_SELFTEST) {
      stopFade(to);
      to.setOpacity(1);
      bringForward(to);
      return;
    }

    let target = before?.window === from ? before.place : from.bounds;
    if (program.windows.isCleanFull(from)) {
      // The place the window goes back to; the desktop may need a moment to put it there.
      target = from.normalBounds;
      program.windows.setCleanFull(from, false);
      from.setFullScreen(false);
      program.bridge.send(from, 'onMenu', 'clean-off');
    } else if (from.fullScreen) {
      // A full screen has no place to take over: the new window gets one of its own.
      stopFade(to);
      to.setOpacity(1);
      bringForward(to);
      to.setFullScreen(true);
      return;
    }

    coming = { window: to, place: target };
    to.setOpacity(0);
    to.setBounds(origin ?? target);
    bringForward(to);
    if (origin) to.setBounds(target, true);
    fade(to, 1, () => {
      if (number !== latest) return;
      coming = null;
      if (!from.destroyed) {
        from.hide();
        from.setOpacity(1);
      }
      to.setBounds(target);
    });
  }

  return { handOver, appear, dropEnd };
}
