/** What the curved reformat asks of the vessel analysis, which runs on top of it and provides itself as `Vessels`. */
import type { ImagePoint, PatientPoint } from '../../base/records/points.ts';
import type { ViewTransform } from '../../base/records/views.ts';
import type { Layer } from '../../viewer/display/frame/layers.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';

interface VesselsModule {
  readonly on: boolean;
  /** The curved reformat ends; its points are still there. */
  stop(): void;
  /** At every frame of every viewport while the curved reformat is on, after the level marks. */
  draw: Layer;
  /** A tool waits for levels: a press on a straightened image goes to `pick`, with the section there. */
  readonly pending: unknown;
  pick(section: number): void;
  /** A press in a plane that grabbed no point. True when it was taken. */
  planeClick(point: PatientPoint, event: MouseEvent): boolean;
  /** True when one was waiting for a click. */
  dropTool(): boolean;
  /** A press on the cross-section. True when it begins to edit the contour. */
  editStart(viewport: Viewport, event: MouseEvent, point: ImagePoint, transform: ViewTransform): boolean;
  editMove(viewport: Viewport, point: ImagePoint): void;
  editEnd(): void;
}

declare module '../../kit/registry.ts' {
  interface PageModules {
    Vessels: VesselsModule;
  }
}
