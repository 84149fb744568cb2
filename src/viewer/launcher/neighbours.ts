/** What the launcher asks of parts that are not built yet. Such a part moves its lines into its own file. */
import type { Viewport } from '../display/viewport.ts';

declare module '../../kit/registry.ts' {
  interface PageModules {
    mirrorAction(viewport: Viewport, what: 'axis' | 'lock' | 'all'): void;
    /** Reflects the regions and takes each pair to the perfusion source and all its maps. */
    mirrorToMaps(viewport: Viewport): void;
    setRoiShare(on: boolean): void;
  }
}
