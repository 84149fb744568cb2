/** The state of a viewer window's one 3D view. */
import { createEmitter } from '../../base/events.ts';
import type { Triple } from '../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import type { Volume } from '../../base/records/volumes.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import type { Cut, Sphere } from './edits/applyEdits.ts';
import type { Appearance } from './gpu/rayCaster.ts';
import { type Camera, START_CAMERA } from './scene/camera.ts';
import { LUNG_DISPLAYS, type LungDisplay, type LungTexture } from './scene/lungTexture.ts';
import type { SampledVolume, ValueRange } from './scene/sampledVolume.ts';

export type MouseAction = 'turn' | 'win' | 'pan' | 'zoom';

/** The vessels of the vessel analysis, in patient millimetres. */
export interface VesselOverlay {
  lines: readonly (readonly Triple[])[];
  /** Spheres that together cover the vessels. */
  tube: readonly Sphere[];
  /** The centre of the cross-section that is shown. */
  at?: Triple | null;
}

/** Each edit holds what it takes to make it again: undoing samples the source anew and replays the rest. */
export type Edit = ({ type: 'cut' } & Cut) | { type: 'bone' } | { type: 'tube'; tube: readonly Sphere[] };

export interface RenderState extends Appearance {
  spin: boolean;
  /** The view moves: pictures are small and coarse. */
  interacting: boolean;
  /** On for good once the graphics driver was reset. */
  lite: boolean;
}

/** One stay of the view in a viewport of MPR + 3D. */
export interface Dock {
  host: Viewport;
  lung?: LungTexture;
  /** The display that waits for the lungs to be found. */
  findingLungs?: LungDisplay;
  /** The slice of the MPR viewport that the doctor works in. */
  plane?: { image: ImageRecord; colour: string; label: string; points: Triple[] };
}

interface View {
  visible: boolean;
  /** Null while the view is, or is going to be, full-window. */
  dock: Dock | null;
  /** These stay when the view closes, until the study does. */
  series: SeriesRecord | null;
  srcVol: Volume | null;
  vol: SampledVolume | null;
  ops: Edit[];
  phaseRange: ValueRange | null;
  cam: Camera;
  /** The camera of the picture on the canvas, which may lag behind `cam`. Null while the canvas is blank. */
  shownCam: Camera | null;
  st: RenderState;
  leftMode: MouseAction;
  scissors: boolean;
  vessel: VesselOverlay | null;
  showLine: boolean;
  /** Per cent of the sample scale. */
  stlLevel: number;
}

export const view: View = {
  visible: false,
  dock: null,
  series: null,
  srcVol: null,
  vol: null,
  ops: [],
  phaseRange: null,
  cam: { ...START_CAMERA },
  shownCam: null,
  st: {
    mode: 'mip',
    preset: 'angio',
    opacity: 1,
    win: { mip: [0, 1], minip: [0, 1], vr: [0, 1] },
    gloss: true,
    clut: 'gray',
    lungSide: LUNG_DISPLAYS.bones,
    spin: false,
    interacting: false,
    lite: false,
  },
  leftMode: 'turn',
  scissors: false,
  vessel: null,
  showLine: true,
  stlLevel: 50,
};

export const fillsWindow = (): boolean => view.visible && !view.dock;

export const viewEvents = createEmitter<{
  /** Something that a control shows has changed. */
  changed: [];
  /** Another picture is on the canvas, or none any more. */
  presented: [];
  contextRestored: [];
}>();

export const refreshControls = (): void => viewEvents.emit('changed');
