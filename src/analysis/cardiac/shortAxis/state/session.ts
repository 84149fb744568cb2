/** The open window: its analysis, where the doctor is in it, and the tool in hand. Views follow its events. */
import { createEmitter, type Emitter } from '../../../../base/events.ts';
import type { PlacedImage } from '../../../../base/geometry/imagePlane.ts';
import type { CardiacWindow } from '../../shared/cardiacWindow.ts';
import type { PictureTool } from '../../shared/mouseScheme.ts';
import type { Brightness } from '../../shared/pictureTools.ts';
import type { Point } from '../../shared/view.ts';
import type { Kind, Slice } from '../core/labels.ts';
import type { Range } from '../core/modelInput.ts';
import type { Circle } from '../core/strokes.ts';
import { lgeResult, type StackPixels } from '../enhancement/lgeResults.ts';
import type { LgeStackResult } from '../enhancement/quantify.ts';
import type { LgeSettings } from '../enhancement/settings.ts';
import type { Analysis, Contours } from './analysis.ts';
import { type FunctionResults, results } from './functionResults.ts';

export type ContourTool = 'ring' | 'pencil' | 'click' | 'drag' | 'thresh';
export type LgeTool = 'remote' | 'excl' | 'mvo';
export type Tool = ContourTool | LgeTool | PictureTool;

export interface Frame {
  t: number;
  z: number;
}

export interface ShownFrame extends Frame {
  image: PlacedImage;
  /** Kept here, since the pixel cache may take the image's own away. Absent when it can't be read. */
  pixels: PlacedImage['pixels'];
  range: Range;
}

interface UndoEntry extends Frame {
  slices: (Frame & { slice: Slice })[];
  thresh: Set<string>;
  /** Before a run or a transfer, which replace more than slices. */
  contours?: Partial<Contours>;
  drawings?: Partial<LgeSettings>;
}

interface SessionEvents {
  /** Another frame is shown, or the same in another brightness. */
  frame: [];
  /** Only what lies over the picture changed. */
  overlay: [];
  /** Contours or decisions changed, and the numbers with them. */
  results: [];
  /** The tool, the brush, the cine, the tiles, a run or the undo list. */
  controls: [];
  /** The view should go to the heart. */
  findHeart: [];
  note: [text: string, warn: boolean];
  /** A step of a tool; null puts the resting text back. */
  hint: [text: string | null];
  runLine: [text: string];
}

export interface Session extends Frame, Omit<CardiacWindow, 'root'> {
  readonly a: Analysis;
  readonly events: Emitter<SessionEvents>;
  note(text: string, warn?: boolean): void;
  res: FunctionResults | null;
  shown: ShownFrame | null;
  wl: Brightness;
  tiles: boolean;
  /** Set while the cine plays. */
  stopCine: (() => void) | null;
  running: boolean;
  /** Something was to be saved while a run went on. */
  saveAfterRun: boolean;
  undo: UndoEntry[];

  tool: Tool;
  /** The label that the brush paints; 0 while it is off. */
  brush: number;
  /** The only line that the tools work with; null for the nearest. */
  kind: Kind | null;
  /** The line under the pointer. */
  hotKind: Kind | null;
  /** A tool is pressed: the frame stays as it is until the release. */
  pressed: boolean;
  /** An outline by clicks, and the line on which it began. */
  clicks: { pts: Point[]; kind: Kind | null } | null;
  preview: { pts: Point[]; closed?: boolean; dots?: boolean } | null;
  ring: Circle | null;

  /** Null until they are read. */
  lgePixels: StackPixels | null;
  lgeRes: LgeStackResult | null;
  showColour: boolean;
  /** Shift is held in late enhancement. */
  hideAll: boolean;
}

/** Black at 0, white at 0.773 of the phase's signal. */
export const WL0: Brightness = { c: 0.3865, w: 0.773 };

let latest: Session | undefined;

export const openSession = (): Session | undefined => (latest?.isOpen() ? latest : undefined);

export function createSession(a: Analysis, { signal, isOpen }: CardiacWindow): Session {
  const events = createEmitter<SessionEvents>();
  latest = {
    ...{ a, events, signal, isOpen },
    note: (text, warn = false) => events.emit('note', text, warn),
    ...{ t: a.lock?.ed ?? 0, z: a.nz >> 1, res: null, shown: null, wl: WL0, tiles: false, stopCine: null },
    ...{ running: false, saveAfterRun: false, undo: [] },
    ...{ tool: 'ring' as const, brush: 0, kind: null, hotKind: null, pressed: false },
    ...{ clicks: null, preview: null, ring: null },
    ...{ lgePixels: null, lgeRes: null, showColour: true, hideAll: false },
  };
  signal.addEventListener('abort', () => {
    latest = undefined;
  });
  return latest;
}

/** Computes all numbers anew and has them shown. */
export function refresh(s: Session): void {
  s.res = results(s.a);
  s.lgeRes = s.lgePixels && lgeResult(s.a, s.lgePixels);
  s.events.emit('results');
}

/** The picture on the screen is that of the open frame. */
export const isDisplayed = ({ shown, t, z }: Session): boolean => shown?.t === t && shown.z === z;

/** Asks before every change of contours or decisions: a run would overwrite it, or lose it when it is taken back. */
export function mayEdit(s: Session): boolean {
  if (s.running) s.note('Идёт автоматическая обводка: править контуры можно будет после неё.');
  return !s.running;
}
