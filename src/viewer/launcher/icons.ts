/*
 * Holds the launcher's line drawings as SVG fragments and turns one of them into an element. The
 * table is the single source of the names: their type is derived from its keys, so an offer or
 * mode can't ask for an unknown drawing. The fragments have no svg element of their own;
 * launcherIcon passes them through lineDrawing before they become markup.
 */
import { el } from '../../kit/dom.ts';
import { lineDrawing } from '../../kit/menu/pictures.ts';

/** Strokes on a square of 24 units, for offers, modes and the panels of programs. */
export const ICONS = {
  adc: '<path d="M3 20h18M3 16c4 0 4.5-11 8-11s4 11 10 11"/>',
  subtract: '<path d="M5 12h14"/>',
  calc: '<path d="M5 12h14M12 5v14"/>',
  curve: '<path d="M4 3v17h17M7 17c3 0 3-9 7-10 2-.5 4-.5 6-.5"/>',
  hist: '<path d="M5 20v-6M9.7 20V5M14.3 20V9M19 20v-4"/>',
  heart: '<path d="M12 20.5 4.5 13a4.9 4.9 0 0 1 7.5-6.3 4.9 4.9 0 0 1 7.5 6.3zM5 13h4l1.5-3 3 6 1.5-3h4"/>',
  lungs: '<path d="M12 3v8l-3 2M12 11l3 2M9 7c-3 1-6 6-6 11 0 3 6 1 6-2zM15 7c3 1 6 6 6 11 0 3-6 1-6-2z"/>',
  dose: '<path d="M12 12h.01M9 12H3a9 9 0 0 1 4.5-7.8l3 5.2zM15 12h6a9 9 0 0 0-4.5-7.8l-3 5.2zM10.5 14.6l-3 5.2a9 9 0 0 0 9 0l-3-5.2z"/>',
  back: '<path d="M20 12H5M11 6l-6 6 6 6"/>',
  close: '<path d="m6 6 12 12M18 6 6 18"/>',
  vessel: '<circle cx="5" cy="19" r="2"/><circle cx="19" cy="5" r="2"/><path d="M7 19c9 0 1-14 10-14"/>',
  stenosis: '<path d="M3 7h4c3 0 3 3.5 5 3.5S14 7 17 7h4M3 17h4c3 0 3-3.5 5-3.5s2 3.5 5 3.5h4"/>',
  aneurysm: '<path d="M3 10h3c2 0 2-5 6-5s4 5 6 5h3M3 14h3c2 0 2 5 6 5s4-5 6-5h3"/>',
  ruler: '<path d="M3 16 16 3l5 5L8 21zM7 12l2 2M10 9l2 2M13 6l2 2"/>',
  copy: '<rect x="9" y="9" width="11" height="11" rx="2"/><path d="M6 15a2 2 0 0 1-2-2V6a2 2 0 0 1 2-2h7a2 2 0 0 1 2 2"/>',
  mirror: '<path d="M12 3v18" stroke-dasharray="2.5 3"/><path d="m7 8-4 4 4 4M17 8l4 4-4 4"/>',
  lock: '<rect x="5" y="11" width="14" height="9" rx="2"/><path d="M8 11V8a4 4 0 0 1 8 0v3"/>',
  angio: '<path d="M8 21v-9L3 5M8 12l5-7M11 8h5"/><circle cx="17" cy="17" r="4"/><path d="M17 15v2h1.5"/>',
  grid: '<rect x="4" y="4" width="16" height="16" rx="2"/><path d="M12 4v16M4 12h16"/>',
} as const;

/**
 * The union of the table's keys, such as 'adc' or 'grid'. Adding a drawing extends it, and
 * removing one makes the compiler point out each typed use.
 */
export type LauncherIcon = keyof typeof ICONS;

/**
 * Makes a new element on each call, so one icon can stand in several places of the page at once.
 */
export const launcherIcon = (name: LauncherIcon): HTMLElement =>
  el('span', { className: 'icon launcher-icon', innerHTML: lineDrawing(ICONS[name]) });
