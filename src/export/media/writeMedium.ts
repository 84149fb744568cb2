/** One run of the dialog for patient media: DICOM files, the picture viewer, the disc image. */
import type { OpenedStudy } from '../../base/records/studies.ts';
import { type ListedStudy, modalitiesOf } from '../../database/list/listedStudy.ts';
import { ANON } from '../../dicom/patient/patientWords.ts';
import { T } from '../../i18n/language.ts';
import { Progress } from '../../kit/progress/progress.ts';
import { fmtDate } from '../../kit/wording/dates.ts';
import { leftOut, PARTLY_WRITTEN, someWritten } from '../dialog/exportDicom.ts';
import { anonymousId, lastComponent } from '../names.ts';
import { PAGE_NAME, writeViewer } from './mediaPictures.ts';

export interface MediumChoices {
  anonymize: boolean;
  html: boolean;
  iso: boolean;
}

/** The patient reads this name, so a CT is not called an MRI. */
function kindOf(study: ListedStudy): string {
  const modalities = modalitiesOf(study);
  if (modalities.includes('MR')) return 'МРТ';
  return modalities.includes('CT') ? 'КТ' : 'Исследование';
}

export function folderName([first]: ListedStudy[], anonymize: boolean): string {
  const patient = anonymize ? ANON : `${first!.patientName || T('Пациент')} ${fmtDate(first!.date)}`;
  return `${T(kindOf(first!))} ${patient}`.trim();
}

/** A medium without one of its studies would look whole. */
export async function openAll(studies: ListedStudy[]): Promise<OpenedStudy[]> {
  const opened: OpenedStudy[] = [];
  for (const { studyUid, date } of studies) {
    const study = await api.db.open(studyUid);
    if (!study.files.length) throw new Error(`Файлы исследования недоступны: ${fmtDate(date)}`);
    opened.push(study);
  }
  return opened;
}

/** Gives the result line, whether there is a disc image to burn, and whether everything asked for was written. */
export async function writeMedium(
  token: string,
  studies: ListedStudy[],
  files: string[],
  { anonymize, html, iso }: MediumChoices,
): Promise<{ text: string; hasImage: boolean; isWhole: boolean }> {
  Progress.set('burn', 'Запись DICOM', 0, files.length);
  const result = someWritten(await api.exp.media(token, files, { anonymize, name: ANON, id: anonymousId() }));
  const notes: string[] = [];
  if (html) {
    result.failed += await writeViewer(token, result, anonymize);
    notes.push(PAGE_NAME);
  }
  let hasImage = false;
  if (iso) {
    Progress.set('burn', 'Образ диска ISO');
    const image = await api.exp.iso(token, anonymize ? ANON : studies[0]!.patientName.split(' ')[0] || 'MRI');
    hasImage = image.ok;
    notes.push(image.ok ? `${T('образ')} ${lastComponent(image.path)}` : T(`образ не создан: ${image.error ?? ''}`));
  }
  Progress.finish('burn', `${result.written} файлов`, result.failed > 0);
  const isWhole = !result.failed && hasImage === iso;
  const done = result.failed ? PARTLY_WRITTEN : `Готово: DICOM: ${result.written} файлов + DICOMDIR`;
  return { text: [T(done), ...notes].join(' · ') + leftOut(result), hasImage, isWhole };
}
