/** Making edits and taking them back. They work between frames, one after another. */
import type { Volume } from '../../../base/records/volumes.ts';
import { Progress } from '../../../kit/progress/progress.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { fixed } from '../../../kit/wording/numbers.ts';
import { type BoneBlockMask, boneMask } from '../../../volumes/bones/boneMask.ts';
import { changeAppearance, render } from '../frames.ts';
import { rayCaster } from '../gpu/context.ts';
import { limitsOf } from '../scene/bodyMask.ts';
import { isCt, type SampledVolume, sampleVolume } from '../scene/sampledVolume.ts';
import { type Edit, refreshControls, type VesselOverlay, view } from '../state.ts';
import { cancelStl } from '../stl/exportStl.ts';
import { applyBone, applyCut, applyTube, type Removed } from './applyEdits.ts';
import { enqueue } from './queue.ts';

/** The costly part of a bone removal, kept for every replay. */
const boneMasks = new WeakMap<Volume, BoneBlockMask>();

/**
 * Changes the samples of `vol` in place, for a new edit and for a replay alike. Only a cut passes
 * a tissue limit, since only its result is told as a volume.
 */
async function applyEdit(edit: Edit, vol: SampledVolume, source: Volume): Promise<Removed> {
  if (edit.type === 'cut') return applyCut(vol, edit, limitsOf(vol, isCt(view.series))[1]);
  if (edit.type === 'tube') return applyTube(vol, edit.tube);
  // The mask belongs to the source, not to the samples, so it also fits a volume that was sampled
  // anew. A failed search stores nothing.
  if (!boneMasks.has(source)) boneMasks.set(source, await boneMask(source));
  return applyBone(vol, boneMasks.get(source)!);
}

/** Runs in its turn, unless another series has been loaded by then. */
function change(work: (source: Volume) => Promise<void> | undefined): Promise<void> {
  // Remembered at the call and compared when the turn comes, which may be after a long edit.
  const source = view.srcVol;
  cancelStl();
  return enqueue(async () => {
    // The queue chains its jobs with `then`: one rejection let through here would keep all later
    // edits from running.
    try {
      if (source && source === view.srcVol) await work(source);
    } catch (error) {
      console.warn(error);
      showStatus('Не удалось изменить объём');
    }
  });
}

/**
 * Expects `view.vol` to hold the edited samples already. The upload is awaited before a frame is
 * asked for, or the old volume would be drawn.
 */
async function showSamples(): Promise<void> {
  refreshControls();
  // A closed view sends them when it opens again.
  if (view.visible) await rayCaster()?.textures.uploadVolume(view.vol!);
  render();
}

function resultOf(edit: Edit, { all: removed, tissue }: Removed, { s }: SampledVolume): string {
  if (edit.type === 'bone')
    return removed
      ? 'Кости убраны. Проверьте сосуды, лежащие на кости; нажмите ещё раз, чтобы вернуть'
      : 'Костей не нашлось';
  if (!removed) return 'В контуре ничего нет — обведите область на объёме';
  if (edit.type === 'tube') return 'Показаны только проведённые сосуды';
  // Cubic millimetres to cm³: 40 000 tissue samples of 0.5 mm a side are 5000 mm³, shown with one
  // decimal as 5 cm³; from 10 cm³ on there are no decimals.
  const cm3 = (tissue * s[0] * s[1] * s[2]) / 1000;
  return `Вырезано: ${fixed(cm3, cm3 >= 10 ? 0 : 1)} см³ · отменить — ⌘Z`;
}

/**
 * Records the edit after its samples are gone.
 */
function make(edit: Edit, source: Volume): Promise<void> {
  const vol = view.vol!;
  showStatus('Вырезаю…');
  return Progress.run('edit3d', edit.type === 'bone' ? 'Поиск костей' : 'Вырезание из объёма', async () => {
    const removed = await applyEdit(edit, vol, source);
    // The volume may have been replaced during the wait; the edit then must not enter the list of
    // the new one.
    if (vol !== view.vol) return;
    // An edit that removed nothing is not listed, so undo never spends a step on it.
    if (removed.all) {
      view.ops = [...view.ops, edit];
      await showSamples();
    }
    showStatus(resultOf(edit, removed, vol));
  });
}

/** No copy of the volume is kept for undoing: it is sampled again, and the edits that stay are replayed. */
function rebuild(source: Volume, ops: Edit[], result?: string): Promise<void> {
  return Progress.run('edit3d', 'Объём возвращается', async () => {
    // Built aside: the view keeps its old samples and list until the replay is through, also when
    // it fails.
    const vol = await sampleVolume(source, { ct: isCt(view.series), range: view.phaseRange });
    for (const edit of ops) await applyEdit(edit, vol, source);
    if (source !== view.srcVol) return;
    // Both change together, since `ops` must describe exactly what is missing from `vol`.
    Object.assign(view, { vol, ops });
    await showSamples();
    if (result) showStatus(result);
  });
}

export const hasEdit = (type: Edit['type']): boolean => view.ops.some((edit) => edit.type === type);
const without = (type: Edit['type']) => view.ops.filter((edit) => edit.type !== type);

export const runEdit = (edit: Edit): Promise<void> => change((source) => make(edit, source));

/** Makes the edit, or takes back the one of its type; later edits stay. */
export function toggleEdit(edit: Edit): Promise<void> {
  // The list is read in the job's turn, so a second quick click sees the first one's edit and
  // takes it back.
  return change((source) => {
    if (!hasEdit(edit.type)) return make(edit, source);
    showStatus('Возвращаю…');
    return rebuild(source, without(edit.type), edit.type === 'bone' ? 'Кости возвращены' : 'Объём возвращён');
  });
}

export function undoEdit(): Promise<void> {
  return change((source) => {
    if (!view.ops.length) return;
    showStatus('Отменяю…');
    // With three edits, the first two are replayed on fresh samples.
    const left = view.ops.slice(0, -1);
    const result = left.length ? `Отменено, осталось вырезаний: ${left.length}` : 'Отменено: объём целиком';
    return rebuild(source, left, result);
  });
}

export const undoAllEdits = (): Promise<void> =>
  change((source) => (view.ops.length ? rebuild(source, [], 'Объём восстановлен') : undefined));

export function setVessel(overlay: VesselOverlay | null): void {
  view.vessel = overlay;
  // The tube was that of the vessels before.
  void change((source) => (hasEdit('tube') ? rebuild(source, without('tube')) : undefined));
  // An empty change still refreshes the controls and asks for a frame, which the new overlay
  // needs.
  changeAppearance(overlay && isCt(view.series) ? { preset: 'ct_angio' } : {});
}
