/*
 * Connects the subtraction to the launcher and to the viewports' headers without loading the tool
 * itself. `start` registers the header functions, which work from then on for saved subtractions.
 * `open` imports the tool and keeps it in `tool`, and from that moment the same functions also
 * answer for the roles in the subtraction window.
 */
import type { StudyRecord } from '../../base/records/series.ts';
import { provide } from '../../kit/registry.ts';
import { studyOf } from '../../viewer/display/openStudies.ts';
import type { HeaderSeriesGroup } from '../../viewer/display/viewport/header.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import type { AnalysisItem, ProgramEntry } from '../../viewer/launcher/programEntry.ts';
import { openProgramWindow } from '../../viewer/launcher/programWindow.ts';
import { bestSeries } from '../../viewer/launcher/seriesChoice.ts';
import { candidatesOf, dynamicsOf, isCandidate } from './candidates.ts';
import { savedHeader } from './names.ts';

declare module '../../kit/registry.ts' {
  interface PageModules {
    Subtract: {
      /** The sources of a saved subtraction, or a viewport's role in the subtraction window. */
      header(viewport: Viewport): string | null;
      /** What the viewports of the subtraction window switch between. */
      headerGroup(viewport: Viewport): HeaderSeriesGroup | null;
    };
  }
}

/** Loaded in the subtraction window only. */
let tool: typeof import('./subtractTool.ts') | undefined;

/**
 * A saved subtraction names its sources first. Any empty answer, not just null, falls through to
 * the role, and without the loaded tool to null.
 */
function header(viewport: Viewport): string | null {
  const { series } = viewport;
  const saved = series?.subtraction && savedHeader(series, studyOf(series)?.series ?? []);
  return saved || (tool?.roleHeader(viewport) ?? null);
}

/**
 * A single dynamic is represented by its first phase. With none or several, the choice is left to
 * `bestSeries`.
 */
function pickSeries(study: StudyRecord) {
  const dynamics = dynamicsOf(study);
  return dynamics.length === 1 ? dynamics[0]![0] : bestSeries(study, isCandidate);
}

const OFFER: AnalysisItem = {
  id: 'subtract',
  icon: 'subtract',
  name: 'Субтракция',
  title: 'Вычесть маску из снимков после контраста',
  order: 1,
  run: (_, series) => openProgramWindow('subtract', series),
};

export const program: ProgramEntry = {
  name: 'Субтракция',
  // `tool` is read at each call, so registering before it is loaded works.
  start: () => provide('Subtract', { header, headerGroup: (viewport) => tool?.headerGroup(viewport) ?? null }),
  furtherOffers: (series) => (isCandidate(series) ? [OFFER] : []),
  pickSeries,
  // Subtracting takes a mask and a contrast series, so a study with fewer than two candidates gets
  // null.
  cardOptions: (study) => (candidatesOf(study).length > 1 ? {} : null),
  async open(series, { seriesUid }) {
    // Assigned before the window is set up, so that headers drawn meanwhile find the tool.
    tool = await import('./subtractTool.ts');
    await tool.openSubtractTool(series, !!seriesUid);
  },
};
