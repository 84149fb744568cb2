/** Pictures of menu entries. */
import { type IconName, iconPath } from '../look/icons.ts';

/** Drawings for what has no icon of the program, on a square of 24 units. */
const MI = {
  ai: '<rect x="8" y="3" width="6" height="10" rx="3"/><path d="M5 10.5a6 6 0 0 0 12 0M11 16.5V20M8 20h6M20 3v4M18 5h4"/>',
  save: '<path d="M4 4h12l4 4v12H4zM8 4v5h7V4M8 20v-6h8v6"/>',
  invert: '<circle cx="12" cy="12" r="8.5"/><path d="M12 3.5a8.5 8.5 0 0 1 0 17z" fill="currentColor" stroke="none"/>',
  fit: '<rect x="3" y="3" width="18" height="18" rx="2"/><path d="M7 10V7h3M14 7h3v3M17 14v3h-3M10 17H7v-3"/>',
  flipV: '<path d="M3 12h18" stroke-dasharray="3 2.5"/><path d="m12 3 5 6H7zM12 21l5-6H7z"/>',
  film: '<rect x="3" y="4" width="18" height="16" rx="1.5"/><path d="M7.5 4v16M16.5 4v16M3 9h4.5M3 15h4.5M16.5 9H21M16.5 15H21"/>',
  print: '<path d="M7 9V3.5h10V9M7 17H4V9h16v8h-3"/><rect x="7" y="14" width="10" height="6.5"/>',
  ccw: '<path d="M5 5v5h5M5.5 9.5a8 8 0 1 1-1 5"/>',
  camera: '<path d="M3 7.5h4.5L9.5 5h5l2 2.5H21V19H3z"/><circle cx="12" cy="13" r="3.5"/>',
  copy: '<rect x="8.5" y="8.5" width="12" height="12" rx="1.5"/><path d="M5.5 15.5h-2v-12h12v2"/>',
} as const;

/**
 * The strokes take the text colour around them through `currentColor`. The shapes go in as markup,
 * unescaped.
 */
export const lineDrawing = (shapes: string): string =>
  `<svg viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="1.6" stroke-linecap="round" stroke-linejoin="round" aria-hidden="true">${shapes}</svg>`;

interface Picture {
  icon?: string;
  img?: string;
}

/**
 * Gives bare shapes, which still need `lineDrawing` around them; `icon` below gives an address for
 * an `img` instead.
 */
const drawn = (name: keyof typeof MI): Picture => ({ icon: MI[name] });
const icon = (name: IconName): Picture => ({ img: iconPath(name) });

const VIEWING = ['scroll', 'pan', 'zoom', 'wl'] as const;
/**
 * The four viewing tools have icons of their own names; any other value gets the general wheel.
 */
const wheel = (value: string) => icon(VIEWING.find((tool) => tool === value) ?? 'wheel');
/**
 * Other presets get undefined, and their rows are drawn without a picture.
 */
const preset = (value: string) => (value === 'save' ? drawn('save') : value === 'clear-u' ? icon('trash') : undefined);

/** By the part of the entry's id before the colon; the functions get the part after it. */
const BY_KIND: Record<string, (value: string) => Picture | undefined> = {
  p: preset,
  preset,
  inv: () => drawn('invert'),
  invert: () => drawn('invert'),
  zoom: (value) => (value === 'fit' ? drawn('fit') : icon('zoom')),
  // Only "3" turns the other way: `rot:3` gets the drawing `ccw`, `rot:1` the icon `rotate`.
  rot: (value) => (value === '3' ? drawn('ccw') : icon('rotate')),
  flip: (value) => (value === 'v' ? drawn('flipV') : icon('flip-h')),
  reset: () => icon('reset'),
  cine: () => drawn('film'),
  wheel,
  middle: wheel,
  print: () => drawn('print'),
  export: (value) => (value === 'copy' ? drawn('copy') : value === 'clip' ? drawn('film') : icon('export')),
  pacs: () => icon('pacs'),
  // The words may stand anywhere in the value, so "lock-x" would match as well as "lock".
  mirror: (value) => icon(/axis|lock|hide/.test(value) ? 'axis' : 'oval'),
  mlabels: () => icon('text'),
  fusion: () => icon('overlay'),
  'fusion-study': () => icon('overlay'),
  ov: () => icon('overlay'),
};

/** The picture that an entry has by its id alone. */
export function autoIcon(id: string | number = ''): Picture | undefined {
  // Only the first colon divides: "export:clip" gives "export" and "clip", while "p:a:b" gives "p"
  // and "a:b", the rest being joined again. A numeric id becomes text, so 3 is the kind "3", which
  // has no entry.
  const [kind = '', ...value] = String(id).split(':');
  // Ids are free text. Without `hasOwn` one such as "constructor" would find a function inherited
  // from Object.prototype and call it. An unknown kind gives undefined, which `pictureOf` spreads
  // without effect.
  return Object.hasOwn(BY_KIND, kind) ? BY_KIND[kind]!(value.join(':')) : undefined;
}
