/** What a series is for. A layout keeps this for each of its viewports, so that it suits studies of other scanners. */
import { normalOf } from '../../base/geometry/imagePlane.ts';
import { planeOf } from '../../base/geometry/planes.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import type { StandardPlane } from '../../base/records/volumes.ts';
import { diffusionMap } from '../header/diffusionMaps.ts';

type SeriesKind = 'ADC' | 'DWI' | 'FLAIR' | 'SWI' | 'TOF' | 'PERF' | 'STIR' | 'PD' | 'T1' | 'T2' | '';

export interface SeriesRole {
  desc: string;
  kind: SeriesKind;
  /** Empty when nothing tells it. */
  plane: StandardPlane | '';
  /** Of a diffusion series whose name tells it; else 0. */
  b: number;
  /** With contrast. */
  c: boolean;
  /** Fat-suppressed. */
  fs: boolean;
}

/** Earlier layouts were kept by the name of the series alone. */
export type NamedSeries = Pick<SeriesRecord, 'desc'> & Partial<SeriesRecord>;

export function isAdcSeries({ desc, images, derived, angioMap }: NamedSeries): boolean {
  const first = images?.[0];
  const { isAdc, isEadc } = first ?? diffusionMap(desc);
  return !angioMap && !isEadc && (isAdc || (!!derived && !first?.perf));
}

/** The first that fits names the series: a T2 FLAIR is a FLAIR, and a T1 FLAIR is none. */
const KINDS: [kind: SeriesKind, pattern: RegExp][] = [
  ['DWI', /DWI|DIFF|(?<![A-Z])B ?=? ?\d{3}/],
  ['T1', /T1.*(?:FLAIR|DARK.?FLUID)/],
  ['FLAIR', /FLAIR|DARK.?FLUID|TIRM.*(?<![A-Z])DF(?![A-Z])/],
  ['SWI', /SWI|SWAN|T2(?:\*|.?STAR)|HEM[EO]|MERGE/],
  ['TOF', /TOF|MRA|ANGIO/],
  ['PERF', /PERF|DSC|PWI|ASL/],
  ['STIR', /STIR|TIRM/],
  ['PD', /(?<![A-Z])PD(?![A-Z])|PROTON/],
  ['T1', /T1/],
  ['T2', /T2/],
  ['T1', /MP-?RAGE|BRAVO|SPGR|VIBE|LAVA|THRIVE/],
  ['T2', /HASTE|SSFSE|CISS|MRCP/],
];

function kindOf(series: NamedSeries, text: string): SeriesKind {
  if (isAdcSeries(series)) return 'ADC';
  if (series.bGroup) return 'DWI';
  const named = KINDS.find(([, pattern]) => pattern.test(text))?.[0] ?? '';
  const measured = ['DWI', 'FLAIR', 'SWI', 'TOF'].includes(named);
  return series.images?.[0]?.perf && !measured ? 'PERF' : named;
}

export function planeOfSeries({ images }: Partial<SeriesRecord>): StandardPlane | '' {
  const normal = images?.[0] && normalOf(images[0]);
  return normal ? planeOf(normal) : '';
}

const PLANES: [plane: StandardPlane, pattern: RegExp][] = [
  ['axial', /(?<![A-Z])(AX|TRA)/],
  ['sagittal', /SAG/],
  ['coronal', /COR/],
];

const CONTRAST =
  /\+ ?C(?![A-Z])|C\+|(?<![A-Z])GD|POST(?!ER|.?(?:FOSSA|OP))|CONTR(?!OL)|КОНТР(?!ОЛ)|GAD|DCE|(?<![А-Я])К\/?У(?![А-Я])/;
const NO_CONTRAST = /(?<![A-Z])(?:NON?|PRE|WITHOUT|W\/O)[ _-]*(?:CONTR|GAD|GD)|(?<![А-Я])(?:БЕЗ|ДО) (?:КОНТР|К\/?У)/;
const FAT_SATURATION = /(?<![A-Z])FS(?![A-Z])|FAT ?SAT|SPIR|SPAIR|DIXON|WATER/;

export function seriesRole(series: NamedSeries): SeriesRole {
  const { desc } = series;
  const text = desc.toUpperCase();
  const kind = kindOf(series, text);
  return {
    desc,
    kind,
    plane: planeOfSeries(series) || (PLANES.find(([, pattern]) => pattern.test(text))?.[0] ?? ''),
    b: kind === 'DWI' ? Number(/B ?= ?(\d{2,4})/.exec(text)?.[1] ?? 0) : 0,
    c: CONTRAST.test(text) && !NO_CONTRAST.test(text),
    fs: kind !== 'STIR' && FAT_SATURATION.test(text),
  };
}
