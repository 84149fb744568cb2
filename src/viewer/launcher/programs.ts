/** The programs of this viewer, and how an order from another window starts one. */
import type { ViewerOpenOptions } from '../../base/records/opening.ts';
import type { SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import { StudyPrograms } from '../../database/opening/studyPrograms.ts';
import { showStatus } from '../../kit/status/status.ts';
import { app } from '../display/app.ts';
import { leaveModes } from '../display/modes.ts';
import { refreshUi } from '../display/redraw.ts';
import { repeatWork } from './openWork.ts';
import type { ProgramEntry } from './programEntry.ts';
import { Refusal } from './refusal.ts';

const programs = new Map<string, ProgramEntry>();

export function addPrograms(entries: Readonly<Record<string, ProgramEntry>>): void {
  for (const [id, entry] of Object.entries(entries)) programs.set(id, entry);
  StudyPrograms.install(Object.keys(entries));
  for (const entry of Object.values(entries)) entry.start?.();
}

export const programOf = (id: string): ProgramEntry | undefined => programs.get(id);

export const allPrograms = (): ProgramEntry[] => [...programs.values()];

/** The series of a study that a program opens on. */
export const programSeries = (study: StudyRecord, id: string): SeriesRecord | null =>
  programs.get(id)?.pickSeries?.(study) ?? null;

/** Programs load and compute in the background: a failure there must not pass in silence. */
export async function runReported(work: () => unknown): Promise<void> {
  try {
    await work();
  } catch (error) {
    if (error instanceof Refusal) return showStatus(error.message);
    console.error(error);
    showStatus('Не удалось выполнить анализ');
  }
}

function tellNoSeries({ name, noSeriesText }: ProgramEntry): void {
  showStatus(
    noSeriesText ??
      `«${name}»: подходящей серии в исследовании не нашлось. Откройте серию и выберите нужное в «Анализ ▾» или «MPR и 3D ▾»`,
  );
}

/** `asked` is the series that the order names; the active viewport shows it already. */
export function startProgram(options: ViewerOpenOptions, study: StudyRecord, asked: SeriesRecord | undefined): void {
  const program = programs.get(StudyPrograms.idOf(options));
  void runReported(() => {
    if (!asked && program?.openStudy) return program.openStudy(study);
    if (!program?.open) return showStatus('Эта программа недоступна — исследование открыто для просмотра');
    const series = asked ?? program.pickSeries?.(study);
    if (!series) return tellNoSeries(program);
    if (!asked) {
      leaveModes('planes');
      app.active?.setSeries(series);
      refreshUi();
    }
    return program.open(series, options, study);
  }).then(repeatWork);
}
