/** The state of the curved reformat in a viewer window. */
import type { PatientPoint } from '../../base/records/points.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import { app } from '../../viewer/display/app.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import type { CurvedStack } from '../../volumes/curvedStack.ts';
import type { SectionStack } from '../../volumes/sectionStack.ts';
import type { CurveLayout } from './curveLayout.ts';

export interface CurvedReformat {
  /** Rises at every start and stop: whoever has waited compares it before going on. */
  session: number;
  on: boolean;
  series: SeriesRecord | null;
  /** The curve's points, in its order. */
  pts: PatientPoint[];
  /** Of the straightened image about the curve, in degrees. */
  angle: number;
  /** The viewports of the straightened image, of the same turned by 90°, and of the cross-section. */
  vp: Viewport | null;
  vp2: Viewport | null;
  sec: Viewport | null;
  /** Points that clicks added lately: `w` is the one in `pts`, `t` its time. */
  added: { w: PatientPoint; t: number }[];
  /** The vessel analysis runs on top of the mode. It sets this and keeps the straight pieces through occlusions. */
  vessel: boolean;
  bridges: [PatientPoint, PatientPoint][];
}

declare module '../../viewer/display/viewport.ts' {
  interface Viewport {
    /** The curve that a result viewport straightens. */
    cpr?: CurveLayout | null;
    /** The straightened stack that the cross-section viewport cuts across. */
    sec?: CurvedStack | null;
  }
}

export const Cpr: CurvedReformat = {
  session: 0,
  on: false,
  series: null,
  pts: [],
  angle: 0,
  vp: null,
  vp2: null,
  sec: null,
  added: [],
  vessel: false,
  bridges: [],
};

/** Gives the question to ask after a wait: is this still the same run of the mode? */
export function thisSession(): () => boolean {
  const { session } = Cpr;
  return () => Cpr.session === session;
}

export const resultViews = (): Viewport[] => [Cpr.vp, Cpr.vp2, Cpr.sec].filter((viewport) => viewport !== null);

/** Shows the mode's series in a flat plane, where points are placed. */
export const isPlaneView = ({ series, orientation }: Viewport): boolean =>
  Cpr.on && series === Cpr.series && orientation !== 'curved' && orientation !== 'section';

export const planeViews = (): Viewport[] => app.viewports.filter(isPlaneView);

export const curvedStackOf = (viewport: Viewport | null): CurvedStack | null =>
  viewport?.stack?.plane === 'curved' ? (viewport.stack as CurvedStack) : null;

export const sectionStackOf = (viewport: Viewport | null): SectionStack | null =>
  viewport?.stack?.plane === 'section' ? (viewport.stack as SectionStack) : null;
