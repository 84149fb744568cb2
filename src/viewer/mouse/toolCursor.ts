/** The pointer over an image tells which tool the left button holds. */
import type { ToolId } from '../display/app.ts';
import { BY_ID, type RoiToolId } from '../measurements/shapes/tools.ts';

interface Art {
  size: number;
  /** The point that counts. */
  hot: [x: number, y: number];
  shapes: string;
}

const CURSOR_ART: Partial<Record<ToolId, Art>> = {
  zoom: {
    size: 24,
    hot: [10, 10],
    shapes: '<circle cx="10" cy="10" r="6.5"/><path d="m15 15 6 6M10 7.5v5M7.5 10h5"/>',
  },
  wl: {
    size: 24,
    hot: [12, 12],
    shapes: '<circle cx="12" cy="12" r="7"/><path d="M12 5v14"/><path d="M12 5a7 7 0 0 1 0 14z" fill="#fff"/>',
  },
  scroll: { size: 24, hot: [12, 12], shapes: '<path d="m7 8 5-5 5 5M7 16l5 5 5-5M9.5 12h5"/>' },
};

const SYSTEM: Partial<Record<ToolId, string>> = { pan: 'grab', text: 'text', cpr: 'crosshair' };

/** Four arms around an open centre, with the tool's own drawing in the corner. */
function crosshair(id: RoiToolId): Art {
  const drawing = id === 'cross' ? '' : `<g transform="translate(15 15) scale(.62)">${BY_ID.get(id)!.icon}</g>`;
  return { size: 32, hot: [10, 10], shapes: `<path d="M10 1v6M10 13v6M1 10h6M13 10h6"/>${drawing}` };
}

/** A dark edge under white lines reads on every image. */
function picture({ size, hot, shapes }: Art, fallback: string): string {
  const lines = (colour: string, width: number, opacity: number) =>
    `<g fill="none" color="${colour}" stroke="${colour}" stroke-width="${width}" opacity="${opacity}" stroke-linecap="round" stroke-linejoin="round">${shapes}</g>`;
  const layers = lines('#000', 3.6, 0.9) + lines('#fff', 1.4, 1);
  const markup = `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}">${layers}</svg>`;
  return `url("data:image/svg+xml,${encodeURIComponent(markup)}") ${hot.join(' ')}, ${fallback}`;
}

function make(id: ToolId): string {
  const art = CURSOR_ART[id];
  const tool = BY_ID.get(id)?.id;
  if (SYSTEM[id]) return SYSTEM[id];
  if (art) return picture(art, 'default');
  return tool && tool !== 'select' ? picture(crosshair(tool), 'crosshair') : '';
}

const cursorCache = new Map<ToolId, string>();

/** A value of the style property `cursor`; empty for the usual arrow. */
export function toolCursor(id: ToolId): string {
  const cursor = cursorCache.get(id) ?? make(id);
  cursorCache.set(id, cursor);
  return cursor;
}
