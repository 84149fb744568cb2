/** What the mouse buttons do at first, and again after a measurement or Esc. */
import { changePref, pref } from '../../kit/preferences/preferences.ts';
import type { ValueOf } from '../../kit/preferences/sections.ts';
import { app, type ToolId } from './app.ts';
import { refreshUi } from './redraw.ts';

export type SchemeId = ValueOf<'osr_mouse'>;

interface MouseScheme {
  left: ToolId;
  right: ToolId;
  /** The pressed wheel; absent where the doctor's own choice stays. */
  middle?: ValueOf<'osr_middle'>;
  /** Both buttons together. */
  both?: ToolId;
}

const MOUSE_SCHEMES: Record<SchemeId, MouseScheme> = {
  wl: { left: 'wl', right: 'zoom' },
  scroll: { left: 'scroll', right: 'zoom', middle: 'wl' },
  right: { left: 'scroll', right: 'wl', both: 'zoom' },
};

export const mouseScheme = (): MouseScheme => MOUSE_SCHEMES[pref('osr_mouse')];

/** The tool to which the left button returns. */
export const homeTool = (): ToolId => mouseScheme().left;

export function applyMouse(): void {
  const { left, right, middle } = mouseScheme();
  app.tools = { left, right };
  if (middle && pref('osr_middle') !== middle) changePref('osr_middle', middle);
  refreshUi();
}
