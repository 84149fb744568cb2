/** The working mode that a viewport is in, as the mode bar names it. */
import type { SeriesRecord } from '../../base/records/series.ts';
import { hasPhases, isDsc, isHeartCine, isPerfusionMap } from '../../dicom/recognising/dynamics.ts';
import { isAdcSeries } from '../../dicom/recognising/seriesRole.ts';
import { use } from '../../kit/registry.ts';
import { app } from '../display/app.ts';
import type { Viewport } from '../display/viewport.ts';
import type { LauncherIcon } from './icons.ts';
import { leaveMirror } from './mirror.ts';
import type { AnalysisItem } from './programEntry.ts';

export interface ViewerMode {
  /** Also the bar's class, after "mode-". */
  id: string;
  name: string;
  icon: LauncherIcon;
  /** A product's name, shown with the mark "бета" in place of the icon and the name. */
  brand?: string;
  /** The tooltip of its name. */
  hint?: string;
  /** In place of the offers for the viewport's series. */
  buttons?: AnalysisItem[];
  /** The way out. Its icon is the arrow back unless it names another. */
  exit?: { name: string; icon?: LauncherIcon; run(viewport: Viewport): unknown };
}

type ModeOf = (viewport: Viewport) => ViewerMode | null | undefined;

/** Modes that features bring. They come before those of the viewer, in this order. */
const ADDED = ['fusion', 'cpr'] as const;
const added = new Map<(typeof ADDED)[number], ModeOf>();

/** `modeOf` is asked at every refresh and gives nothing while the mode is off. */
export function addBarMode(id: (typeof ADDED)[number], modeOf: ModeOf): void {
  if (added.has(id)) throw new Error(`The mode "${id}" is added twice`);
  added.set(id, modeOf);
}

const TO_2D = { name: 'Вернуться в 2D', run: () => use('backTo2D')?.() };
const CLOSE_WINDOW = { name: 'Закрыть окно', icon: 'close', run: () => window.close() } as const;
const MPR_HINT =
  'Тяните линию — сдвинуть плоскость · тяните кружок на линии — повернуть · пересечение линий — сдвинуть обе';

function planesMode(): ViewerMode | undefined {
  const mode = { id: 'mpr', icon: 'grid', hint: MPR_HINT } as const;
  if (app.mpr3d) return { ...mode, name: 'MPR + 3D', exit: TO_2D };
  if (!app.ortho && !app.viewports.some(({ series, orientation }) => series && orientation !== 'native')) return;
  return { ...mode, name: 'MPR и реконструкции', exit: app.ownWindow === 'ortho' ? CLOSE_WINDOW : TO_2D };
}

function seriesMode(series: SeriesRecord): ViewerMode | undefined {
  if (series.bGroup) return { id: 'dwi', name: 'DWI', icon: 'adc' };
  // A subtraction is computed too, but is no map.
  if (!series.subtraction && isAdcSeries(series)) return { id: 'adc', name: 'Карта ADC', icon: 'hist' };
  if (isPerfusionMap(series))
    return { id: 'perfmap', name: `Карта перфузии ${series.desc.split(' ')[0]}`, icon: 'grid' };
  if (isDsc(series)) return { id: 'dsc', name: 'Перфузия', icon: 'curve' };
  if (series.subtraction && hasPhases(series)) return { id: 'sub-curve', name: 'Субтракция', icon: 'curve' };
  if (!series.phases || series.cardiac) return;
  return isHeartCine(series)
    ? { id: 'cine', name: 'Кино сердца', icon: 'heart' }
    : { id: 'dyn', name: 'DCE', icon: 'curve' };
}

export function baseMode(viewport: Viewport): ViewerMode | undefined {
  for (const id of ADDED) {
    const mode = added.get(id)?.(viewport);
    if (mode) return mode;
  }
  return planesMode() ?? (viewport.series ? seriesMode(viewport.series) : undefined);
}

/** In the mirror the way out is the mirror's, but for reformats, which have to be left first. */
export function currentMode(viewport: Viewport): ViewerMode | undefined {
  const mode = baseMode(viewport);
  if (!app.preMirror || mode?.id === 'mpr' || mode?.id === 'cpr') return mode;
  const exit = { name: 'Выйти из зеркала', run: leaveMirror };
  // A plain series has no mode of its own, and the doctor needs the way out all the same.
  return mode ? { ...mode, exit } : { id: 'mirror', name: 'Зеркало', icon: 'mirror', buttons: [], exit };
}
