/** The bar's two readings. They follow the hand, so they are rewritten without the rest of the bar. */
import { T } from '../../../i18n/language.ts';
import type { FusionOverlay } from '../state.ts';

const NUMBER = new Intl.NumberFormat('ru-RU', { maximumFractionDigits: 3, signDisplay: 'negative' });

const fmtWin = (value: number) =>
  NUMBER.format(Math.abs(value) >= 100 ? Math.round(value) : Number(value.toPrecision(3)));

const winText = ({ win }: FusionOverlay) => (win ? `WL ${fmtWin(win.wc)} · WW ${fmtWin(win.ww)}` : '');

/** With a point, since a comma stands between the two. */
const mm = (pixels: number, spacing: number | undefined) => Number((pixels * (spacing || 1)).toFixed(1)).toFixed(1);

export function shiftInMm({ vp: { image }, dx, dy }: FusionOverlay): [x: string, y: string] {
  return [mm(dx, image?.colSpacing), mm(dy, image?.rowSpacing)];
}

export const offsetText = ({ offset }: FusionOverlay): string => (offset < 0 ? String(offset) : `+${offset}`);

function infoText(overlay: FusionOverlay): string {
  if (!overlay.dx && !overlay.dy && !overlay.offset) return '';
  const [x, y] = shiftInMm(overlay);
  return T(`${x}, ${y} мм · срез ${offsetText(overlay)}`);
}

export function refreshTexts(overlay: FusionOverlay): void {
  overlay.bar?.querySelector('.fb-win')?.replaceChildren(winText(overlay));
  overlay.bar?.querySelector('.fb-info')?.replaceChildren(infoText(overlay));
}
