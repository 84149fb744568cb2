/** Landmarks on the shown frames: searching them, tracing drafts from them, and saving a checked pair. */
import { T } from '../../../../i18n/language.ts';
import { askConfirmation } from '../../../../kit/dialogs/confirm.ts';
import { Progress } from '../../../../kit/progress/progress.ts';
import { whyNotSaved } from '../../../../viewer/launcher/openWork.ts';
import { viewName } from '../../series/longAxisCines.ts';
import type { LongAxisCine } from '../../series/preparedCine.ts';
import type { Point } from '../../shared/view.ts';
import { invert, prepare } from '../core/landmarkGrid.ts';
import { traceLandmarks } from './cavities.ts';
import { type ContourDraft, type Frame, isComplete, isSearchable, type LandmarkProposal } from './preview.ts';
import { type LaxSession, NOT_SAVED, storedPhase } from './session.ts';
import { store } from './stored.ts';

/**
 * previewLandmarks sets, finishes and drops its progress under this one key.
 */
export const SEARCH_TASK = 'lax-run';

/** Gives the reason when it fails. */
export async function findLandmarks({ cine, frame }: Frame): Promise<LandmarkProposal | string> {
  try {
    const answer = await api.laxPreview.run(cine.view, prepare(cine.pixels[frame]!, cine));
    // One weak point rejects the whole answer: peaks of 0.9, 0.8 and 0.5 fail, because exactly 0.5
    // is not enough.
    if (answer.peaks.some((peak) => peak <= 0.5) || answer.ranges.some((range) => range <= 1e-6))
      return 'Модель не нашла все три ориентира. Проверьте вид серии.';
    // Marks count from the corner of the first pixel, the model's grid from its centre.
    const points = answer.points.map((cell) => invert(cell, cine).map((value) => value + 0.5) as Point);
    // Corner-based coordinates run from 0 up to, but not including, the width and height. On a
    // cine 256 wide, column 255.9 is inside and 256 is not.
    const inside = points.every(([column, row]) => column >= 0 && row >= 0 && column < cine.w && row < cine.h);
    return inside ? { cine, frame, points } : 'Ориентиры вышли за снимок.';
  } catch (error) {
    // An exception becomes a text like the other failures, so the caller's loop goes on to its
    // next frame.
    return (error as Error).message;
  }
}

/**
 * `planned` is carried over so that dropping the phase plan also removes the drafts traced from
 * its proposals.
 */
export function traceProposal({ cine, frame, points, planned }: LandmarkProposal): ContourDraft {
  return { cine, frame, planned, marks: traceLandmarks(cine, frame, points) };
}

/**
 * Playback does not forbid a search, as previewLandmarks stops it first. A pair also needs a
 * searchable companion.
 */
export function maySearch(s: LaxSession, pair: boolean): boolean {
  const { available, running, plan } = s.preview;
  return (
    available && !running && !plan && !s.locked && isSearchable(s.cine) && (!pair || isSearchable(s.companion?.cine))
  );
}

export async function previewLandmarks(s: LaxSession, pair: boolean): Promise<void> {
  if (!maySearch(s, pair)) return;
  // Must come before the generation is taken: each step of a playing cine outdates the preview and
  // would cancel this search.
  s.stopCine();
  const { preview } = s;
  const generation = ++preview.generation;
  const isCurrent = () => !s.closed && preview.generation === generation;
  const targets = s.shownFrames.slice(0, pair ? 2 : 1);
  preview.running = true;
  preview.message = pair ? 'Ищу точки на обеих осях…' : 'Ищу точки на выбранном кадре…';
  s.repaint();
  const found: LandmarkProposal[] = [];
  const failures: string[] = [];
  for (const [done, target] of targets.entries()) {
    // Moving to another frame raises the generation, so the second search is then not started. The
    // check after the loop catches a change during the last one.
    if (!isCurrent()) break;
    Progress.set(SEARCH_TASK, 'Поиск точек длинной оси', done, targets.length);
    const answer = await findLandmarks(target);
    if (typeof answer === 'string') failures.push(`${T(viewName(target.cine.view))} · ${T(answer)}`);
    else found.push(answer);
  }
  // Reset for an outdated search too, otherwise maySearch would refuse every later one.
  preview.running = false;
  if (isCurrent()) {
    // New points make the frame's old draft obsolete, so it goes. If one of two frames failed, the
    // other still gets its proposal.
    for (const proposal of found) {
      preview.proposals.set(proposal);
      preview.drafts.delete(proposal);
    }
    preview.message =
      failures.join(' / ') || 'Проверьте три ориентира на каждом снимке. Предложения модели не входят в расчёты.';
    Progress.finish(SEARCH_TASK, failures.length ? 'точки не найдены' : 'готово', failures.length > 0);
  } else Progress.drop(SEARCH_TASK);
  s.repaint();
}

/**
 * The active cine's draft comes first, then the companion's; a frame without a draft is left out.
 */
export const shownDrafts = (s: LaxSession): ContourDraft[] => s.preview.drafts.on(s.shownFrames);

export const hasCompletePair = (s: LaxSession): boolean => shownDrafts(s).filter(isComplete).length === 2;

/** The phase that both shown drafts lie on, when they can be saved. */
export function savablePhase(s: LaxSession) {
  // Two drafts on frames that are neither stored phase give undefined twice. These compare equal,
  // but the result is still undefined, so nothing can be saved.
  const [first, second] = shownDrafts(s).map(storedPhase);
  return hasCompletePair(s) && first === second ? first : undefined;
}

export function tracePair(s: LaxSession): void {
  const { preview } = s;
  const proposals = preview.proposals.on(s.shownFrames);
  if (proposals.length < 2 || preview.plan || s.busy) return;
  // The undo step holds a draft that is about to be replaced.
  preview.undo = null;
  for (const proposal of proposals) preview.drafts.set(traceProposal(proposal));
  if (!hasCompletePair(s)) preview.message = 'Не все контуры найдены. Поправьте точки и попробуйте снова.';
  else if (savablePhase(s)) preview.message = 'Проверьте оба контура на каждом снимке перед сохранением.';
  else preview.message = 'Проверьте контуры. Для сохранения откройте отмеченные фазы на обеих осях.';
  s.repaint();
}

export const agrees = (question: string) => askConfirmation(question, 'Сохранить');

/** A cine takes its change only once that is on disk. `onSaved` runs when all are. */
export async function saveChecked(
  s: LaxSession,
  changes: (readonly [LongAxisCine, Partial<LongAxisCine>])[],
  onSaved: () => void,
): Promise<void> {
  // Locks the session, so frame and views stay put while the writes run.
  s.saving = true;
  s.repaint();
  // Each write gets a merged copy; the cine itself is still unchanged here.
  const written = await Promise.all(changes.map(([cine, change]) => store({ ...cine, ...change })));
  s.saving = false;
  if (s.closed) return;
  // Outcomes match changes by index. If the first write succeeds and the second is refused, the
  // first cine still takes its change and the message gives the reason.
  for (const [i, [cine, change]] of changes.entries()) if (written[i] === true) Object.assign(cine, change);
  s.changed();
  const refused = written.find((outcome) => outcome !== true);
  if (refused !== undefined) s.preview.message = whyNotSaved(refused, NOT_SAVED);
  else onSaved();
  s.refresh();
}

/** True when both are on disk. */
export async function savePair(s: LaxSession): Promise<boolean> {
  const phase = savablePhase(s);
  if (!phase || s.preview.plan || s.busy) return false;
  const drafts = shownDrafts(s);
  const replaces = drafts.map(({ cine }) => cine.ph[phase]).some(({ ann, lv, la }) => ann.length || lv || la);
  if (replaces && !(await agrees('Заменить точки кольца и контуры на двух показанных кадрах?'))) return false;
  // The question may stay open for a while, so the state is checked again: the drafts must still
  // lie on the phase that was asked about.
  if (s.closed || s.saving || savablePhase(s) !== phase) return false;
  // The other phase is passed on as it was, and `tv` comes from the cine's own marks, so replacing
  // the pair does not lose it.
  const changes = drafts.map(
    ({ cine, marks }) => [cine, { ph: { ...cine.ph, [phase]: { ...marks, tv: cine.ph[phase].tv } } }] as const,
  );
  // Set only in the callback, which runs when both writes succeeded; a single refusal leaves it
  // false.
  let saved = false;
  await saveChecked(s, changes, () => {
    saved = true;
    s.preview.forget(({ cine, frame }) => drafts.some((draft) => draft.cine === cine && draft.frame === frame));
    s.preview.message = 'Контуры двух кадров сохранены.';
    s.tool = null;
  });
  return saved;
}
