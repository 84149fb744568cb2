/** Slices that the doctor marked, each with its picture for the panel and the report. */

import type { KeyImage } from '../../base/records/notes.ts';
import { quoted, T } from '../../i18n/language.ts';
import { showStatus } from '../../kit/status/status.ts';
import { app } from '../display/app.ts';
import { isPainted } from '../display/frame/drawFrame.ts';
import { studyOf } from '../display/openStudies.ts';
import { redrawOthers } from '../display/redraw.ts';
import type { Viewport } from '../display/viewport.ts';
import { overlayRecord } from '../studies/session/sessionRecord.ts';
import { imageOfKey, keyId } from './placeKeys.ts';
import { canKeepNotes, keysOf, notesFor } from './studyNotes.ts';

/**
 * The longer side of the panel's picture in canvas pixels; a smaller canvas isn't enlarged.
 */
const THUMB_SIDE = 200;
const REPORT_SIDE = 960;
/** All of a study's report pictures together, so that its notes open quickly. */
const REPORT_PICTURES = 6_000_000;

/** The viewport's slice as it is shown: the same slice in another plane or slab is another key image. */
export function placeOf({ series, orientation, slab, obl, stack, index }: Viewport) {
  // A plane left over from an earlier oblique view must not become part of the place of a slice in
  // another orientation.
  const turned = orientation === 'oblique' && obl ? { obl } : {};
  const along = stack?.curve ? { curve: stack.curve } : {};
  // The slab is copied, so a later change to the viewport's own slab object can't alter a key
  // image that is already stored.
  return { seriesUid: series?.uid ?? '', orientation, slab: { ...slab }, ...turned, ...along, index };
}

/**
 * `isKey`, `toggleKeyImage` and `keyImageOf` all take the id from here, so a stored mark is found
 * again by the same place.
 */
const idOf = (viewport: Viewport) => keyId(placeOf(viewport));

export function isKey(viewport: Viewport): boolean {
  const study = studyOf(viewport.series);
  const keys = study ? keysOf(study.uid) : [];
  return keys.length > 0 && keys.some(({ id }) => id === idOf(viewport));
}

/**
 * Copies what the canvas holds at this moment, hence the test in `toggleKeyImage` that the slice
 * is painted. With `longest` at 960, a canvas of 1920 by 1080 gets a scale of 0.5 and a picture of
 * 960 by 540; one of 800 by 600 keeps its size.
 */
function pictureOf({ canvas }: Viewport, longest: number): string {
  const scale = Math.min(1, longest / Math.max(canvas.width, canvas.height));
  const picture = document.createElement('canvas');
  picture.width = Math.round(canvas.width * scale);
  picture.height = Math.round(canvas.height * scale);
  const context = picture.getContext('2d')!;
  context.imageSmoothingQuality = 'high';
  context.drawImage(canvas, 0, 0, picture.width, picture.height);
  return picture.toDataURL('image/jpeg', 0.8);
}

const lookOf = (viewport: Viewport): KeyImage['look'] => ({
  size: viewport.size,
  view: { ...viewport.view },
  preset: viewport.preset,
  clut: app.clut,
  ...overlayRecord(viewport),
});

/**
 * Needs a viewport with a series and a stack. `others` are the study's key images without this
 * one.
 */
function keyImageOf(viewport: Viewport, others: readonly KeyImage[]): KeyImage {
  const { series, stack } = viewport;
  const image = imageOfKey(series!, placeOf(viewport));
  // Counts characters of the stored data URLs, and 0 for a key image that has no report picture.
  const pictures = others.reduce((sum, { reportImage = '' }) => sum + reportImage.length, 0);
  // The limit is tested before the new picture is added, so the sum can pass it by one picture.
  // After that, new key images get only a thumbnail, until enough others are taken away.
  return {
    id: idOf(viewport),
    ...placeOf(viewport),
    desc: series!.desc,
    number: series!.number,
    count: stack!.count,
    ...(image ? { image } : {}),
    thumb: pictureOf(viewport, THUMB_SIDE),
    ...(pictures < REPORT_PICTURES ? { reportImage: pictureOf(viewport, REPORT_SIDE) } : {}),
    look: lookOf(viewport),
    added: Date.now(),
  };
}

/** Marks the shown slice, or takes its mark away. Tells whether anything changed. */
export function toggleKeyImage(viewport: Viewport | null = app.active): boolean {
  const study = studyOf(viewport?.series);
  if (!viewport?.image || !study) return false;
  if (!canKeepNotes(study.uid)) {
    showStatus(T('Ключевые изображения недоступны: в файлах нет UID исследования'));
    return false;
  }
  // A viewport without width has nothing to take a picture of.
  if (!viewport.size[0]) {
    showStatus(T('Срез сейчас не виден: закройте 3D, чтобы отметить его'));
    return false;
  }
  const notes = notesFor(study.uid);
  const others = notes.keys.filter(({ id }) => id !== idOf(viewport));
  // The list became shorter, so the slice was marked already and the mark goes. This needs no
  // picture, so it works before the slice is painted.
  if (others.length < notes.keys.length) {
    notes.keys = others;
    showStatus(T('Снимок больше не ключевой'));
  } else if (isPainted(viewport)) {
    // Earlier key images keep their order and the new one goes to the end.
    const key = keyImageOf(viewport, others);
    notes.keys = [...others, key];
    // The index counts from 0 and the message from 1: index 4 is shown as slice 5.
    showStatus(`${T('Ключевое изображение: ')}${quoted(key.desc) || T('серия')}${T(`, срез ${key.index + 1}`)}`);
  } else {
    showStatus(T('Дождитесь загрузки снимка'));
    return false;
  }
  // Other viewports may show the same slice.
  redrawOthers(null);
  return true;
}
