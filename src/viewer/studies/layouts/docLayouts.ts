/** The doctor's layouts: what stands in which viewport, and for which studies. */

import type { StudyRecord } from '../../../base/records/series.ts';
import { areaFits, hangArea } from '../../../dicom/recognising/bodyAreas.ts';
import { type SeriesRole, seriesRole } from '../../../dicom/recognising/seriesRole.ts';
import { loadPref, savePref } from '../../../kit/preferences/preferences.ts';
import { validGrid } from '../../display/grid/gridSpec.ts';

export interface DocLayout {
  name: string;
  /** Rows and columns, such as "2x3". */
  layout: string;
  /** The modality that it suits; empty for any. */
  mod: string;
  /** An area of the body or a whole section; empty for none. */
  area: string;
  /** The study description that it belongs to, where no area is named. */
  desc: string;
  /** Opens by itself. */
  auto: boolean;
  /** Viewport by viewport; null stays empty. Ready layouts name only what matters. */
  cells: (Partial<SeriesRole> | null)[];
}

const KEY = 'osr_layouts';
/** One layout for each study description, as earlier versions kept them. */
const EARLIER_KEY = 'osr_hang';

const isObject = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null;

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');

/** The storage may hold anything. */
function storedLayout(value: unknown): DocLayout[] {
  if (!isObject(value) || !Array.isArray(value.cells) || !textOf(value.name)) return [];
  const { name, layout, mod, area, desc } = value;
  const [cells, auto] = [value.cells.map((cell) => (isObject(cell) ? cell : null)), value.auto !== false];
  return [
    {
      name: textOf(name),
      layout: textOf(layout),
      mod: textOf(mod),
      area: textOf(area),
      desc: textOf(desc),
      auto,
      cells,
    },
  ];
}

function earlierLayout([desc, value]: [string, unknown]): DocLayout[] {
  if (!isObject(value) || !validGrid(String(value.layout)) || !Array.isArray(value.cells)) return [];
  const cells = value.cells.map((cell) => (typeof cell === 'string' && cell ? seriesRole({ desc: cell }) : null));
  return [{ name: desc, layout: String(value.layout), mod: '', area: '', desc, auto: true, cells }];
}

/** The first of two that suit a study opens. */
export function docLayouts(): DocLayout[] {
  try {
    const stored = loadPref(KEY, '');
    if (stored) {
      const list: unknown = JSON.parse(stored);
      return Array.isArray(list) ? list.flatMap(storedLayout) : [];
    }
    const earlier: unknown = JSON.parse(loadPref(EARLIER_KEY, '{}'));
    return isObject(earlier) ? Object.entries(earlier).flatMap(earlierLayout) : [];
  } catch {
    return [];
  }
}

export const saveDocLayouts = (layouts: readonly DocLayout[]): void => savePref(KEY, JSON.stringify(layouts));

export const READY_LAYOUTS: readonly DocLayout[] = [
  {
    name: 'Головной мозг',
    layout: '2x2',
    mod: 'MR',
    area: 'brain',
    desc: '',
    auto: true,
    cells: [{ kind: 'T2', plane: 'axial' }, { kind: 'FLAIR' }, { kind: 'DWI', b: 1000 }, { kind: 'T1' }],
  },
  {
    name: 'Позвоночник',
    layout: '1x3',
    mod: 'MR',
    area: 'spine',
    desc: '',
    auto: true,
    cells: [
      { kind: 'T2', plane: 'sagittal' },
      { kind: 'T1', plane: 'sagittal' },
      { kind: 'T2', plane: 'axial' },
    ],
  },
];

export const hangMod = ({ series }: StudyRecord): string => series[0]?.modality ?? '';
export const hangKey = ({ desc }: StudyRecord): string => (desc ?? '').trim().toLowerCase();

export function layoutFits({ mod, area, desc }: DocLayout, study: StudyRecord | undefined): boolean {
  if (!study || (mod && mod !== hangMod(study))) return false;
  if (area) return areaFits(area, hangArea(study));
  return !desc || desc === hangKey(study);
}
