/**
 * What the image windows ask of modules above them. Such a module moves its lines from here into its own file when it
 * is built; until then, and in windows without it, these calls do nothing.
 */
import type { ImageRecord } from '../records/images.ts';
import type { ImagePoint, Vector } from '../records/points.ts';
import type { PlanRange, SeriesRecord } from '../records/series.ts';
import type { Viewport } from './viewport.ts';

/** What a window's header switches between: series, or stretches of the window's own series. */
export interface HeaderSeriesGroup {
  kind: 'phase' | 'b' | 'echo' | 'part' | 'block' | 'contrast' | 'result';
  members: (SeriesRecord | PlanRange)[];
  /** The joined scroll of all blocks. */
  combined?: SeriesRecord;
  /** The stretch that holds the shown slice. */
  current?: SeriesRecord | PlanRange;
  /** Set where a tool switches its members itself. */
  select?(member: SeriesRecord | PlanRange): void;
}

/** The plane of a turned window: three directions of length 1. */
export interface TurnedPlane {
  /** Right on the screen. */
  u: Vector;
  /** Down on the screen. */
  v: Vector;
  /** Through the slices. */
  n: Vector;
}

/** The series that is laid over an image. */
export interface Overlay {
  /** Its shift in image pixels. */
  dx: number;
  dy: number;
  /** Its own brightness. */
  ww: number;
  wc: number;
}

/** A second series over the image. The module that lays it there adds what else can be done with it. */
export interface FusionModule {
  start(viewport: Viewport, series: SeriesRecord): void;
  stop(viewport: Viewport): void;
}

/** The state of the curved reformat. */
export interface CurvedReformat {
  on: boolean;
  vessel: boolean;
  /** Degrees. */
  angle: number;
  vp?: Viewport;
  vp2?: Viewport;
  series?: SeriesRecord;
}

export interface AngiographyModule {
  pickPhase(viewport: Viewport, phase: number): void;
}

export interface PerfusionModule {
  sliceChanged(viewport: Viewport): void;
}

declare module '../kit/registry.ts' {
  interface PageModules {
    // The grid of windows.
    closeViewport(viewport: Viewport): void;
    /** 0 makes a thin slice again. */
    sideSlab(viewport: Viewport, mm: number): Promise<void>;

    // Toolbar, selection, cine.
    updateXrayPresets(image: ImageRecord | null): void;
    cineStop(): void;
    Cine: { vp: Viewport | null; phases: boolean };

    /** The pair of windows on two monitors. */
    MonitorLink: {
      /** The view that the other window sent is being taken over. */
      readonly applying: boolean;
      /** `panned` is the way that the image was just moved on the screen. */
      publish(viewport: Viewport, panned?: [dx: number, dy: number]): void;
      /** Tells the other window which things the doctor linked. */
      linking(): void;
    };

    // Reformatting modes.
    leaveOrtho(): void;
    detachFromOrtho(viewport: Viewport): void;
    followMpr3d(viewport: Viewport): void;
    syncMpr3dPlane(viewport: Viewport): void;
    cprFollowDepth(viewport: Viewport): void;
    cprLevelMoved(viewport: Viewport): void;
    Cpr: CurvedReformat;

    // Measuring.
    /** Moves the other windows to a point of this window's image. */
    crossAt(viewport: Viewport, point: ImagePoint): void;
    Charts: { refresh(): void };
    /** Drops an unfinished measurement that cannot go on. */
    dropDraft(viewport: Viewport, otherSeries: boolean): void;

    // Analysis programs.
    Fusion: FusionModule;
    Angio: AngiographyModule;
    Motion: { loaded(image: ImageRecord): void };
    Perf: PerfusionModule;
    Subtract: {
      header(viewport: Viewport): string;
      /** What the program's windows switch between. */
      headerGroup(viewport: Viewport): HeaderSeriesGroup | null;
    };
    syncLiverPair(viewport: Viewport): void;
  }
}
