/** The tools that mark and measure images, and all that the kinds of marks can do: a row for each. */

import type { Mark, MarkType } from './mark.ts';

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

/** A tool's key stands in the hotkey table. */
interface ToolRow {
  /** Its tool's and its marks' name. */
  name: string;
  /** Drawn with lines on a square of 24 units; for the mouse cursor. */
  icon: string;
  /** Its place in the measurement menu, which keeps the order of the rows. */
  group: 'lines' | 'regions' | 'xray' | 'angles' | 'labels';
  /** Begins on top of marks too; any other tool picks them up. */
  overMarks?: true;
}

interface MarkToolRow extends ToolRow, MarkRow {
  /** How a mark is made: by one drag between two points, a click for each point, a freehand drag or a single click. */
  kind: 'drag' | 'multi' | 'free' | 'click';
  /** A `multi` tool finishes by itself after as many points. */
  max?: number;
}

interface OtherToolRow extends ToolRow {
  kind: 'drag' | 'cross' | 'select';
  max?: undefined;
}

export interface MarkRow {
  /** How it is drawn (`drawing/outlines.ts`) and hit (`hitTest.ts`). */
  shape:
    | 'path'
    | 'outline'
    | 'rectangle'
    | 'ellipse'
    | 'twoLines'
    | 'point'
    | 'arrow'
    | 'freehand'
    | 'dashedCurve'
    | 'text'
    | 'cobb'
    | 'ventricles'
    | 'tttg'
    | 'pieces'
    | 'ellipsoid'
    | 'mirror'
    | 'none';
  /** What is measured (`labelText.ts`); `region` makes it a closed region with pixels inside. */
  value:
    | 'length'
    | 'pathLength'
    | 'curveLength'
    | 'twoLengths'
    | 'size'
    | 'angle'
    | 'cobb'
    | 'cardiothoracic'
    | 'ventricles'
    | 'tttg'
    | 'pixel'
    | 'region'
    | 'none';
  /**
   * With values below the image, the mark has its number and value beside its rightmost point, only its number there, or
   * its number at its corner. With `none` it isn't counted among the measurements and has no row.
   */
  badge: 'value' | 'numberAtPoint' | 'number' | 'none';
  /**
   * When its edit points show: under the mouse, where they can be dragged without selecting the mark first; always;
   * always, but not to be dragged (`fixed`); or while it is selected.
   */
  points: 'hover' | 'always' | 'fixed' | 'selected' | 'none';
  /** It can be copied into another viewport. */
  copies: boolean;
  /** With fewer points there is no mark. */
  min?: number;
  /** In place of the palette's next; null for none. */
  colour?: string | null;
  /** Its points may lie on several slices, which `sl` lists; `sometimes` for a kind that was once stored without. */
  slices?: 'always' | 'sometimes';
  /** Two lines drawn one by one: the second may begin where the first ended. */
  apart?: true;
  /** A long line that is pulled by a few of its points. */
  pulled?: true;
  /** Counts for the whole study: a copy for another map would be a second volume. */
  onceInStudy?: true;
  /** Its tool stays on the button, since several are made in a row. */
  toolStays?: true;
}

/** Made by no tool of the table. */
type MadeElsewhere = 'mirror' | 'cpr';
type MarkToolId = Exclude<MarkType, MadeElsewhere>;
/** An automatic contour is stored as `pencil`. */
type OtherToolId = 'grow' | 'cross' | 'select';
export type RoiToolId = MarkToolId | OtherToolId;

const DOT = 'fill="currentColor" stroke="none"';

const ROWS: Record<MarkToolId, MarkToolRow> & Record<OtherToolId, OtherToolRow> & Record<MadeElsewhere, MarkRow> = {
  length: {
    name: 'Длина',
    icon: '<path d="M5 19 19 5M2.5 16.5l5 5M16.5 2.5l5 5"/>',
    group: 'lines',
    kind: 'drag',
    shape: 'path',
    value: 'length',
    badge: 'value',
    points: 'hover',
    copies: true,
  },
  openCurve: {
    name: 'Открытая кривая',
    icon: '<path d="M4 19c11 2 5-15 16-14"/>',
    group: 'lines',
    kind: 'free',
    shape: 'path',
    value: 'pathLength',
    badge: 'value',
    points: 'hover',
    copies: true,
    pulled: true,
  },
  polyline: {
    name: 'Ломаная по точкам',
    icon: '<path d="m3 17 6-10 5 9 7-11"/>',
    group: 'lines',
    kind: 'multi',
    min: 2,
    shape: 'path',
    value: 'pathLength',
    badge: 'value',
    points: 'hover',
    copies: true,
  },
  oval: {
    name: 'Эллипс',
    icon: '<ellipse cx="12" cy="12" rx="9.5" ry="7"/>',
    group: 'regions',
    kind: 'drag',
    shape: 'ellipse',
    value: 'region',
    badge: 'number',
    points: 'hover',
    copies: true,
  },
  rect: {
    name: 'Прямоугольник',
    icon: '<rect x="3" y="5" width="18" height="14" rx="1.5"/>',
    group: 'regions',
    kind: 'drag',
    shape: 'rectangle',
    value: 'region',
    badge: 'number',
    points: 'selected',
    copies: true,
  },
  polygon: {
    name: 'Полигон',
    icon: '<path d="m12 3 9.5 7-3.6 10.5H6.1L2.5 10z"/>',
    group: 'regions',
    kind: 'multi',
    min: 3,
    shape: 'outline',
    value: 'region',
    badge: 'number',
    points: 'hover',
    copies: true,
  },
  pencil: {
    name: 'Замкнутый контур',
    icon: '<path d="m4 20 1.2-5L16 4.2l3.8 3.8L9 18.8zM13.5 6.7l3.8 3.8"/>',
    group: 'regions',
    kind: 'free',
    shape: 'outline',
    value: 'region',
    badge: 'number',
    points: 'none',
    copies: true,
  },
  grow: {
    name: 'Автоконтур',
    icon: `<path stroke-dasharray="3 2.5" d="M12 4c5-1.5 9 2 8 7s-4 9-9 8-8-4-7-9 4-4.8 8-6z"/><circle cx="12" cy="12" r="2" ${DOT}/>`,
    group: 'regions',
    kind: 'drag',
  },
  grow3d: {
    name: 'Автоконтур 3D',
    icon: `<path stroke-dasharray="3 2.5" d="M9 8c4-1 7.5 1.5 7 6s-3.5 7-7.5 6S2 17 2.5 13 6 8.8 9 8zM9 4.5c6-1 10.5 2.5 10.5 8.5M11 1.5c6.5-.5 11.5 4 11.5 10"/><circle cx="9" cy="14" r="2" ${DOT}/>`,
    group: 'regions',
    kind: 'drag',
    shape: 'pieces',
    value: 'none',
    badge: 'number',
    points: 'selected',
    copies: false,
    slices: 'always',
    onceInStudy: true,
  },
  ell3d: {
    name: 'Эллипсоид 3D',
    icon: '<ellipse cx="12" cy="12" rx="10" ry="8"/><path stroke-dasharray="2 2" d="M2 12c4 3.5 16 3.5 20 0M12 4c3.5 4 3.5 12 0 16"/>',
    group: 'regions',
    kind: 'drag',
    shape: 'ellipsoid',
    value: 'none',
    badge: 'number',
    points: 'selected',
    copies: false,
  },
  ctr: {
    name: 'Кардиоторакальный индекс',
    icon: '<path d="M7 8h10M7 5.5v5M17 5.5v5M3 17h18M3 14.5v5M21 14.5v5"/>',
    group: 'xray',
    kind: 'multi',
    max: 4,
    shape: 'twoLines',
    value: 'cardiothoracic',
    badge: 'value',
    points: 'always',
    copies: false,
    apart: true,
    toolStays: true,
  },
  angle: {
    name: 'Угол',
    icon: '<path d="M21 19H3L16 4M12 19a9 9 0 0 0-3.1-6.8"/>',
    group: 'angles',
    kind: 'multi',
    max: 3,
    shape: 'path',
    value: 'angle',
    badge: 'value',
    points: 'always',
    copies: true,
  },
  cobb: {
    name: 'Угол между двумя линиями',
    icon: '<path d="m3 4 18 5M3 20l18-5"/><path stroke-dasharray="2 2" d="M8 5.5c2 4 2 9 0 13"/>',
    group: 'angles',
    kind: 'multi',
    max: 4,
    shape: 'cobb',
    value: 'cobb',
    badge: 'value',
    points: 'always',
    copies: true,
    apart: true,
    slices: 'sometimes',
  },
  perp: {
    name: 'Перпендикулярные линии',
    icon: '<path d="M12 3v18M3 12h18"/>',
    group: 'angles',
    kind: 'multi',
    max: 4,
    shape: 'twoLines',
    value: 'twoLengths',
    badge: 'value',
    points: 'always',
    copies: true,
    apart: true,
  },
  axis: {
    name: 'Длинная и короткая ось',
    icon: '<path d="M4 20 20 4M8.5 8.5l7 7"/>',
    group: 'angles',
    kind: 'multi',
    max: 3,
    shape: 'twoLines',
    value: 'twoLengths',
    badge: 'value',
    points: 'always',
    copies: true,
  },
  diam: {
    name: 'Объём (эллипсоид)',
    icon: '<ellipse cx="12" cy="12" rx="10" ry="7"/><path stroke-dasharray="2 2" d="M2 12h20M12 5v14"/>',
    group: 'angles',
    kind: 'drag',
    min: 2,
    shape: 'path',
    value: 'size',
    badge: 'value',
    points: 'always',
    copies: false,
    colour: null,
    onceInStudy: true,
    toolStays: true,
  },
  rvlv: {
    name: 'Отношение ПЖ/ЛЖ',
    icon: '<path d="M7 8h10M7 5.5v5M17 5.5v5M3 17h18M3 14.5v5M21 14.5v5"/>',
    group: 'angles',
    kind: 'multi',
    max: 4,
    shape: 'ventricles',
    value: 'ventricles',
    badge: 'value',
    points: 'always',
    copies: false,
    apart: true,
    slices: 'always',
    toolStays: true,
  },
  tttg: {
    name: 'TT-TG',
    icon: '<path d="M3 20h18M8 9h8"/><path stroke-dasharray="2.5 2.5" d="M8 3v17M16 3v17"/>',
    group: 'angles',
    kind: 'multi',
    max: 4,
    shape: 'tttg',
    value: 'tttg',
    badge: 'number',
    points: 'fixed',
    copies: false,
    slices: 'always',
    toolStays: true,
  },
  point: {
    name: 'Точка',
    icon: `<circle cx="12" cy="12" r="7"/><circle cx="12" cy="12" r="2.2" ${DOT}/>`,
    group: 'labels',
    kind: 'click',
    shape: 'point',
    value: 'pixel',
    badge: 'numberAtPoint',
    points: 'selected',
    copies: true,
  },
  vert: {
    name: 'Позвонки',
    icon: '<rect x="6" y="2.5" width="12" height="5" rx="1.5"/><rect x="6" y="9.5" width="12" height="5" rx="1.5"/><rect x="6" y="16.5" width="12" height="5" rx="1.5"/>',
    group: 'labels',
    kind: 'click',
    shape: 'none',
    value: 'none',
    badge: 'none',
    points: 'selected',
    copies: false,
    toolStays: true,
  },
  text: {
    name: 'Текст',
    icon: '<path d="M5 8V5h14v3M12 5v14M9 19h6"/>',
    group: 'labels',
    kind: 'click',
    shape: 'text',
    value: 'none',
    badge: 'none',
    points: 'selected',
    copies: true,
    colour: null,
  },
  arrow: {
    name: 'Стрелка',
    icon: '<path d="M20 20 5 5M5 13V5h8"/>',
    group: 'labels',
    kind: 'drag',
    shape: 'arrow',
    value: 'none',
    badge: 'none',
    points: 'selected',
    copies: true,
  },
  draw: {
    name: 'Карандаш',
    icon: '<path d="M2 19c2.5-3.5 4.5-3.5 6 0s3.5 3 5 0M12 12l7-8 2.5 2.2-7 8-3.3 1z"/>',
    group: 'labels',
    kind: 'free',
    shape: 'freehand',
    value: 'none',
    badge: 'none',
    points: 'none',
    copies: true,
    colour: COLOR,
    toolStays: true,
    overMarks: true,
  },
  cross: {
    name: '3D-курсор',
    icon: '<path d="M12 1v8M12 15v8M1 12h8M15 12h8"/><circle cx="12" cy="12" r="3"/>',
    group: 'labels',
    kind: 'cross',
    overMarks: true,
  },
  select: {
    name: 'Выбор и перемещение',
    icon: '<path d="m5 3 14 8-6.3 1.8L9.5 19z"/>',
    group: 'labels',
    kind: 'select',
  },
  mirror: {
    shape: 'mirror',
    value: 'none',
    badge: 'none',
    points: 'selected',
    copies: false,
    colour: '#f2f2f2',
    toolStays: true,
  },
  // A curved path, which stored lists may hold.
  cpr: {
    shape: 'dashedCurve',
    value: 'curveLength',
    badge: 'value',
    points: 'always',
    copies: false,
    toolStays: true,
  },
};

/** A tool that makes marks of its own kind. */
export type MarkTool = MarkToolRow & { id: MarkToolId };
export type OtherTool = OtherToolRow & { id: OtherToolId; shape?: undefined };
export type RoiTool = MarkTool | OtherTool;

const TOOLS = Object.entries(ROWS).flatMap(([id, row]) => ('kind' in row ? [{ ...row, id } as RoiTool] : []));

/** In the order of the rows. Nothing for other tools, such as brightness or zoom, and for marks that no tool makes. */
export const BY_ID: ReadonlyMap<string, RoiTool> = new Map(TOOLS.map((tool) => [tool.id, tool]));

/** Of a later version: it is kept as it is and not drawn. */
const UNKNOWN: MarkRow = { shape: 'none', value: 'none', badge: 'number', points: 'selected', copies: false };

/** What marks of a type can do. */
export const kindOf = (type: MarkType): MarkRow => (Object.hasOwn(ROWS, type) ? ROWS[type] : UNKNOWN);

/** A region with pixels inside; automatic contours are among them, as `pencil`. */
export function isClosed<M extends Pick<Mark, 'type'>>(
  mark: M,
): mark is M & { type: 'rect' | 'oval' | 'polygon' | 'pencil' } {
  return kindOf(mark.type).value === 'region';
}
