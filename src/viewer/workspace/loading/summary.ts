import type { ImageRecord } from '../../../base/records/images.ts';
import { studyKey } from '../../../dicom/recognising/samePatient.ts';
import { T } from '../../../i18n/language.ts';
import { showStatus, statusText } from '../../../kit/status/status.ts';
import { app } from '../../display/app.ts';
import type { ReadFiles } from './readFiles.ts';

type Rest = Pick<ReadFiles, 'skipped' | 'documents' | 'unread' | 'damaged'>;

/** What the status line was last told, and of which studies. */
let told = { studies: new Set<string>(), rest: undefined as Rest | undefined, text: '' };

function tell(studies: Set<string>, rest: Rest): void {
  const images = app.images.filter((image) => studies.has(studyKey(image)));
  const summary = loadSummary(images, rest);
  told = { studies, rest, text: summary.map(T).join('') };
  showStatus(told.text, summary.join(''));
}

/** Counts the studies whole: a part of them may have been open before. */
export function tellLoaded({ images, ...rest }: ReadFiles): void {
  tell(new Set(images.map(studyKey)), rest);
}

/** After a study has grown. Whatever else the line says by now stays. */
export function tellGrown([added]: readonly ImageRecord[]): void {
  if (told.rest && statusText() === told.text && added && told.studies.has(studyKey(added)))
    tell(told.studies, told.rest);
}

const isMr = ({ modality }: ImageRecord) => modality === 'MR';

/** The files that are left when the images are taken out: each kind with its name. */
export function withoutPictures({ documents, skipped }: Pick<Rest, 'documents' | 'skipped'>): string[] {
  const { dose, report, pdf, other } = documents;
  return [
    dose && `отчёты о дозе: ${dose}`,
    report && `структурированные отчёты: ${report}`,
    pdf && `PDF: ${pdf}`,
    other && `документы без снимков: ${other}`,
    skipped && `не DICOM: ${skipped}`,
  ].filter((part) => part !== 0);
}

/** What a load brought: the parts of one line. */
function loadSummary(images: readonly ImageRecord[], { unread, damaged, ...rest }: Rest): string[] {
  const count = (test: (image: ImageRecord) => boolean) => images.filter(test).length;
  const enhanced = new Set(images.filter((image) => image.enhanced).map(({ filePath }) => filePath)).size;
  const parts: [number, (n: number) => string][] = [
    [app.studies.length > 1 ? app.studies.length : 0, (n) => ` · открыто исследований: ${n}`],
    [enhanced, (n) => ` (${n} многокадровых)`],
    [count(({ imageType }) => imageType.includes('MOSAIC')), (n) => `, ${n} мозаик`],
    [
      count((image) => image.frames > 1 && !image.enhanced && image.supported),
      (n) => `, ${n} многокадровых: показан только первый кадр`,
    ],
    // Among MR images only: a CT needs no such word.
    [count(isMr) && count((image) => !!image.modality && !isMr(image)), (n) => `, ${n} не МРТ`],
    [count((image) => !image.supported && !image.damaged), (n) => `, ${n} не удалось декодировать`],
    [damaged + count((image) => !!image.damaged), (n) => `, повреждено: ${n}`],
    [unread, (n) => `, ${n} не удалось прочитать`],
  ];
  const told = parts.flatMap(([n, text]) => (n ? text(n) : []));
  return [`${images.length} изобр.`, ...told, ...withoutPictures(rest).flatMap((part) => [', ', part])];
}
