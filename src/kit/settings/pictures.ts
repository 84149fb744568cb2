/*
 * Holds the line drawings for options and wraps the chosen one in an `svg` element. They are put
 * together from shared pieces, and later shapes cover earlier ones, so outlines mostly come after
 * the fills.
 */
import { el } from '../dom.ts';

const MOUSE = '<rect x="15" y="2" width="18" height="28" rx="9"/><path d="M15 13h18M24 2v11"/>';
const LINES = { l: 'M12 24h24M12 28h16', m: 'M26 12h16M26 18h10', s: 'M18 6h22M18 16h22M18 26h22' };
const FRAME = '<rect x="6" y="3" width="36" height="26" rx="2"/>';
/**
 * `place` sets only the left edge and width. The light half of the system theme runs from 24 to
 * 42, where the full card ends too, and its lines are drawn with no stroke.
 */
const card = (colour: string, lines: string, place = 'x="6" width="36"') =>
  `<rect ${place} y="3" height="26" fill="${colour}"/><path d="M12 11h10M12 17h6M12 23h8" stroke="${lines}"/>`;

/** Small pictures of what an option does, on 48 × 32. The class `on` fills with the colour of what is chosen. */
const PICTURES: Record<string, Record<string, string>> = {
  osr_mouse: {
    wl: `<path class="on" d="M24 2a9 9 0 0 0-9 9v2h9Z"/>${MOUSE}`,
    scroll: `${MOUSE}<rect class="on" x="22" y="5" width="4" height="7" rx="2"/>`,
    right: `<path class="on" d="M24 2a9 9 0 0 1 9 9v2h-9Z"/>${MOUSE}`,
  },
  osr_thumbs: {
    l: `<rect class="on" x="12" y="3" width="24" height="17" rx="2"/><path d="${LINES.l}"/>`,
    m: `<rect class="on" x="6" y="8" width="16" height="15" rx="2"/><path d="${LINES.m}"/>`,
    s: `<path class="on" d="M8 3h6v6H8ZM8 13h6v6H8ZM8 23h6v6H8Z"/><path d="${LINES.s}"/>`,
  },
  osr_open_two: {
    '1': `${FRAME}<path d="M24 3v26"/>`,
    ready: `${FRAME}<path d="M24 3v26M6 16h36"/>`,
    '0': FRAME,
  },
  osr_theme: {
    dark: `${card('#1c1c1e', '#a4a9b0')}${FRAME}`,
    light: `${card('#cfd2d5', '#3f4349')}${FRAME}`,
    system: `${card('#1c1c1e', '#a4a9b0')}${card('#cfd2d5', 'none', 'x="24" width="18"')}${FRAME}`,
  },
};

/**
 * Undefined for an option without a drawing, which then becomes a plain button instead of a tile.
 * Each call makes a new element, since a node can stand in only one place.
 */
export function picture(key: string, value: string): HTMLElement | undefined {
  const shapes = PICTURES[key]?.[value];
  if (!shapes) return;
  const place = el('span', { className: 'tile-picture' });
  place.innerHTML = `<svg viewBox="0 0 48 32" aria-hidden="true">${shapes}</svg>`;
  return place;
}
