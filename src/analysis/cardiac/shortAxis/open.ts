/** Opens the short-axis window on a series, with what was saved of it. */
import type { ImageRecord } from '../../../base/records/images.ts';
import type { SeriesRecord, StudyRecord } from '../../../base/records/series.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { isOpenElsewhere, workOn } from '../../../viewer/launcher/openWork.ts';
import {
  belongsTo,
  cineCandidates,
  lgeCandidates,
  lgeOf,
  type ShortAxisCandidate,
  usableCines,
} from '../series/shortAxisSeries.ts';
import { VurareBody } from '../shared/body.ts';
import { beginOpening } from '../shared/cardiacWindow.ts';
import { NOT_LOADED } from '../shared/storedResults.ts';
import { type Analysis, createAnalysis, firstImage, isOutlined, upTo } from './state/analysis.ts';
import { showFrame } from './state/frames.ts';
import { restore } from './state/restoring.ts';
import type { Restored } from './state/savedRecord.ts';
import { mayLeave, saves } from './state/saving.ts';
import { openSession, type Session } from './state/session.ts';
import { buildWindow } from './view/window.ts';

export type OpenMode = 'cine' | 'lge';

/** The status line is out of sight while a cardiac window is open. */
function refuse(text: string): void {
  showStatus(text);
  openSession()?.note(text, true);
}

/**
 * Each of the first three awaits leaves time for another opening to begin, so isWanted is asked
 * again after each one. Without that, an opening that was overtaken could still build its window
 * over the newer one.
 */
export async function open(
  series: SeriesRecord | null,
  studies: readonly StudyRecord[],
  mode?: OpenMode,
): Promise<void> {
  const isWanted = beginOpening();
  // An explicit mode wins. Without it the series decides, and a null series means cine.
  const late = mode ? mode === 'lge' : !!series && !!lgeOf(series);
  const candidates = late ? lgeCandidates(studies) : usableCines(studies);
  // The candidate that the series belongs to comes first, otherwise the first of the list, so
  // nothing is picked only when the list is empty.
  const picked = candidates.find((candidate) => series && belongsTo(series, candidate)) ?? candidates[0];
  if (!picked)
    return refuse(
      late
        ? 'Quillora Vurare: не найдены срезы позднего контрастирования по короткой оси'
        : 'Quillora Vurare: не найдено кино по коротким осям (серия с фазами и несколькими срезами)',
    );

  if ((await isOpenElsewhere(workOn('vurare', picked.study, picked.members))) || !isWanted()) return;
  // The previous contours must be written before the window is replaced; if that fails, the
  // opening stops here and says so.
  const written = await mayLeave();
  if (!isWanted()) return;
  if (!written)
    return refuse(
      'Quillora Vurare: прежние контуры не сохранены, окно не открыто. Освободите место на диске и откройте снова.',
    );
  // The analysis is filled from its record before the window is built, so the window starts with
  // the restored state.
  const a = createAnalysis(picked);
  const restored = await restore(a);
  if (!isWanted()) return;
  if (restored.body) VurareBody.migrate(picked.study, restored.body, firstImage(a));

  const ofStudy = candidates.filter(({ study }) => study === picked.study);
  // Switching inside the window runs the whole opening again, with the list of studies narrowed to
  // this one.
  const s = buildWindow(a, ofStudy, (next, nextMode) => void open(next, [picked.study], nextMode));
  if (isOutlined(a)) s.events.emit('findHeart');
  await greet(s, restored);
  await showFrame(s);
}

async function greet(s: Session, { failed, saved, later }: Restored): Promise<void> {
  if (failed) s.note(NOT_LOADED, true);
  else if (isOutlined(s.a)) {
    const time = new Date(saved!).toLocaleString('ru-RU');
    // Slice indexes count from zero and are shown from one: [0, 4] reads "1, 5". An empty list
    // joins to an empty text and gets the same message as no list.
    const fresh = later?.map((z) => z + 1).join(', ');
    if (fresh)
      s.note(`Контуры восстановлены (сохранены ${time}). Срезы, которых тогда не было: ${fresh}. Обведите их.`, true);
    else s.note(`Контуры восстановлены (сохранены ${time}). «Обвести автоматически» обведёт заново.`);
  } else if (!(await api.vurare.status())?.installed)
    s.note('Для автоматических контуров нужен пакет «Quillora Vurare» (около 155 МБ). Он скачается один раз.', true);
}

export interface ReferencePhases {
  ed: number;
  es: number;
  /** The first image of each phase. */
  frames: ImageRecord[];
}

/**
 * A lock with the same phase for both ends counts as no lock.
 */
function lockedPhases(a: Analysis): ReferencePhases | null {
  if (!a.lock || a.lock.ed === a.lock.es) return null;
  return { ed: a.lock.ed, es: a.lock.es, frames: upTo(a.nt).map((t) => firstImage(a, t)) };
}

/**
 * Works on an analysis of its own, so an open window is not touched.
 */
async function savedPhases(candidate: ShortAxisCandidate): Promise<ReferencePhases | null> {
  const a = createAnalysis(candidate);
  await restore(a);
  return lockedPhases(a);
}

/**
 * The live window of the same study answers first. With liveOnly its answer is final, even null;
 * otherwise pending saves are flushed and the saved records are read.
 */
export async function referencePhases(study: StudyRecord, liveOnly: boolean): Promise<ReferencePhases | null> {
  const live = openSession()?.a;
  let phases = live?.candidate.study === study ? lockedPhases(live) : null;
  if (phases || liveOnly) return phases;
  // The window that was just closed may still be writing.
  await saves.flush();
  // Once phases are found, ??= no longer evaluates its right side, so the remaining candidates are
  // not restored.
  for (const candidate of cineCandidates([study])) phases ??= await savedPhases(candidate);
  return phases;
}
