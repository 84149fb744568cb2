/** The keys of the short-axis window. */
import { T } from '../../../../i18n/language.ts';
import { hotkeys } from '../../../../kit/hotkeys/hotkeys.ts';
import { closeCardiac } from '../../shared/cardiacWindow.ts';
import { isUndoKey } from '../../shared/history.ts';
import { deleteStructure, setPhase, setTool, undo } from '../state/edits.ts';
import { goTo, stopCine, toggleTiles } from '../state/frames.ts';
import { run } from '../state/run.ts';
import type { Session, Tool } from '../state/session.ts';
import { CLICK_START, clicksEnd } from './outlineTools.ts';

/**
 * Turns key presses in the window into actions on the session. keyDown first handles Shift, then
 * leaves the key to a focused control if that control uses it, and otherwise takes the first match
 * from actionFor. Tools are found by looking up their hotkey names in this table backwards, so a
 * tool listed here needs no branch of its own. Only a key that found an action is kept from the
 * browser and from later listeners.
 */
export const TOOL_KEYS: Partial<Record<Tool, string>> = {
  ring: 'cdRing',
  pencil: 'cdPencil',
  click: 'cdClick',
  drag: 'cdDrag',
  thresh: 'cdThresh',
  wl: 'cdWl',
  pan: 'cdPan',
  zoom: 'cdZoom',
};

export interface KeyActions {
  toggleCine(): void;
  focusRvReview(): void;
  /** False when the drawing view was not enlarged. */
  leaveFocus(): boolean;
}

/** A tooltip with the action's key, where it has one. */
export function withKey(title: string, action: string | undefined): string {
  const key = action && hotkeys.label(action);
  return key ? `${T(title)} (${T(key)})` : title;
}

export function chooseTool(s: Session, tool: Tool): void {
  setTool(s, tool);
  if (tool === 'click') s.events.emit('hint', CLICK_START);
}

function hotkeyAction(s: Session, id: string, actions: KeyActions): (() => unknown) | undefined {
  const tool = (Object.keys(TOOL_KEYS) as Tool[]).find((name) => TOOL_KEYS[name] === id);
  if (tool) return () => chooseTool(s, tool);
  return {
    cdCine: actions.toggleCine,
    cdRvReview: actions.focusRvReview,
    cdHeart: () => s.events.emit('findHeart'),
    cdAuto: () => run(s),
    cdTiles: () => toggleTiles(s),
    cdEd: () => setPhase(s, 'ed'),
    cdEs: () => setPhase(s, 'es'),
  }[id];
}

/**
 * The order decides who wins: undo, then the line under the pointer, then an outline in progress,
 * then hotkeys, then the fixed keys. Escape during an outline by clicks therefore only returns to
 * the ring and does not reach the branch that closes the window.
 */
function actionFor(s: Session, event: KeyboardEvent, actions: KeyActions): (() => unknown) | undefined {
  const { key } = event;
  const { hotKind } = s;
  const stepPhase = (by: number) => () => {
    stopCine(s);
    void goTo(s, { t: s.t + by });
  };
  if (isUndoKey(event)) return () => undo(s);
  if (hotKind && (key === 'Delete' || key === 'Backspace')) return () => deleteStructure(s, hotKind);
  if (s.clicks && key === 'Enter') return () => clicksEnd(s);
  if (s.clicks && key === 'Escape') return () => setTool(s, 'ring');
  const hotkey = hotkeyAction(s, hotkeys.match(event, 'vurare'), actions);
  // A held key still counts as handled, so its default stays suppressed, but the hotkey runs only
  // on the first press.
  if (hotkey) return () => event.repeat || hotkey();
  return {
    // The chain stops at the first true value: a held key or a pressed tool does nothing, an
    // enlarged view is left, and only then does the window close.
    Escape: () => event.repeat || s.pressed || actions.leaveFocus() || closeCardiac(),
    ArrowLeft: stepPhase(-1),
    ArrowRight: stepPhase(1),
    ArrowUp: () => goTo(s, { z: s.z - 1 }),
    ArrowDown: () => goTo(s, { z: s.z + 1 }),
  }[key];
}

/** The focused control takes the key itself. */
function isForControl({ key, target }: KeyboardEvent): boolean {
  const within = (selector: string) => !!(target as Element).closest?.(selector);
  if (key === 'Enter' || key === ' ') return within('button, summary, select, input');
  return key.startsWith('Arrow') && within('.cd-cine-controls select, .cd-pane .cd-stepper');
}

/** While Shift is held in late enhancement, the bare image is shown. */
export function hideAll(s: Session, hidden: boolean): void {
  // Hiding is refused during a press, but showing again is not, so letting Shift go restores the
  // overlay.
  if (!s.a.lge || s.hideAll === hidden || (hidden && s.pressed)) return;
  s.hideAll = hidden;
  s.events.emit('overlay');
}

export function keyDown(s: Session, event: KeyboardEvent, actions: KeyActions): void {
  if (event.key === 'Shift' && !event.repeat) hideAll(s, true);
  const action = isForControl(event) ? undefined : actionFor(s, event, actions);
  if (!action) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  action();
}
