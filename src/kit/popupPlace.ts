/** Where a window of a page's own stands, as it is kept: "width,height,left,top". */
export interface PopupPlace {
  width: number;
  height: number;
  /** Without them the desktop chooses the place. */
  left?: number;
  top?: number;
}

/** With its frame, and not in the pixels of its page, which the interface size makes larger or smaller. */
export const placeToKeep = ({ outerWidth, outerHeight, screenX, screenY }: Window): string =>
  [outerWidth, outerHeight, screenX, screenY].map(Math.round).join();

/** What is kept may be anything, or only a size. */
export function keptPlace(kept: string, usual: PopupPlace): PopupPlace {
  const [width = 0, height = 0, left = Number.NaN, top = Number.NaN] = kept.split(',').map(Number);
  if (!(width > 0 && height > 0)) return usual;
  return Number.isNaN(left + top) ? { ...usual, width, height } : { width, height, left, top };
}
