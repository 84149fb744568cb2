/** The tools that mark and measure images, in the order of their table. Their keys stand in the hotkey table. */
/**
 * How a mark is made: by one drag between two points, one click for each point, a freehand drag or a single click.
 * The 3D cursor and the selection make no mark.
 */
export type RoiToolKind = 'drag' | 'multi' | 'free' | 'click' | 'cross' | 'select';

interface ToolRow {
  id: string;
  /** Its tool's and its marks' name. */
  name: string;
  kind: RoiToolKind;
  /** A `multi` tool finishes by itself after as many points. */
  max?: number;
  /** Makes a closed region. */
  closed?: true;
  /** Drawn with lines on a square of 24 units; for the mouse cursor. */
  icon: string;
}

const DOT = 'fill="currentColor" stroke="none"';

const ROWS = [
  {
    id: 'length',
    name: 'Длина',
    kind: 'drag',
    icon: '<path d="M5 19 19 5M2.5 16.5l5 5M16.5 2.5l5 5"/>',
  },
  {
    id: 'diam',
    name: 'Объём (эллипсоид)',
    kind: 'drag',
    icon: '<ellipse cx="12" cy="12" rx="10" ry="7"/><path stroke-dasharray="2 2" d="M2 12h20M12 5v14"/>',
  },
  {
    id: 'angle',
    name: 'Угол',
    kind: 'multi',
    max: 3,
    icon: '<path d="M21 19H3L16 4M12 19a9 9 0 0 0-3.1-6.8"/>',
  },
  {
    id: 'cobb',
    name: 'Угол между двумя линиями',
    kind: 'multi',
    max: 4,
    icon: '<path d="m3 4 18 5M3 20l18-5"/><path stroke-dasharray="2 2" d="M8 5.5c2 4 2 9 0 13"/>',
  },
  {
    id: 'perp',
    name: 'Перпендикулярные линии',
    kind: 'multi',
    max: 4,
    icon: '<path d="M12 3v18M3 12h18"/>',
  },
  {
    id: 'axis',
    name: 'Длинная и короткая ось',
    kind: 'multi',
    max: 3,
    icon: '<path d="M4 20 20 4M8.5 8.5l7 7"/>',
  },
  {
    id: 'ctr',
    name: 'Кардиоторакальный индекс',
    kind: 'multi',
    max: 4,
    icon: '<path d="M7 8h10M7 5.5v5M17 5.5v5M3 17h18M3 14.5v5M21 14.5v5"/>',
  },
  {
    id: 'rvlv',
    name: 'Отношение ПЖ/ЛЖ',
    kind: 'multi',
    max: 4,
    icon: '<path d="M7 8h10M7 5.5v5M17 5.5v5M3 17h18M3 14.5v5M21 14.5v5"/>',
  },
  {
    id: 'tttg',
    name: 'TT-TG',
    kind: 'multi',
    max: 4,
    icon: '<path d="M3 20h18M8 9h8"/><path stroke-dasharray="2.5 2.5" d="M8 3v17M16 3v17"/>',
  },
  {
    id: 'rect',
    name: 'Прямоугольник',
    kind: 'drag',
    closed: true,
    icon: '<rect x="3" y="5" width="18" height="14" rx="1.5"/>',
  },
  {
    id: 'oval',
    name: 'Эллипс',
    kind: 'drag',
    closed: true,
    icon: '<ellipse cx="12" cy="12" rx="9.5" ry="7"/>',
  },
  {
    id: 'draw',
    name: 'Карандаш',
    kind: 'free',
    icon: '<path d="M2 19c2.5-3.5 4.5-3.5 6 0s3.5 3 5 0M12 12l7-8 2.5 2.2-7 8-3.3 1z"/>',
  },
  { id: 'text', name: 'Текст', kind: 'click', icon: '<path d="M5 8V5h14v3M12 5v14M9 19h6"/>' },
  { id: 'arrow', name: 'Стрелка', kind: 'drag', icon: '<path d="M20 20 5 5M5 13V5h8"/>' },
  {
    id: 'openCurve',
    name: 'Открытая кривая',
    kind: 'free',
    icon: '<path d="M4 19c11 2 5-15 16-14"/>',
  },
  {
    id: 'polyline',
    name: 'Ломаная по точкам',
    kind: 'multi',
    icon: '<path d="m3 17 6-10 5 9 7-11"/>',
  },
  {
    id: 'polygon',
    name: 'Полигон',
    kind: 'multi',
    closed: true,
    icon: '<path d="m12 3 9.5 7-3.6 10.5H6.1L2.5 10z"/>',
  },
  {
    id: 'grow',
    name: 'Автоконтур',
    kind: 'drag',
    icon: `<path stroke-dasharray="3 2.5" d="M12 4c5-1.5 9 2 8 7s-4 9-9 8-8-4-7-9 4-4.8 8-6z"/><circle cx="12" cy="12" r="2" ${DOT}/>`,
  },
  {
    id: 'grow3d',
    name: 'Автоконтур 3D',
    kind: 'drag',
    icon: `<path stroke-dasharray="3 2.5" d="M9 8c4-1 7.5 1.5 7 6s-3.5 7-7.5 6S2 17 2.5 13 6 8.8 9 8zM9 4.5c6-1 10.5 2.5 10.5 8.5M11 1.5c6.5-.5 11.5 4 11.5 10"/><circle cx="9" cy="14" r="2" ${DOT}/>`,
  },
  {
    id: 'ell3d',
    name: 'Эллипсоид 3D',
    kind: 'drag',
    icon: '<ellipse cx="12" cy="12" rx="10" ry="8"/><path stroke-dasharray="2 2" d="M2 12c4 3.5 16 3.5 20 0M12 4c3.5 4 3.5 12 0 16"/>',
  },
  {
    id: 'pencil',
    name: 'Замкнутый контур',
    kind: 'free',
    closed: true,
    icon: '<path d="m4 20 1.2-5L16 4.2l3.8 3.8L9 18.8zM13.5 6.7l3.8 3.8"/>',
  },
  {
    id: 'point',
    name: 'Точка',
    kind: 'click',
    icon: `<circle cx="12" cy="12" r="7"/><circle cx="12" cy="12" r="2.2" ${DOT}/>`,
  },
  {
    id: 'vert',
    name: 'Позвонки',
    kind: 'click',
    icon: '<rect x="6" y="2.5" width="12" height="5" rx="1.5"/><rect x="6" y="9.5" width="12" height="5" rx="1.5"/><rect x="6" y="16.5" width="12" height="5" rx="1.5"/>',
  },
  {
    id: 'cross',
    name: '3D-курсор',
    kind: 'cross',
    icon: '<path d="M12 1v8M12 15v8M1 12h8M15 12h8"/><circle cx="12" cy="12" r="3"/>',
  },
  {
    id: 'select',
    name: 'Выбор и перемещение',
    kind: 'select',
    icon: '<path d="m5 3 14 8-6.3 1.8L9.5 19z"/>',
  },
] as const satisfies readonly ToolRow[];

export type RoiToolId = (typeof ROWS)[number]['id'];
export type RoiTool = Omit<ToolRow, 'id'> & { id: RoiToolId };

const ROI_TOOLS: readonly RoiTool[] = ROWS;

/** Nothing for other tools, such as brightness or zoom, and for marks that no tool makes. */
export const BY_ID: ReadonlyMap<string, RoiTool> = new Map(ROI_TOOLS.map((tool) => [tool.id, tool]));

/** Colour of a mark without its own, of the selected one, and of the sizes of an ellipsoid volume. */
export const COLOR = '#3cff8a';
export const SELECTED = '#ffd60a';
export const DIAM = '#5ac8fa';

/** New marks take these in turn. */
export const PALETTE = [
  '#3cff8a',
  '#5ac8fa',
  '#ff9f0a',
  '#ff6ad5',
  '#bf9bff',
  '#ff5f57',
  '#30d5c8',
  '#c7f464',
] as const;

/** Marks whose edit points show under the mouse and can be dragged without selecting the mark first. */
export const HOVER_HANDLES: ReadonlySet<string> = new Set(['oval', 'length', 'polyline', 'polygon', 'openCurve']);

/** Marks drawn as a thin line without points, until the mouse comes near. */
export const CLEAN: ReadonlySet<string> = new Set([...HOVER_HANDLES, 'pencil']);

const CLOSED: ReadonlySet<string> = new Set(ROI_TOOLS.filter((tool) => tool.closed).map((tool) => tool.id));

/** A region with pixels inside; automatic contours are among them, as `pencil`. */
export function isClosed<M extends { type: string }>(
  mark: M,
): mark is M & { type: 'rect' | 'oval' | 'polygon' | 'pencil' } {
  return CLOSED.has(mark.type);
}
