/** Prints the shown slice or the study's key images. */
import type { KeyImage } from '../../base/records/notes.ts';
import { T } from '../../i18n/language.ts';
import { showStatus } from '../../kit/status/status.ts';
import { fmtDate } from '../../kit/wording/dates.ts';
import { ptName } from '../../viewer/display/names.ts';
import { studyOf } from '../../viewer/display/openStudies.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { noteOf } from '../../viewer/notes/studyNotes.ts';
import { pictureAddress } from '../pictures/encode.ts';
import { type RenderOptions, renderSlice } from '../pictures/renderSlice.ts';
import { type ExportSnapshot, snapshot } from '../pictures/snapshot.ts';
import { picture3d } from './copyPictures.ts';
import { keyImagesOf, keyPictures } from './keyPictures.ts';
import { patientMask } from './patientMask.ts';
import { type PrintedPage, printPage, printRoom } from './printPage.ts';

/**
 * Gathers pictures with captions, puts them on a page and hands that to the print dialog. The
 * choice is read by its parts: the start tells key images from the shown slice, the ending tells
 * whether patient data stays off. Pictures come from shownPicture or allKeyPictures in the same
 * form, so printImages treats both alike afterwards. What could not be printed is counted on the
 * way and told in the status line. One flag lets a single print run at a time.
 */
export type PrintChoice = 'one' | 'keys' | 'one-anon' | 'keys-anon';
const NOT_PRINTED = 'Снимок не напечатан: на нём может быть имя пациента';
type Pictures = PrintedPage['pictures'];

/** A second print would visit key images with the same viewport, and a held key would stack dialogs. */
let printing = false;

function printed(
  picture: HTMLCanvasElement,
  { series, index, stack, tags }: ExportSnapshot,
  is3d = false,
): Pictures[number] {
  // A series without a description goes by its number, or by a question mark when that is missing
  // too.
  const name = series.desc || `№${series.number || '?'}`;
  // The index counts from zero: index 0 in a stack of 120 reads as slice 1 of 120. A 3D picture
  // has no slice to name.
  const shown = is3d ? ['3D'] : [T(`срез ${index + 1} из ${stack.count}`), ...tags];
  const caption = [name, ...shown].join(' · ');
  return { address: pictureAddress(picture, 'jpeg'), caption };
}

async function shownPicture(viewport: Viewport, options: RenderOptions): Promise<Pictures> {
  const source = snapshot(viewport, viewport.index);
  const in3d = picture3d(viewport);
  // An open 3D picture takes precedence and is not rendered again. An empty list means that the
  // slice gave no picture; the caller finds the reason.
  const picture = in3d ?? (await renderSlice(source, source.index, options));
  return picture ? [printed(picture, source, !!in3d)] : [];
}

/** Also counts those that could have named the patient. */
async function allKeyPictures(
  keys: readonly KeyImage[],
  options: RenderOptions,
): Promise<{ pictures: Pictures; withheld: number }> {
  const pictures: Pictures = [];
  let withheld = 0;
  // A withheld key image arrives without a picture. One that can't be shown does not arrive at
  // all, so it is in neither count.
  for await (const { source, picture } of keyPictures(keys, options))
    if (picture) pictures.push(printed(picture, source));
    else withheld++;
  return { pictures, withheld };
}

/**
 * Counts of zero or below give no reason, and without reasons the text is empty, which the caller
 * takes as nothing to tell.
 */
function leftOut(withheld: number, unseen: number): string {
  const reasons = [
    withheld > 0 && T(`УЗИ, снимки экрана и документы не напечатаны: ${withheld}`),
    unseen > 0 && T(`Не напечатано ключевых снимков: ${unseen}`),
  ];
  return reasons.filter(Boolean).join(' · ');
}

export async function printImages(viewport: Viewport, what: PrintChoice): Promise<void> {
  const study = studyOf(viewport.series);
  // The flag is tested and set with no await between, so two quick calls can't both get through.
  if (!study || !viewport.stack || printing) return;
  printing = true;
  const [withKeys, anonymous] = [what.startsWith('keys'), what.endsWith('-anon')];
  // Without a study the mask returns texts unchanged, so the steps below need no second branch for
  // a named print.
  const mask = patientMask(anonymous ? study : null);
  // The doctor may go on to another patient while the print dialog is open.
  const keys = withKeys ? keyImagesOf(viewport) : [];
  try {
    const paper = printRoom(withKeys ? keys.length : 1);
    const options = { measures: true, labels: true, named: !anonymous, paper };
    const { pictures, withheld } = withKeys
      ? await allKeyPictures(keys, options)
      : { pictures: await shownPicture(viewport, options), withheld: 0 };
    // Of five key images with three printed and one withheld, one is left as unseen. For a single
    // slice there are no keys, so one picture gives -1, which leftOut ignores.
    const left = leftOut(withheld, keys.length - pictures.length - withheld);
    // The checks run from the most telling reason to the least; the error further down is for an
    // empty result that none of them explains.
    if (withheld && !pictures.length) return showStatus(left);
    if (anonymous && !withKeys && !pictures.length && viewport.image?.mayShowName) return showStatus(T(NOT_PRINTED));
    // Of a curve that was closed, or of a series that is not open.
    if (keys.length && !pictures.length) return showStatus(T('Исходная плоскость этого снимка недоступна'));
    if (!pictures.length) throw new Error('снимок недоступен');
    const page = printPage({
      name: anonymous ? '' : ptName(study.patientName) || T('Без имени'),
      id: anonymous ? '' : study.patientId,
      study: [fmtDate(study.date), mask(study.desc)].filter(Boolean).join(' · '),
      pictures: pictures.map(({ address, caption }) => ({ address, caption: mask(caption) })),
      note: withKeys ? mask(noteOf(study.uid).trim()) : '',
    });
    // Told only once the print call has resolved to something truthy, as a note on a page that
    // lacks some pictures.
    if ((await api.print(page)) && left) showStatus(left);
  } catch (error) {
    console.warn(error);
    showStatus(`${T('Не удалось подготовить печать')}: ${T((error as Error).message)}`);
  } finally {
    // Also reached by the early returns above; otherwise one refused print would block all later
    // ones.
    printing = false;
  }
}
