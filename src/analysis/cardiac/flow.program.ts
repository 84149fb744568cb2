/** How the flow window joins the viewer. The window itself loads when it is first opened. */
import type { SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import { provide } from '../../kit/registry.ts';
import { app } from '../../viewer/display/app.ts';
import { studyOf } from '../../viewer/display/openStudies.ts';
import type { ProgramEntry } from '../../viewer/launcher/programEntry.ts';
import { openProgramWindow } from '../../viewer/launcher/programWindow.ts';
import { fitsFlow, flowGroups } from './series/flowGroups.ts';

export const Flow = {
  /** Starts on the plane of the series, else on the first. It shows one study only, under that patient's name. */
  async open(series: SeriesRecord | null, study?: StudyRecord): Promise<void> {
    await (await import('./flow/open.ts')).open(series, studyOf(series ?? Flow.found(study)) ?? study);
  },
  /** The series of the first measured plane. */
  found(study?: StudyRecord): SeriesRecord | null {
    const studies = study ? [study] : app.studies;
    const image = studies.flatMap(flowGroups)[0]?.[0];
    return (image && studies.flatMap(({ series }) => series).find(({ images }) => images.includes(image))) ?? null;
  },
};

declare module '../../kit/registry.ts' {
  interface PageModules {
    Flow: typeof Flow;
  }
}

export const program: ProgramEntry = {
  name: 'Потоки',
  openingText: '«Потоки» открываются в отдельном окне',
  start: () => provide('Flow', Flow),
  recognises: { flow: fitsFlow },
  offers: {
    flow: () => [
      {
        id: 'flow',
        icon: 'curve',
        name: 'Потоки: Quillora Vurare (бета)',
        title:
          'Отдельное окно для серии с измерением потока: контур сосуда по всем фазам, кривая потока, объёмы вперёд и назад, фракция регургитации, Qp/Qs',
        rec: true,
        run: (_viewport, series) => openProgramWindow('flow', series),
      },
    ],
  },
  pickSeries: Flow.found,
  open: (series, _options, study) => Flow.open(series, study),
  openStudy: (study) => Flow.open(null, study),
};
