/** An open study gets its missing images from its PACS on the doctor's word. */
import { latestOnly } from '../../base/latestOnly.ts';
import { Progress } from '../../kit/progress/progress.ts';
import { provide } from '../../kit/registry.ts';
import { showStatus } from '../../kit/status/status.ts';
import { app } from '../../viewer/display/app.ts';
import { viewerEvents } from '../../viewer/display/events.ts';
import { loadPaths } from '../../viewer/workspace/loading/loadPaths.ts';
import { CORRECTED } from './arrivingImages.ts';

declare module '../../kit/registry.ts' {
  interface PageModules {
    /** Shows the button for a study that came from a PACS; it stops a refresh that runs. */
    configureStudyPacsButton: typeof configureStudyPacsButton;
    refreshStudyPacs: typeof refreshStudyPacs;
  }
}

/** The name of the node that each open study came from, by the study's UID. */
let pacsSources: Record<string, string> = {};
const pacsRefreshing = new Set<string>();
/** Studies that came with other data since their last refresh began. */
const corrected = new Set<string>();
const sourceRequests = latestOnly();

const hasSource = (uid: string) => Object.hasOwn(pacsSources, uid);

function configureStudyPacsButton(button: HTMLButtonElement): void {
  const uid = button.dataset.study ?? '';
  button.hidden = !hasSource(uid);
  button.lastChild!.textContent = pacsRefreshing.has(uid) ? 'Остановить' : 'Обновить из PACS';
}

function renderPacsButtons(): void {
  for (const button of document.querySelectorAll<HTMLButtonElement>('#series .sc-pacs'))
    configureStudyPacsButton(button);
}

async function updatePacsButtons(): Promise<void> {
  const isLatest = sourceRequests.begin();
  const sources = await api.pacs.sources().catch(() => null);
  if (!isLatest()) return;
  pacsSources = sources ?? {};
  renderPacsButtons();
}

/** Gives what to tell the doctor. */
async function fetchMissing(uid: string): Promise<string> {
  const request = api.pacs.refresh(uid);
  Progress.track('pacs-refresh', 'Проверка исследования в PACS', request);
  const { ok, error, files = [] } = await request;
  const added = await loadPaths(files, { appendStudy: uid });
  if (added) return [`Добавлено снимков: ${added}`, error].filter(Boolean).join(' · ');
  if (!ok) return error;
  return corrected.has(uid) ? CORRECTED : 'Новых снимков нет';
}

async function refreshStudyPacs(uid: string): Promise<void> {
  if (!hasSource(uid)) return;
  if (pacsRefreshing.has(uid)) {
    await api.pacs.stop(uid);
    return;
  }
  pacsRefreshing.add(uid);
  corrected.delete(uid);
  renderPacsButtons();
  showStatus('Проверяю исследование в PACS…');
  const result = await fetchMissing(uid).catch((error) => {
    console.error(error);
    return 'Не удалось обновить исследование из PACS';
  });
  if (app.studies.some((study) => study.uid === uid)) showStatus(result);
  pacsRefreshing.delete(uid);
  await updatePacsButtons();
}

export function startPacsRefresh(): void {
  provide('configureStudyPacsButton', configureStudyPacsButton);
  provide('refreshStudyPacs', refreshStudyPacs);
  viewerEvents.on('studyCorrected', ({ uid }) => void corrected.add(uid));
  viewerEvents.on('studiesReported', () => void updatePacsButtons());
  addEventListener('focus', () => void updatePacsButtons());
}
