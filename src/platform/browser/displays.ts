import type { Protocol } from 'devtools-protocol/types/protocol.js';
import { overlap } from '../overlap.ts';
import type { Display, Rectangle } from '../types.ts';
import type { Devtools } from './devtools.ts';
import { fitInto, newPlace } from './newPlace.ts';

/** The browser has no news of displays, but tells them at once when asked. */
const LOOK_EVERY_MS = 2000;

/** The frame of a maximised window that Windows hides beyond the display's edge. */
const MOST_FRAME = 16;
/** Linux tells the place of a window's content, which lies below its title. */
const MOST_TITLE = 48;

/** Until the browser has told the real ones. */
const UNKNOWN: Display = {
  id: 0,
  bounds: { x: 0, y: 0, width: 1920, height: 1080 },
  workArea: { x: 0, y: 0, width: 1920, height: 1080 },
  scale: 1,
  primary: true,
};

interface DisplayNews {
  added(display: Display): void;
  removed(display: Display): void;
}

/** The displays of the desktop, asked for again and again through any page that answers. */
export class Displays {
  all: Display[] = [UNKNOWN];
  #known = false;
  readonly #news: DisplayNews;
  readonly #somePage: () => Devtools | null;

  constructor(news: DisplayNews, somePage: () => Devtools | null) {
    this.#news = news;
    this.#somePage = somePage;
    setInterval(() => this.look(), LOOK_EVERY_MS).unref();
  }

  /** Settles once the real displays are known. */
  async learn(): Promise<void> {
    if (!this.#known) await this.look();
  }

  async look(): Promise<void> {
    // A page that closes meanwhile leaves the displays as they were.
    const answer = await this.#somePage()
      ?.send('Emulation.getScreenInfos')
      .catch(() => null);
    if (answer?.screenInfos.length) this.#compare(answer.screenInfos.map(readDisplay));
  }

  #compare(now: Display[]): void {
    const before = this.all;
    this.all = now;
    const isNew = !this.#known;
    this.#known = true;
    if (isNew) return;
    const without = (list: Display[], others: Display[]) => list.filter(({ id }) => !others.some((o) => o.id === id));
    for (const display of without(now, before)) this.#news.added(display);
    for (const display of without(before, now)) this.#news.removed(display);
  }

  /** Whether a rectangle is the whole work area of a display, beyond which Windows lets the frame of a window reach. */
  filledBy({ x, y, width, height }: Rectangle): boolean {
    const isEdge = (beyond: number) => beyond >= 0 && beyond <= MOST_FRAME;
    const isTitle = (below: number) => below > 0 && below <= MOST_TITLE;
    return this.all.some(
      ({ workArea }) =>
        isEdge(workArea.x - x) &&
        (isEdge(workArea.y - y) || isTitle(y - workArea.y)) &&
        isEdge(x + width - workArea.x - workArea.width) &&
        isEdge(y + height - workArea.y - workArea.height),
    );
  }

  /** This place, as far as the whole of a window can be seen there, or the middle of a display for one that is gone. */
  inSight(place: Rectangle): Rectangle {
    const { workArea } = this.of(place);
    const isThere = overlap(workArea, place) > (place.width * place.height) / 2;
    return isThere ? fitInto(workArea, place) : newPlace(place, workArea, null);
  }

  /** The display that holds most of a rectangle, else the primary one. */
  of(bounds: Rectangle): Display {
    const primary = this.all.find((display) => display.primary) ?? this.all[0]!;
    return this.all.reduce(
      (best, display) => (overlap(display.bounds, bounds) > overlap(best.bounds, bounds) ? display : best),
      primary,
    );
  }
}

function readDisplay(screen: Protocol.Emulation.ScreenInfo): Display {
  const { id, left, top, width, height, availLeft, availTop, availWidth, availHeight } = screen;
  return {
    id: Number(id),
    bounds: { x: left, y: top, width, height },
    workArea: { x: availLeft, y: availTop, width: availWidth, height: availHeight },
    scale: screen.devicePixelRatio,
    primary: screen.isPrimary,
  };
}
