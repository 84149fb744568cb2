/** The row of the study's series, each with the picture of its middle slice. */

import type { ImageRecord } from '../../base/records/images.ts';
import type { StudySeries } from '../../base/records/studies.ts';
import { el } from '../../kit/dom.ts';
import { paintFitted } from './paint.ts';

const SIDE = 96;

export const middleFile = ({ files }: StudySeries): string => files[Math.floor(files.length / 2)]!;

interface StripActions {
  pick(i: number): void;
  open(seriesUid: string, newWindow: boolean): void;
}

export function createStrip(element: HTMLElement, { pick, open }: StripActions) {
  let tiles: HTMLElement[] = [];

  function tile({ uid, number, desc, files }: StudySeries, i: number): HTMLElement {
    return el(
      'button',
      {
        type: 'button',
        className: 'series-tile',
        title: 'Двойной щелчок — открыть эту серию',
        onclick: ({ detail, currentTarget }) => {
          // The keys go back to the list: Enter after a click opens the study at this series.
          if (detail) (currentTarget as HTMLElement).blur();
          pick(i);
        },
        ondblclick: ({ altKey }) => open(uid, altKey),
      },
      el('canvas'),
      desc ? el('b', { className: 'no-i18n' }, desc) : el('b', {}, 'Без описания'),
      el('span', {}, `#${number} · ${files.length} изобр.`),
    );
  }

  return {
    /** Stands in the place of the series. */
    say(text: string): void {
      tiles = [];
      element.replaceChildren(el('p', { className: 'quiet' }, text));
    },
    fill(series: readonly StudySeries[]): void {
      tiles = series.map(tile);
      element.replaceChildren(...tiles);
      element.scrollTo(0, 0);
    },
    mark(chosen: number): void {
      for (const [i, tile] of tiles.entries()) tile.ariaPressed = String(i === chosen);
    },
    paint(i: number, image: ImageRecord | undefined): void {
      paintFitted(tiles[i]!.querySelector('canvas')!, image, SIDE, SIDE);
    },
  };
}
