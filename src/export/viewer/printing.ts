/** Prints the shown slice or the study's key images. */
import { patientWords, withoutWords } from '../../dicom/patientWords.ts';
import { T } from '../../i18n/language.ts';
import { showStatus } from '../../kit/status/status.ts';
import { fmtDate } from '../../kit/wording/dates.ts';
import { ptName } from '../../viewer/display/names.ts';
import { studyOf } from '../../viewer/display/openStudies.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { noteOf } from '../../viewer/notes/studyNotes.ts';
import { pictureAddress } from '../pictures/encode.ts';
import { renderSlice } from '../pictures/renderSlice.ts';
import { snapshot } from '../pictures/snapshot.ts';
import { keyImagesOf, keyPictures } from './keyPictures.ts';
import { type PrintedPage, printPage } from './printPage.ts';

export type PrintChoice = 'one' | 'keys' | 'one-anon' | 'keys-anon';
type Pictures = PrintedPage['pictures'];

const OPTIONS = { scale: 2, measures: true, labels: true };

/** A second print would visit key images with the same viewport, and a held key would stack dialogs. */
let printing = false;

function printed(picture: HTMLCanvasElement, desc: string, index: number, count: number): Pictures[number] {
  return { address: pictureAddress(picture, 'jpeg'), caption: `${desc} · ${T(`срез ${index + 1} из ${count}`)}` };
}

async function shownPicture(viewport: Viewport): Promise<Pictures> {
  const source = snapshot(viewport, viewport.index);
  const picture = await renderSlice(source, source.index, OPTIONS);
  return picture ? [printed(picture, source.series.desc, source.index, source.stack.count)] : [];
}

async function allKeyPictures(viewport: Viewport): Promise<Pictures> {
  const pictures: Pictures = [];
  for await (const [key, picture] of keyPictures(viewport, keyImagesOf(viewport), OPTIONS))
    pictures.push(printed(picture, key.desc, key.index, key.count));
  return pictures;
}

export async function printImages(viewport: Viewport, what: PrintChoice): Promise<void> {
  const study = studyOf(viewport.series);
  if (!study || !viewport.stack || printing) return;
  printing = true;
  const [withKeys, anonymous] = [what.startsWith('keys'), what.endsWith('-anon')];
  // Descriptions and notes name the patient too, now and then.
  const words = anonymous ? patientWords([study.patientName], [study.patientId, study.accession]) : [];
  try {
    const pictures = await (withKeys ? allKeyPictures(viewport) : shownPicture(viewport));
    if (!pictures.length) throw new Error('No slice could be drawn');
    const page = printPage({
      name: anonymous ? '' : ptName(study.patientName) || T('Без имени'),
      id: anonymous ? '' : study.patientId,
      study: [fmtDate(study.date), withoutWords(study.desc, words)].filter(Boolean).join(' · '),
      pictures: pictures.map(({ address, caption }) => ({ address, caption: withoutWords(caption, words) })),
      note: withKeys ? withoutWords(noteOf(study.uid).trim(), words) : '',
    });
    await api.print(page);
  } catch (error) {
    console.warn(error);
    showStatus(T('Не удалось подготовить печать'));
  } finally {
    printing = false;
  }
}
