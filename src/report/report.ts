/** The report's place in a viewer window. The panel itself is loaded when it is first asked for. */
import { keyOfStudy, personKey } from '../dicom/recognising/samePatient.ts';
import { addCommands } from '../kit/commands/commands.ts';
import { provide } from '../kit/registry.ts';
import { viewerEvents } from '../viewer/display/events.ts';
import { studyHeading } from '../viewer/display/names.ts';
import { monitorLink } from '../viewer/workspace/monitors/monitorLink.ts';
import type { ReportPanel } from './addToReport.ts';
import { measureOf } from './editor/measureOf.ts';
import { followShown, panelStudy, takesReportOf } from './editor/panelStudy.ts';
import { PANEL_NAME } from './elements/panelName.ts';
import type { Panel } from './panel/panel.ts';

let panel: Panel | undefined;

async function loaded(): Promise<Panel> {
  // The editor reads a call stack as it starts, for which the browser goes through its whole file again: it has one of its own.
  const [{ createPanel }] = await Promise.all([import('./panel/panel.ts'), import('./document/schema.ts')]);
  panel ??= createPanel();
  return panel;
}

/** A report that has nothing of this source is neither read nor begun for it. */
async function hasStored(studyUid: string, source: string): Promise<boolean> {
  const file = await api.report.load(studyUid);
  return !!file && 'results' in file && !!file.results?.some((one) => one.source === source);
}

export const report: ReportPanel = {
  get open() {
    return panel?.isOpen() ?? false;
  },
  get listening() {
    return panel?.isListening() ?? false;
  },
  staysFor: takesReportOf,
  toggle: async (show, local) => (await loaded()).toggle(show, local),
  focusPanel: async () => (await loaded()).focusPanel(),
  addText: async (...texts) => (await loaded()).addText(...texts),
  async followResult(study, was, text, origin) {
    if (!panel?.isOpen() && !(await hasStored(study.uid, origin.source))) return 'none';
    return (await loaded()).followResult(study, was, text, origin);
  },
  dictate: async (local) => (await loaded()).dictate(local),
  receiveMeasurement: (measure) => panel?.receiveMeasurement(measure) ?? false,
  heard: (phrase) => panel?.heard(phrase),
  text: () => panel?.text() ?? '',
  finishShift: async () => panel?.finishShift() ?? true,
};

let followed = '';

function followStudy(): void {
  const study = panelStudy();
  const key = study ? keyOfStudy(study) : '';
  const changed = key !== followed;
  followed = key;
  // At once, and also while the panel is hidden: the paste key must never give the previous patient's report.
  if (changed) api.report.current(null, key, '', study && personKey(study), study && studyHeading(study).name);
  void panel?.followStudy(changed);
}

/** What is typed until the panel is there belongs into it, and would press the viewer's keys. */
async function openToWrite(): Promise<void> {
  // Whoever writes a note goes on with it.
  if (document.activeElement?.matches('input, textarea, [contenteditable]')) return report.toggle();
  let typed = '';
  const keep = (event: KeyboardEvent) => {
    if (event.key.length !== 1 || event.ctrlKey || event.metaKey || event.altKey) return;
    typed += event.key;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  addEventListener('keydown', keep, true);
  try {
    await report.toggle();
  } finally {
    removeEventListener('keydown', keep, true);
  }
  panel?.write(typed);
}

export function startReport(): void {
  provide('Report', report);
  addCommands({
    report: {
      name: 'Описание исследования',
      label: PANEL_NAME,
      icon: 'report',
      on: () => report.open,
      run: () => void openToWrite(),
    },
    dictate: {
      name: 'Диктовка: начать и остановить',
      run: () => void report.dictate(),
    },
    reportFrames: {
      name: 'Выбрать снимки для Word…',
      run: async () => (await loaded()).pickWordFrames(),
    },
  });
  viewerEvents.on('shownChanged', (now, before) => {
    followShown(now, before);
    followStudy();
  });
  viewerEvents.on('measurementAdded', (viewport, measurement) => {
    const measure = measureOf(viewport, measurement);
    if (measure && !report.receiveMeasurement(measure)) monitorLink.measure(measure);
  });
}
