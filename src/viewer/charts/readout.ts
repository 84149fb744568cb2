/** The cursor of a graph over phases, and which of its curves is highlighted. */
import { beginsNative } from '../../dicom/grouping/phases.ts';
import { isCt } from '../../dicom/header/imageTypes.ts';
import { T } from '../../i18n/language.ts';
import { changeInPercent, changeText } from './graphs/enhancement.ts';
import type { ChartCursor, CurveKey, TimeIntensityCurve } from './records.ts';

/**
 * A `label` of the curve's own replaces number and time alike. Otherwise the zero-based `phase` is
 * shown counted from 1, so index 2 reads "Фаза 3", and the time is added only when `timed`,
 * `times` and `formatTime` are all there.
 */
function phaseLabel({ label, phases, timed, times, formatTime }: TimeIntensityCurve, phase: number): string {
  if (label) return T(label(phase));
  const isNative = phase === 0 && beginsNative(phases.map(({ images }) => images[0]));
  const name = isNative ? T('Фаза 1 (нативная)') : T(`Фаза ${phase + 1}`);
  return timed && times && formatTime ? `${name} · ${formatTime(times[phase]!)}` : name;
}

/**
 * CT gets its text from `changeText`, and the sum is finite only if both values are. Other images
 * get a rounded percentage, so 49.6 reads "+50%"; a first value of zero or less gives a dash, as
 * it can't be a base.
 */
function enhancementText({ phases }: TimeIntensityCurve, ys: number[], phase: number): string {
  const [image] = phases[0]!.images;
  if (image && isCt(image)) return Number.isFinite(ys[0]! + ys[phase]!) ? changeText(ys[0]!, ys[phase]!, true) : '—';
  const change = Math.round(changeInPercent(ys[0]!, ys[phase]!));
  if (!(ys[0]! > 0) || !Number.isFinite(change)) return '—';
  return `${change >= 0 ? '+' : ''}${change}%`;
}

export function cursorFor(tic: TimeIntensityCurve, phase: number): ChartCursor | undefined {
  const x = tic.xs[phase];
  if (x === undefined) return undefined;
  const values = tic.rois.map(({ ys, color }, curve) => ({
    color,
    y: ys[phase]!,
    text: tic.fmt?.(curve, phase) ?? enhancementText(tic, ys, phase),
  }));
  const label = phaseLabel(tic, phase);
  const active = tic.active ?? null;
  if (active === null) return { x, label, values };
  return { x, label: `${T(tic.names?.[active] ?? `ROI ${active + 1}`)} · ${label}`, values: [values[active]!] };
}

/** What a picked curve is found by after a refresh. */
export const pinOf = ({ keys }: TimeIntensityCurve, curve: number): CurveKey => keys?.[curve] ?? `#${curve}`;

/**
 * `active` is set before the cursor is rebuilt, because `cursorFor` reads it to choose between all
 * values and one. A cursor whose x is not in `xs` gives index -1 and is dropped.
 */
export function highlight(tic: TimeIntensityCurve, curve: number | null): void {
  tic.active = curve;
  tic.spec.active = curve === null ? null : (tic.keys?.[curve] ?? null);
  if (tic.spec.cursor) tic.spec.cursor = cursorFor(tic, tic.xs.indexOf(tic.spec.cursor.x));
}
