/**
 * What the mouse asks of modules that may not be loaded. Such a module moves its lines from here into its own file when
 * it is built.
 */
import type { Viewport } from '../display/viewport.ts';
import type { ImageRecord } from '../records/images.ts';
import type { VertebraLabel } from '../records/measurements.ts';
import type { ImagePoint, PatientPoint } from '../records/points.ts';

declare module '../kit/registry.ts' {
  interface PageModules {
    /** The vertebra label whose plate or point lies under a point of the window. */
    vertAt(viewport: Viewport, x: number, y: number): VertebraLabel | null;
    /** Nothing for a label too far from the image. */
    vertOnImage(image: ImageRecord, position: PatientPoint): ImagePoint | null;
    vertShown(viewport: Viewport): VertebraLabel[];
    /** Selects the label under the press, or places a new one. */
    vertClick(viewport: Viewport, point: ImagePoint, event: MouseEvent): void;
  }
}
