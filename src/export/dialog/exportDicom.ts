/** Whole DICOM files, as they are or de-identified, into a folder or an archive. */
import type { DicomExportResult } from '../../base/records/exports.ts';
import { mayGoOn } from '../../database/opening/gaps.ts';
import { ANON } from '../../dicom/patient/patientWords.ts';
import { T } from '../../i18n/language.ts';
import { fmtDate } from '../../kit/wording/dates.ts';
import { namesOfLost, placesOf } from '../severalStudies.ts';
import { chooseTarget, wholeOrNothing } from '../wholeOrNothing.ts';
import type { Choices } from './choices.ts';
import type { ExportSource, Outcome, Say } from './source.ts';

/** What was not written, for the end of a result line. */
export function leftOut({ failed, screens, reasons }: DicomExportResult): string {
  // Reasons appear only beside a count of failures: 2 failed with reasons a and b give "не
  // удалось: 2 (a; b)", as far as the words aren't translated.
  const why = reasons.length ? ` (${reasons.map(T).join('; ')})` : '';
  return [
    failed ? ` · ${T(`не удалось: ${failed}`)}${why}` : '',
    screens ? ` · ${T(`УЗИ, снимки экрана и документы не записаны: ${screens}`)}` : '',
  ].join('');
}

export const PARTLY_WRITTEN = 'Ошибка: записано не всё';

/** Fails when not one file was written: that is no result to call done. */
export function someWritten<R extends DicomExportResult>(result: R | null): R {
  // Covers both no result at all and a result with zero files; the latter also says what was left
  // out.
  if (!result?.written) throw new Error(T('Ни один файл не записан') + (result ? leftOut(result) : ''));
  return result;
}

/**
 * Gives null when the doctor declines at the gaps or chooses no target; nothing has been written
 * by then.
 */
export async function exportDicom(source: ExportSource, choices: Choices, say: Say): Promise<Outcome | null> {
  const { anonymize, keepPrivate } = choices;
  const files = source.files(choices);
  if (!files.length) throw new Error('Исходные файлы недоступны');
  if (!(await mayGoOn(source.gaps(choices), 'Экспорт'))) return null;
  // The recorded name must not get into a de-identified export, neither into the files' options
  // nor into the suggested target name. An empty entry becomes `ANON`.
  const name = anonymize
    ? choices.name.trim() || ANON
    : `${source.patientName || T('Пациент')} ${fmtDate(source.date)}`.trim();
  const target = await chooseTarget(choices.zip ? 'zip' : 'folder', anonymize ? `${name} ${choices.id}` : name);
  if (!target) return null;
  say('Запись…');
  const id = choices.id.trim() || ANON;
  const { studies = [] } = source;
  const options = { anonymize, name, id, keepPrivate, studies: placesOf(studies, anonymize ? name : undefined, id) };
  // `someWritten` throws inside the callback, so `wholeOrNothing` meets an empty export as a
  // failure. The last argument tells it whether the result is whole.
  const result = await wholeOrNothing(
    'export',
    target.token,
    async () => someWritten(await api.exp.dicom(target.token, files, options)),
    ({ failed }) => !failed,
  );
  // Only `failed` makes an export partial. With 40 written and 3 failed the text starts with
  // `PARTLY_WRITTEN`, followed by the count of failures; skipped screens alone still leave it
  // whole, though they are named.
  const { written, failed, lost } = result;
  const done = anonymize ? `Готово: ${written} файлов (обезличено)` : `Готово: ${written} файлов`;
  return {
    token: target.token,
    text: T(failed ? PARTLY_WRITTEN : done) + leftOut(result) + namesOfLost(studies, lost),
    isWhole: !failed,
  };
}
