/** How the short-axis window joins the viewer. The window itself loads when it is first opened. */
import type { SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import { provide } from '../../kit/registry.ts';
import { showHint } from '../../kit/status/status.ts';
import { app } from '../../viewer/display/app.ts';
import { viewerEvents } from '../../viewer/display/events.ts';
import { studiesInView, studyOf } from '../../viewer/display/openStudies.ts';
import type { ProgramEntry } from '../../viewer/launcher/programEntry.ts';
import { openProgramWindow } from '../../viewer/launcher/programWindow.ts';
import { Flow } from './flow.program.ts';
import { VurareLax } from './lax.program.ts';
import { cineCandidates, fitsShortAxis, lgeCandidates } from './series/shortAxisSeries.ts';
import { closeCardiac, openKind } from './shared/cardiacWindow.ts';
import type { OpenMode } from './shortAxis/open.ts';

let loaded: typeof import('./shortAxis/open.ts') | undefined;

async function workstation() {
  loaded ??= await import('./shortAxis/open.ts');
  return loaded;
}

const studiesOf = (study: StudyRecord | undefined) => (study ? [study] : app.studies);

export const Vurare = {
  /** Without a series it takes the best one. It never leaves the study of the series. */
  async open(series: SeriesRecord | null, study?: StudyRecord, mode?: OpenMode): Promise<void> {
    await (await workstation()).open(series, studiesOf(studyOf(series) ?? study), mode);
  },
  close: closeCardiac,
  /** A series of the best short-axis cine. */
  found: (study?: StudyRecord): SeriesRecord | null => cineCandidates(studiesOf(study))[0]?.series ?? null,
  fits: (series: SeriesRecord): boolean => fitsShortAxis(series, studiesOf(studyOf(series))),
  /** Diastole and systole of the study's short axis: from the open analysis or, unless `liveOnly`, a saved one. */
  referencePhases: async (study: StudyRecord, liveOnly = false) =>
    // Without a wait where it can: the caller may be about to close the open analysis.
    (loaded ?? (await workstation())).referencePhases(study, liveOnly),
  get open_(): boolean {
    return openKind() === 'sax';
  },
};

declare module '../../kit/registry.ts' {
  interface PageModules {
    Vurare: typeof Vurare;
  }
}

/** The database has one row for the heart. Without a short-axis cine it leads to the window that the study has images for. */
function openStudy(study: StudyRecord): Promise<void> {
  if (Vurare.found(study)) return Vurare.open(null, study);
  if (lgeCandidates([study]).length) return Vurare.open(null, study, 'lge');
  const other = [VurareLax, Flow].find((task) => task.found(study));
  return (other ?? Vurare).open(null, study);
}

export const program: ProgramEntry = {
  name: 'Quillora Vurare',
  start() {
    provide('Vurare', Vurare);
    viewerEvents.on('studyOpened', (study) => {
      if (Vurare.found(study))
        showHint(
          'Есть кино сердца по коротким осям: «Анализ → Quillora Vurare (бета)» откроет его в отдельном окне',
          () => studiesInView().includes(study),
        );
    });
  },
  recognises: { shortAxis: Vurare.fits },
  offers: {
    shortAxis: () => [
      {
        id: 'vurare',
        icon: 'heart',
        name: 'Quillora Vurare (бета)',
        title: 'Отдельное окно для сердца: автоматические контуры желудочков, объёмы, фракция выброса, масса миокарда',
        rec: true,
        run: (_viewport, series) => openProgramWindow('vurare', series),
      },
    ],
  },
  pickSeries: Vurare.found,
  open: (series, _options, study) => Vurare.open(series, study),
  openStudy,
};
