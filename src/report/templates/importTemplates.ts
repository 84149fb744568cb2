/** Templates from the doctor's Word files. Each file becomes the form of its template. */
import type { ImportItem, TemplateImport } from '../../base/records/report.ts';
import { quoted } from '../../i18n/language.ts';
import { shownReport } from '../editor/state.ts';
import { tell } from '../elements/elements.ts';
import { NO_DESCRIPTION, showKeptValues } from './keptInForm.ts';
import { addOwn, overLimitNote, telling } from './ownTemplates.ts';
import { PATIENT_LEFT_OUT, reviewImport } from './reviewImport.ts';
import { applyTemplate, shownHasWork } from './startAnew.ts';

function outcome(items: ImportItem[], failed: number): string {
  if (items.length === 1 && !failed)
    return `Шаблон загружен: ${quoted(items[0]!.name)}. Паспортная часть и шапка файла в программу не попали`;
  // Zero items can also end here, when none of the templates could be added.
  if (!failed) return `Загружено шаблонов: ${items.length}`;
  return `Загружено шаблонов: ${items.length}. Не распознано файлов: ${failed}, загрузите их отдельно и укажите начало описания`;
}

/** A single file is shown to the doctor first; null when that is cancelled. */
async function reviewed(found: TemplateImport, folder: boolean): Promise<TemplateImport | null> {
  // Read and failed files are counted together, so a single file that could not be read also goes
  // to the doctor. Two files of either kind skip the dialog.
  const [only, second] = [...found.items, ...found.failed];
  if (folder || !only || second) return found;
  const item = await reviewImport(only);
  return item && { items: [item], failed: [] };
}

export const importTemplates = telling('Не удалось загрузить шаблоны из Word', async (folder: boolean) => {
  const report = shownReport();
  const found = await api.report.importDocx(folder);
  const accepted = found && (await reviewed(found, folder));
  if (!accepted) return;
  const { items, failed } = accepted;
  if (!items.length)
    return tell('В этих файлах не найдено описание. Загрузите файл отдельно и укажите, где оно начинается');

  // Asked now: against a template that the import replaces, every text would look changed.
  const mayApply = items.length === 1 && !shownHasWork();
  // A snapshot from before the waiting. Compared again at the end, it tells whether the report was
  // edited while the files were being stored.
  const untouched = JSON.stringify(report);
  // The ids stand at the indexes of their items, and an empty one marks a template that was not
  // added. Filtering either list before the loop would give a template the form of another file.
  const ids = await addOwn(items);
  const forms: string[] = [];
  let refused = false;
  for (const [i, id] of ids.entries()) {
    if (!id) continue;
    if ((await api.report.setForm(id, items[i]!.file)) === true) forms.push(id);
    else {
      refused = true;
      // After a refusal the form is cleared, so the template does not keep one from before.
      await api.report.setForm(id, null);
    }
  }
  // Another report may have been opened meanwhile; the template is applied only if the same report
  // object is still shown.
  if (mayApply && ids[0] && shownReport() === report) await applyTemplate(ids[0], JSON.stringify(report) === untouched);

  const added = items.filter((_, i) => ids[i]);
  const left = items.length - added.length;
  tell(
    outcome(added, failed.length),
    left ? '·' : '',
    overLimitNote(left),
    refused ? '·' : '',
    refused ? NO_DESCRIPTION : '',
    added.some(({ ofPatient }) => ofPatient) ? `· ${PATIENT_LEFT_OUT}` : '',
  );
  // Only forms that were accepted are searched for kept values.
  await showKeptValues(forms);
});
