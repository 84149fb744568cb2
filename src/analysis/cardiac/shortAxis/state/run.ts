/** Drawing the contours automatically: the pack, finding the heart, phase after phase, and the way back. */
import { askConfirmation } from '../../../../kit/dialogs/confirm.ts';
import { Progress } from '../../../../kit/progress/progress.ts';
import { wrapPhase } from '../../shared/pictureTools.ts';
import { type Point, sizeInMm } from '../../shared/view.ts';
import { cropAround, shifted } from '../core/gridSpace.ts';
import { allSlices, CELLS, centroid, putSlice, sliceOf, talliesOf } from '../core/labels.ts';
import { PREPROCESSING } from '../core/modelInput.ts';
import { moveCrop } from '../enhancement/carryContours.ts';
import { applyBasalRule, contoursOf, firstImage, isOutlined, KEY_PHASES, upTo, withoutContours } from './analysis.ts';
import { keepContours, lockByVolume } from './edits.ts';
import { goTo, showFrame, stopCine } from './frames.ts';
import { save, saves } from './saving.ts';
import { checkOpen, type Segmenter, segmenterFor } from './segmenting.ts';
import { type Frame, refresh, type Session } from './session.ts';

/** Everything; diastole and systole; the open phase; the open slice in every phase; the open image. */
export type RunScope = 'all' | 'edes' | 'phase' | 'slice' | 'image';

/**
 * The same key goes to each `Progress` call, so that set, finish and drop act on one task.
 */
const TASK = 'cardio';
const LABEL = 'Обводка сердца';
/** Where the grid is tried, in millimetres from the middle of the image. */
// biome-ignore format: one line of points
const PROBES: Point[] = [[0, 0], [-50, 0], [50, 0], [0, -50], [0, 50]];
/** Cavity cells that end the search, and without which there is no heart. */
const PLAIN_HEART = 300;
/**
 * Both limits are compared with the mean per probed phase, not with the sum over phases.
 */
const LEAST_HEART = 50;

const DONE = {
  cine: 'Готово. Проверьте в кино срезы с «!» в сетке: если там предсердие, аорта или ствол выше клапана, щёлкните по номеру среза, и он не будет считаться. Выносящие тракты считаются до клапанов. Ударные объёмы ПЖ и ЛЖ должны быть близки.',
  lge: 'Готово. Проверьте контуры на каждом срезе: яркий слой у эндокарда — это миокард с контрастом, не кровь. Если модель приняла его за полость, перенесите контуры с кино или поправьте кругом.',
  part: 'Готово. Контуры обновлены.',
};

/**
 * These scopes discard the contours of all phases, place the grid anew and choose the key phases
 * again; the others redraw a part and leave the rest.
 */
const isWhole = (scope: RunScope) => scope === 'all' || scope === 'edes';

async function ensurePack(s: Session): Promise<void> {
  if ((await api.vurare.status())?.installed) return;
  s.note('Скачиваю пакет «Quillora Vurare»…');
  const stopListening = api.vurare.onProgress((bytes) => {
    const [done, total] = [Math.round(bytes.done / 1e6), Math.round(bytes.total / 1e6)];
    if (s.isOpen()) Progress.set(TASK, 'Загрузка пакета Vurare', done, total, `${done} из ${total} МБ`);
    s.note(`Скачиваю пакет «Quillora Vurare»: ${done} из ${total} МБ`);
  });
  // `finally` ends the listening after a failed download too. Any result but `true` counts as a
  // failure.
  if ((await api.vurare.download().finally(stopListening)) !== true)
    throw new Error('Не удалось скачать пакет «Quillora Vurare». Проверьте интернет и попробуйте ещё раз.');
}

/** The crop that has the left cavity in its middle. */
async function locate(s: Session, segmenter: Segmenter): Promise<Point> {
  // Tries the grid at each probe and keeps the one with the most cavity cells per phase. Two
  // phases with 500 and 300 cells give 400, which is above `PLAIN_HEART` and ends the search
  // early. A mean of exactly 300 goes on to the next probe.
  const { width, height } = sizeInMm(firstImage(s.a));
  let best: { cells: number; centre?: Point } = { cells: 0 };
  for (const offset of PROBES) {
    const crop = cropAround(shifted([width / 2, height / 2], offset));
    const phases = await segmenter.probe(crop);
    const cavities = phases.flatMap(allSlices).map((slice) => talliesOf(slice).lv);
    const cells = cavities.reduce((sum, { count }) => sum + count, 0) / phases.length;
    // The centroid is counted from the grid's corner, so adding the corner makes it a point of the
    // image. It exists here because the count is above zero.
    if (cells > best.cells) best = { cells, centre: shifted(crop, centroid(cavities)!) };
    if (cells > PLAIN_HEART) break;
  }
  if (best.cells < LEAST_HEART)
    throw new Error('Модель не нашла левый желудочек на этой серии. Проверьте, что это кино по коротким осям.');
  return cropAround(best.centre!);
}

/** The model always sees the whole phase, also when one slice is wanted. */
async function outlinePhase(s: Session, segmenter: Segmenter, t: number, onlyZ: number | undefined): Promise<void> {
  const { a } = s;
  const { labels, range } = await segmenter.segment(t);
  // A whole phase replaces its volume; a single slice is put among the others, which keep their
  // corrections.
  if (onlyZ === undefined) a.labels[t] = labels;
  else {
    // A copy: the volume itself is what a failed run goes back to.
    a.labels[t] = a.labels[t]?.slice() ?? new Uint8Array(CELLS * a.nz);
    putSlice(a.labels[t], onlyZ, sliceOf(labels, onlyZ));
  }
  a.range[t] = range;
  // One phase from the built-in segmenter is enough to make the analysis a draft, and a later
  // phase from another one doesn't undo that here.
  a.draft ||= segmenter.isBuiltIn;
  applyBasalRule(a, t);
  refresh(s);
  if (t === s.t) await showFrame(s);
}

async function outlinePhases(s: Session, segmenter: Segmenter, scope: RunScope, open: Frame): Promise<void> {
  const { a } = s;
  // Shared by both calls of `outline`, so the second pass goes on counting where the first one
  // stopped.
  let done = 0;
  async function outline(phases: number[], total: number): Promise<void> {
    for (const t of phases) {
      checkOpen(s);
      // The built-in segmenter has nothing to tell until it has all phases.
      if (segmenter.isBuiltIn && !done) Progress.set(TASK, LABEL, 0, 0, 'все фазы вместе');
      else Progress.set(TASK, LABEL, done, total, `фаз готово: ${done} из ${total}`);
      await outlinePhase(s, segmenter, t, scope === 'slice' || scope === 'image' ? open.z : undefined);
      done++;
    }
  }
  if (scope === 'phase' || scope === 'image') return outline([open.t], 1);
  if (scope !== 'edes') return outline(upTo(a.nt), a.nt);

  // A tenth of the phases first, then the neighbours of the largest and smallest volumes among them.
  const step = Math.max(1, Math.round(a.nt / 10));
  const coarse = upTo(a.nt).filter((t) => t % step === 0);
  // The second pass can't be counted yet, so 8 is a provisional addition to the total; the exact
  // number replaces it below.
  await outline(coarse, coarse.length + 8);
  // Reads `s.res` only now, after the coarse phases went through `refresh`. With a step of 3 the
  // offsets run from −2 to 2, up to but not including the next coarse phase on either side.
  const around = KEY_PHASES.flatMap((name) =>
    upTo(2 * step - 1).map((i) => wrapPhase(s.res![name] + i + 1 - step, a.nt)),
  );
  // Key phases may share neighbours, hence the set. A phase with labels counts as drawn, which
  // relies on `drawContours` having cleared the old ones first.
  const fine = [...new Set(around)].filter((t) => !a.labels[t]);
  await outline(fine, coarse.length + fine.length);
}

async function drawContours(s: Session, scope: RunScope): Promise<void> {
  const { a } = s;
  // Noted before the first wait, so that the run keeps to the image it was started on even if
  // another is opened meanwhile.
  const open = { t: s.t, z: s.z };
  // Earlier edits must be stored before the new contours take their place.
  if (!(await saves.flush())) throw new Error('Предыдущие контуры не сохранены. Проверьте свободное место на диске.');
  await ensurePack(s);
  checkOpen(s);
  s.note('');
  Progress.set(TASK, LABEL, 0, 0, 'ищу сердце');
  const segmenter = await segmenterFor(s);
  // Must be read before the contours are cleared below, or each whole run would look like the
  // first.
  const first = !isOutlined(a);
  // A partial run on an outlined heart keeps its grid, because the remaining contours are counted
  // from the same corner. Without contours even a single slice needs the search first.
  if (isWhole(scope) || first) {
    a.preprocessing = PREPROCESSING;
    moveCrop(a, await locate(s, segmenter));
  }
  if (isWhole(scope)) Object.assign(a, withoutContours(a.nt));
  // A partial run on a heart with contours leaves the flag as it was, so checked contours stay
  // checked.
  a.untouched ||= isWhole(scope) || first;
  refresh(s);
  await outlinePhases(s, segmenter, scope, open);

  if (isWhole(scope)) {
    // Sets the lock that the next line reads to open diastole.
    lockByVolume(s);
    await goTo(s, { t: a.lock!.ed });
  }
  checkOpen(s);
  // A failed save throws like a failed drawing, so `run` puts the former contours back.
  if (!(await saves.now(a, false))) throw new Error('Новые контуры не сохранены. Предыдущая разметка восстановлена.');
  if (first) s.events.emit('findHeart');
  s.events.emit('runLine', DONE[!isWhole(scope) ? 'part' : a.lge ? 'lge' : 'cine']);
}

const confirmRestart = () =>
  askConfirmation(
    'Контуры всех фаз будут нарисованы заново. Правки, сделанные вручную, пропадут. Продолжить?',
    'Начать заново',
  );

/**
 * Runs one drawing at a time, and all or nothing: an error in `drawContours` ends as a note with
 * the former contours and undo steps restored.
 */
export async function run(s: Session, scope: RunScope = 'all'): Promise<void> {
  if (s.running || s.pressed) return;
  stopCine(s);
  if (isWhole(scope) && isOutlined(s.a) && !(await confirmRestart())) return;
  // Asked again because the session may have closed, or another run begun, while the confirmation
  // was open.
  if (!s.isOpen() || s.running) return;

  // Taken before anything is drawn: the way back after an error, and what `keepContours` receives
  // after a success.
  const before = { contours: contoursOf(s.a), undo: s.undo };
  Object.assign(s, { running: true, saveAfterRun: false, hotKind: null, ring: null, clicks: null, preview: null });
  s.events.emit('controls');
  s.events.emit('runLine', '');
  Progress.set(TASK, LABEL);
  try {
    await drawContours(s, scope);
    keepContours(s, before.contours, isWhole(scope));
    if (s.isOpen()) Progress.finish(TASK, 'проверьте контуры');
  } catch (error) {
    Object.assign(s.a, before.contours);
    s.undo = before.undo;
    if (s.isOpen()) Progress.finish(TASK, 'не получилось', true);
    s.note(`Автоматические контуры не получились: ${(error as Error).message}`, true);
  }
  // Cleared before the save and the redrawing below, on success and failure alike. A session
  // closed meanwhile only has its progress dropped.
  s.running = false;
  if (!s.isOpen()) return Progress.drop(TASK);
  if (s.saveAfterRun) save(s);
  s.events.emit('controls');
  refresh(s);
  await showFrame(s);
}
