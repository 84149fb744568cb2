/**
 * What the mouse asks of programs that are not built yet. Such a program moves its lines from here into its own file
 * when it is built.
 */

import type { ImageRecord } from '../../base/records/images.ts';
import type { VertebraLabel } from '../../base/records/measurements.ts';
import type { ImagePoint, PatientPoint } from '../../base/records/points.ts';
import type { StudyRecord } from '../../base/records/series.ts';
import type { Viewport } from '../display/viewport.ts';
import type { Claim, Press } from './press.ts';

declare module '../display/neighbours.ts' {
  interface AngiographyModule {
    /** Goes through the phases in the program's own windows. Answers whether it took the turn. */
    wheel(viewport: Viewport, event: WheelEvent): boolean;
  }
  interface PerfusionModule {
    pick(viewport: Viewport, point: ImagePoint): boolean;
  }
}

declare module '../../kit/registry.ts' {
  interface PageModules {
    /** The vertebra label whose plate or point lies under a point of the window. */
    vertAt(viewport: Viewport, x: number, y: number): VertebraLabel | null;
    vertPlateAt(viewport: Viewport, x: number, y: number): VertebraLabel | null;
    /** Nothing for a label too far from the image. */
    vertOnImage(image: ImageRecord, position: PatientPoint): ImagePoint | null;
    vertShown(viewport: Viewport): VertebraLabel[];
    vertList(study: StudyRecord): VertebraLabel[];
    /** Selects the label under the press, or places a new one. */
    vertClick(viewport: Viewport, point: ImagePoint, event: MouseEvent): void;

    /** The tools that draw in space. */
    startGrow3d(press: Press): Claim;
    startEllipsoid(press: Press): Claim;
    /** An ellipsoid in space is moved, or resized by a handle. */
    editEllipsoid(press: Press): Claim;
  }
}
