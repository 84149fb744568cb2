import { overlap } from '../../../platform/overlap.ts';
import type { Platform, Rectangle } from '../../../platform/types.ts';

/** Which windows stand on one screen, by their places: a hidden window comes back where it stood. */
export function createScreens(platform: Pick<Platform, 'displays' | 'displayOf'>) {
  const seenOf = (place: Rectangle) =>
    platform.displays().reduce((sum, display) => sum + overlap(display.bounds, place), 0);
  return {
    onOneScreen: (a: Rectangle, b: Rectangle) => platform.displayOf(a).id === platform.displayOf(b).id,
    /** Most of it can be seen. Desktops may leave a strip of a window whose screen is gone. */
    isOnScreen: (place: Rectangle) => seenOf(place) > (place.width * place.height) / 2,
    /** All the room of the main screen. */
    mainRoom: () => platform.displays().find(({ primary }) => primary)?.workArea,
  };
}
