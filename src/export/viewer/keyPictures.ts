/** The study's key images as pictures, drawn anew with the marks that they bear now. */
import type { KeyImage } from '../../base/records/notes.ts';
import { CLUTS, type ColourTable } from '../../dicom/painting/colourTables.ts';
import { studyOf } from '../../viewer/display/openStudies.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { keysOf } from '../../viewer/notes/studyNotes.ts';
import { keyOffScreen } from '../pictures/offScreen.ts';
import { isWithheld, type RenderOptions, renderSlice } from '../pictures/renderSlice.ts';
import { type ExportSnapshot, snapshot } from '../pictures/snapshot.ts';

export function keyImagesOf(viewport: Viewport | null): readonly KeyImage[] {
  const study = studyOf(viewport?.series);
  return study ? keysOf(study.uid) : [];
}

export interface KeyPicture {
  key: KeyImage;
  source: ExportSnapshot;
  /** Nothing for one that may name the patient where that must not go out. */
  picture: HTMLCanvasElement | undefined;
}

function tableOf({ look }: KeyImage): Pick<RenderOptions, 'clut'> {
  const table = look?.clut ?? '';
  return Object.hasOwn(CLUTS, table) ? { clut: table as ColourTable } : {};
}

/**
 * In their stored order, without those that can't be shown. Each looks as it was marked, whatever the doctor has before
 * him now. `zoomed` keeps to the part of the image that was seen.
 */
export async function* keyPictures(
  keys: readonly KeyImage[],
  options: RenderOptions,
  zoomed = false,
): AsyncGenerator<KeyPicture> {
  for (const key of keys) {
    const viewport = await keyOffScreen(key);
    if (!viewport) continue;
    const { image, index, fusion } = viewport;
    const source = snapshot(viewport, index, zoomed || !!fusion);
    const picture = await renderSlice(source, index, { ...options, ...tableOf(key) });
    if (picture || (image && isWithheld(image, options))) yield { key, source, picture };
  }
}
