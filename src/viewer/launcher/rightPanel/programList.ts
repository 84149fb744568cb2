/** The programs that the active study can be opened in, as the analysis card lists them. */
import type { StudyRecord } from '../../../base/records/series.ts';
import { type StudyProgram, StudyPrograms } from '../../../database/opening/studyPrograms.ts';
import { el } from '../../../kit/dom.ts';
import { icon } from '../../../kit/look/icons.ts';
import type { ProgramOptions } from '../programEntry.ts';
import { programOf, programSeries } from '../programs.ts';

/** What to ask for to open a study in a program; null when the study has nothing for it. */
export function optionsFor({ id, mode }: StudyProgram, study: StudyRecord | undefined): ProgramOptions | null {
  if (!mode) return {};
  const program = programOf(id);
  if (!study || !program) return null;
  if (program.cardOptions) return program.cardOptions(study);
  return programSeries(study, id) ? {} : null;
}

function programButton(row: StudyProgram, enabled: boolean, start: (row: StudyProgram) => void): HTMLElement {
  const beta = row.beta && el('i', { className: 'mi-beta' }, 'бета');
  const button = el(
    'button',
    { type: 'button', className: 'rp-prog', disabled: !enabled, onclick: () => start(row) },
    icon(row.img),
    el('span', {}, row.name, beta),
    el('small', {}, row.sub),
  );
  button.dataset.program = row.id;
  return button;
}

export function programList(study: StudyRecord | undefined, start: (row: StudyProgram) => void): HTMLElement[] {
  return StudyPrograms.offered(study?.series.map(({ modality }) => modality)).map((row) =>
    'group' in row ? el('h4', {}, row.group) : programButton(row, optionsFor(row, study) !== null, start),
  );
}
