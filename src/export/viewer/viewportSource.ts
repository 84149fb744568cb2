/** What the export dialog can take from a viewport. */
import type { ImageRecord } from '../../base/records/images.ts';
import { keyOfStudy, personKey } from '../../dicom/recognising/samePatient.ts';
import { frameText } from '../../dicom/recognising/shownFrame.ts';
import { T } from '../../i18n/language.ts';
import { fmtDate } from '../../kit/wording/dates.ts';
import { plural } from '../../kit/wording/plural.ts';
import { ptName } from '../../viewer/display/names.ts';
import { imagesOf, studyOf } from '../../viewer/display/openStudies.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { gapsOf } from '../../viewer/studies/studyGaps.ts';
import type { Choices } from '../dialog/choices.ts';
import type { ExportSource } from '../dialog/source.ts';
import { type ExportSnapshot, snapshot } from '../pictures/snapshot.ts';
import { picture3d } from './copyPictures.ts';
import { exportKeyImages, exportPictures, exportVideo } from './exportPictures.ts';
import { keyImagesOf } from './keyPictures.ts';

/**
 * Describes to the export dialog what a viewport offers, and carries out the choice made there.
 * Two states are in play: the snapshot from when the dialog was asked for, and the live viewport.
 * The heading and a chosen range rest on the snapshot, so slice numbers keep their meaning; image,
 * series, study and key images are read from the viewport when they are needed. DICOM goes out as
 * whole files through files, pictures and video through exportPictures. Choices that can't be met
 * throw an error with a text for the doctor.
 */
const NO_FILE = 'У этого снимка нет своего файла DICOM. Выберите PNG или JPEG, а в DICOM — серию.';

const isResliced = ({ orientation, slab }: Pick<Viewport, 'orientation' | 'slab'>) =>
  orientation !== 'native' || slab.mode !== 'none';

/** A file that holds more than its one slice would bring the others along. */
function rangeImages(opening: ExportSnapshot, { first, last }: Choices): ImageRecord[] {
  // Both ends count from one and are included: 3 to 5 becomes slice(2, 5), which gives the third,
  // fourth and fifth image.
  const images = opening.series.images.slice(first - 1, last);
  const areWholeFiles = images.every(({ filePath, frames, siblings }) => filePath && frames <= 1 && !siblings);
  // Two slices with the same path make the set smaller than the list, and the range is refused.
  const areDistinct = new Set(images.map(({ filePath }) => filePath)).size === images.length;
  if (isResliced(opening) || opening.series.derived || !areWholeFiles || !areDistinct)
    throw new Error(
      'Для этого диапазона выберите PNG, JPEG или видео. В DICOM можно сохранить только целые исходные файлы.',
    );
  return images;
}

/** `opening` is what the viewport showed when the dialog was asked for. */
export function viewportSource(viewport: Viewport, opening: ExportSnapshot, forRange: boolean): ExportSource {
  const study = studyOf(opening.series);
  // Without a study the heading falls back to the wording for a missing name, and the patient key
  // below is empty.
  const { patientName = '', date = '' } = study ?? {};
  const { count } = opening.stack;
  const slices =
    frameText(opening.stack.get(opening.index)) || T(`${count} ${plural(count, 'срез', 'среза', 'срезов')}`);
  const series = `${T('серия')} «${opening.series.desc || '—'}», ${slices}`;

  function shown({ what }: Choices): ExportSnapshot {
    // The dialog may outlive the series, so this is tested at each use and not just at the
    // opening.
    if (!viewport.series || !viewport.stack) throw new Error('Серия этого снимка не открыта');
    // Only a single image is tied to the current index; the other choices leave it undefined.
    return snapshot(viewport, what === 'image' ? viewport.index : undefined);
  }

  function imagesFor(choices: Choices): readonly (ImageRecord | null)[] {
    if (choices.what === 'range') return rangeImages(opening, choices);
    const { series } = shown(choices);
    if (choices.what === 'image') {
      const { image } = viewport;
      // The file that a reslice was begun from shows another place, and one with all slices shows them all.
      if (isResliced(viewport) || picture3d(viewport) || (image?.siblings?.length ?? 1) > 1) throw new Error(NO_FILE);
      return [image];
    }
    // False for any choice but the study. That, or a study that is not found, falls through to the
    // images of the series.
    const study = choices.what === 'study' && studyOf(series);
    return study ? imagesOf(study) : series.images;
  }

  return {
    line: [ptName(patientName) || T('Без имени'), fmtDate(date), series].join(' · '),
    patient: study ? (personKey(study) ?? keyOfStudy(study)) : '',
    patientName,
    date,
    // Gaps matter only when the whole study goes out. The wrapping and flat() make a list of
    // whatever comes: nothing becomes an empty one.
    gaps: ({ what }) => [(what === 'study' && study && gapsOf(study.uid)) || []].flat(),
    // Images without a path drop out, and the set names a file with 40 slices once instead of 40
    // times.
    files: (choices) => [...new Set(imagesFor(choices).flatMap((image) => image?.filePath || []))],
    viewport: {
      count,
      index: opening.index,
      forRange,
      // A computed map has no files of its own either.
      isResliced: () => isResliced(viewport) || !!viewport.series?.derived,
      hasKeys: () => keyImagesOf(viewport).length > 0,
      exportPictures(choices, say) {
        // Key images come first because they need no snapshot of the shown series, which shown
        // would insist on.
        if (choices.what === 'keys') return exportKeyImages(viewport, choices, say);
        const source = choices.what === 'range' ? opening : shown(choices);
        if (choices.format === 'video') return exportVideo(source, choices, say);
        return exportPictures(source, choices, say, choices.what === 'image' ? picture3d(viewport) : undefined);
      },
    },
  };
}
