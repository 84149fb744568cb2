/**
 * What the image windows ask of programs that are not built yet. Such a program moves its lines from here into its own
 * file when it is built; until then, and in windows without it, these calls do nothing.
 */
import type { ImageRecord } from '../../base/records/images.ts';
import type { Vector } from '../../base/records/points.ts';
import type { ReportMeasure } from '../../base/records/report.ts';
import type { Viewport } from './viewport.ts';
import type { HeaderSeriesGroup } from './window/header.ts';

/** The plane of a turned window: three directions of length 1. */
export interface TurnedPlane {
  /** Right on the screen. */
  u: Vector;
  /** Down on the screen. */
  v: Vector;
  /** Through the slices. */
  n: Vector;
}

export interface AngiographyModule {
  pickPhase(viewport: Viewport, phase: number): void;
}

export interface PerfusionModule {
  picking: boolean;
}

declare module '../../kit/registry.ts' {
  interface PageModules {
    /** The pair of windows on two monitors. */
    MonitorLink: {
      /** The view that the other window sent is being taken over. */
      readonly applying: boolean;
      /** `panned` is the way that the image was just moved on the screen. */
      publish(viewport: Viewport, panned?: [dx: number, dy: number]): void;
      /** Tells the other window which things the doctor linked. */
      linking(): void;
      /** This is the second window of a pair. */
      readonly secondary: boolean;
      /** Offers a measurement to the other window's report; does nothing outside a pair. */
      measure(measure: ReportMeasure): void;
      /** True when the pair's first window took the report of the study. */
      routeReport(studyUid: string, action: 'show' | 'dictate'): Promise<boolean>;
    };

    // Reformatting modes.

    // Analysis programs.
    Angio: AngiographyModule;
    Motion: { loaded(image: ImageRecord): void };
    Perf: PerfusionModule;
    Subtract: {
      header(viewport: Viewport): string;
      /** What the program's windows switch between. */
      headerGroup(viewport: Viewport): HeaderSeriesGroup | null;
    };
  }
}
