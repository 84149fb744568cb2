/** One run of the dialog for patient media: DICOM files, the picture viewer, the disc image. */
import { type ListedStudy, modalitiesOf } from '../../database/list/listedStudy.ts';
import { ANON } from '../../dicom/patient/patientWords.ts';
import { T } from '../../i18n/language.ts';
import { Progress } from '../../kit/progress/progress.ts';
import { fmtDate } from '../../kit/wording/dates.ts';
import { leftOut, PARTLY_WRITTEN, someWritten } from '../dialog/exportDicom.ts';
import { anonymousId, lastComponent } from '../names.ts';
import { areOfOne, namesOfLost, placesOf, type StudyToExport, severalName } from '../severalStudies.ts';
import { PAGE_NAME, writeViewer } from './mediaPictures.ts';

export interface MediumChoices {
  anonymize: boolean;
  html: boolean;
  iso: boolean;
}

/** The patient reads this name, so a CT is not called an MRI. */
function kindOf(study: ListedStudy): string {
  // MR is asked first, so a study with both MR and CT is called "МРТ". Anything with neither gets
  // the general word.
  const modalities = modalitiesOf(study);
  if (modalities.includes('MR')) return 'МРТ';
  return modalities.includes('CT') ? 'КТ' : 'Исследование';
}

/**
 * Needs at least one study, which run makes sure of. For one patient's CT it gives the kind, the
 * name and the date of the first study; de-identified, the ANON word replaces both name and date.
 * The trim removes the space that a missing date leaves.
 */
export function folderName(studies: ListedStudy[], anonymize: boolean): string {
  const [first] = studies;
  if (!areOfOne(studies)) return severalName(studies);
  const patient = anonymize ? ANON : `${first!.patientName || T('Пациент')} ${fmtDate(first!.date)}`;
  return `${T(kindOf(first!))} ${patient}`.trim();
}

/** Gives the result line, whether there is a disc image to burn, and whether everything asked for was written. */
export async function writeMedium(
  token: string,
  studies: StudyToExport[],
  { anonymize, html, iso }: MediumChoices,
): Promise<{ text: string; hasImage: boolean; isWhole: boolean }> {
  const files = studies.flatMap(({ opened }) => opened.files);
  Progress.set('burn', 'Запись DICOM', 0, files.length);
  // One ID for the whole run, given both to the options and to the places of the studies, so that
  // they agree.
  const id = anonymousId();
  const options = { anonymize, name: ANON, id, studies: placesOf(studies, ANON, id) };
  // Must come before the viewer, which takes its series and image paths from the manifest in this
  // result.
  const result = someWritten(await api.exp.media(token, files, options));
  const notes: string[] = [];
  if (html) {
    // A file without a picture counts as failed like one that wasn't written, so the run is then
    // not whole.
    result.failed += await writeViewer(token, result, anonymize);
    notes.push(PAGE_NAME);
  }
  let hasImage = false;
  if (iso) {
    Progress.set('burn', 'Образ диска ISO');
    // The first word of the name labels the disc: "Иванов Иван" gives "Иванов". Studies that
    // aren't of one patient, or an empty name, fall back to "MRI".
    const [surname] = areOfOne(studies.map(({ study }) => study)) ? studies[0]!.study.patientName.split(' ') : [];
    const image = await api.exp.iso(token, anonymize ? ANON : surname || 'MRI');
    hasImage = image.ok;
    notes.push(image.ok ? `${T('образ')} ${lastComponent(image.path)}` : T(`образ не создан: ${image.error ?? ''}`));
  }
  Progress.finish('burn', `${result.written} файлов`, result.failed > 0);
  // Without a wish for an image both sides are false, which is fine. If it was wanted and failed,
  // false meets true and the run isn't whole, even with no failed file.
  const isWhole = !result.failed && hasImage === iso;
  const done = result.failed ? PARTLY_WRITTEN : `Готово: DICOM: ${result.written} файлов + DICOMDIR`;
  return {
    text: [T(done), ...notes].join(' · ') + leftOut(result) + namesOfLost(studies, result.lost),
    hasImage,
    isWhole,
  };
}
