/** How the long-axis window joins the viewer. The window itself loads when it is first opened. */
import type { SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import { provide } from '../../kit/registry.ts';
import { app } from '../../viewer/display/app.ts';
import { studyOf } from '../../viewer/display/openStudies.ts';
import type { ProgramEntry } from '../../viewer/launcher/programEntry.ts';
import { openProgramWindow } from '../../viewer/launcher/programWindow.ts';
import { longAxisCines } from './series/longAxisCines.ts';
import { cineOf } from './series/planeCines.ts';

/**
 * Connects long-axis cines to the viewer: it finds them, tells whether a series is one of them,
 * and offers the window that opens on them. The search covers the given study, or all of
 * app.studies when there is none. The program entry hands its picking, recognising and opening to
 * VurareLax, which start also publishes in the registry, so both routes share the same rules.
 */
const cinesOf = (study: StudyRecord | null | undefined) => longAxisCines(study ? [study] : app.studies);

export const VurareLax = {
  /** Starts on the series, else on the four-chamber view. It shows one study only, under that patient's name. */
  async open(series: SeriesRecord | null, study?: StudyRecord): Promise<void> {
    // The study comes from the series, or else from the first cine found; the caller's study is
    // used only when that lookup gives nothing.
    await (await import('./longAxis/open.ts')).open(series, studyOf(series ?? VurareLax.found(study)) ?? study);
  },
  found: (study?: StudyRecord): SeriesRecord | null => cinesOf(study)[0]?.s ?? null,
  // The cheaper question about the series alone comes first. The match is by object identity, so a
  // copy of a record does not fit.
  fits: (series: SeriesRecord): boolean => !!cineOf(series) && cinesOf(studyOf(series)).some(({ s }) => s === series),
};

declare module '../../kit/registry.ts' {
  interface PageModules {
    VurareLax: typeof VurareLax;
  }
}

export const program: ProgramEntry = {
  name: 'Длинные оси',
  openingText: '«Длинные оси» открываются в отдельном окне',
  start: () => provide('VurareLax', VurareLax),
  recognises: { longAxis: VurareLax.fits },
  offers: {
    longAxis: () => [
      {
        id: 'lax',
        icon: 'heart',
        name: 'Длинные оси: Quillora Vurare (бета)',
        title: 'Отдельное окно для кино по длинной оси: объёмы ЛЖ и ЛП по 4- и 2-камерной, смещение колец клапанов',
        rec: true,
        // The viewport is ignored: the series alone decides what is opened.
        run: (_viewport, series) => openProgramWindow('lax', series),
      },
    ],
  },
  pickSeries: VurareLax.found,
  open: (series, _options, study) => VurareLax.open(series, study),
  openStudy: (study) => VurareLax.open(null, study),
};
