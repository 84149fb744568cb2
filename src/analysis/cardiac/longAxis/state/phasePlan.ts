/** Diastole and systole of both long axes in one pass: the frames are proposed, checked, traced and saved together. */
import { T } from '../../../../i18n/language.ts';
import { Progress } from '../../../../kit/progress/progress.ts';
import { viewName } from '../../series/longAxisCines.ts';
import type { LongAxisCine } from '../../series/preparedCine.ts';
import { VurarePhase } from '../../shared/phaseMatch.ts';
import type { ReferencePhases } from '../../shortAxis/open.ts';
import { Vurare } from '../../vurare.program.ts';
import { type Frame, isComplete, isSearchable, type PhaseFrames } from './preview.ts';
import { countedCine } from './results.ts';
import { agrees, findLandmarks, SEARCH_TASK, saveChecked, traceProposal } from './search.ts';
import { type LaxSession, storedPhase } from './session.ts';
import { PHASES, type Phase } from './stored.ts';

export const PHASE_NAMES = { ed: 'Диастола', es: 'Систола' };

/**
 * The four-chamber cine comes first. The open cine stands for its own view without being tested,
 * which is why `maySuggest` filters the result once more. A view without a cine adds nothing.
 */
function phaseAxes({ cine, cines }: LaxSession): LongAxisCine[] {
  return ['4ch', '2ch'].flatMap((view) =>
    cine.view === view ? cine : (countedCine(cines.filter(isSearchable), view) ?? []),
  );
}

export function maySuggest(s: LaxSession): boolean {
  return s.preview.available && !s.preview.plan && !s.busy && phaseAxes(s).filter(isSearchable).length === 2;
}

function proposedFrames(cine: LongAxisCine, reference: ReferencePhases | null | undefined): PhaseFrames {
  // Without phases from the short axis, the cine's present frames are the proposal, and its
  // systole may be null.
  if (!reference) return { ed: cine.edT, es: cine.esT };
  const [ed, es] = PHASES.map((phase) => VurarePhase.match(reference.frames, reference[phase], cine.images).index);
  // A negative index means that no frame matched. A systole that falls on the diastole's frame is
  // dropped too, so the doctor has to choose one.
  return { ed: ed! < 0 ? null : ed!, es: es! < 0 || es === ed ? null : es! };
}

/** Holds the frame, the cine and the views still during the work. */
async function whileLocked(s: LaxSession, work: () => Promise<void>): Promise<void> {
  Object.assign(s.preview, { running: true, phaseBusy: true });
  try {
    await work();
  } finally {
    // Runs after a failure as well, so an error cannot leave the window locked.
    Object.assign(s.preview, { running: false, phaseBusy: false });
    s.repaint();
  }
}

export async function suggestPhases(s: LaxSession): Promise<void> {
  if (!maySuggest(s)) return;
  const { preview } = s;
  const axes = phaseAxes(s);
  await whileLocked(s, async () => {
    preview.message = 'Подбираю кадры диастолы и систолы…';
    s.repaint();
    const reference = s.saxReference ?? (await Vurare.referencePhases(s.cine.st));
    // The window may have been closed while the short-axis phases were read.
    if (s.closed) return;
    preview.plan = new Map(axes.map((cine) => [cine, proposedFrames(cine, reference)]));
    preview.planSource = reference
      ? 'Кадры предложены по короткой оси. Проверьте обе фазы в каждом окне.'
      : 'Сохранённой пары фаз на короткой оси нет. Проверьте или выберите кадры на длинных осях.';
    preview.message = '';
    // If no diastole could be proposed, the cine's own diastolic frame is shown.
    s.activate({ cine: axes[0]!, frame: s.framesOf(axes[0]!).ed ?? axes[0]!.edT });
  }).catch(() => {
    // The repaint in `whileLocked` came before this message was set, so another one is needed.
    preview.message = 'Не удалось предложить фазы. Попробуйте снова.';
    s.repaint();
  });
}

export function planFrame(s: LaxSession, cine: LongAxisCine, phase: Phase, frame: number | null): void {
  const { preview } = s;
  const frames = preview.plan?.get(cine);
  if (!frames || s.busy) return;
  const old = frames[phase];
  // What was found for the plan on the old frame goes with it; choosing the same frame again loses
  // nothing.
  if (old !== frame) preview.forget((item) => !!item.planned && item.cine === cine && item.frame === old);
  frames[phase] = frame;
  if (frame === null) s.repaint();
  else s.activate({ cine, frame });
}

/** The plan's four frames; none until each axis has two different ones. */
export function phaseTargets({ preview }: LaxSession): (Frame & { phase: Phase })[] {
  // Without a plan the list is empty, and so is the result. A complete plan gives diastole and
  // systole of the first axis, then those of the second.
  const axes = [...(preview.plan ?? [])];
  if (axes.some(([, { ed, es }]) => ed === null || es === null || ed === es)) return [];
  return axes.flatMap(([cine, frames]) => PHASES.map((phase) => ({ cine, frame: frames[phase]!, phase })));
}

function isTraced({ preview }: LaxSession, frame: Frame): boolean {
  const draft = preview.drafts.get(frame);
  // A draft made outside the plan does not count, even if it is complete.
  return !!draft?.planned && isComplete(draft);
}

/**
 * Compared with four because an incomplete plan has no targets, and a test of every target would
 * pass on an empty list.
 */
export const isPlanTraced = (s: LaxSession): boolean => phaseTargets(s).filter((one) => isTraced(s, one)).length === 4;

/** Crosses that the doctor moved and drafts that the doctor corrected are kept. */
export async function tracePhases(s: LaxSession): Promise<void> {
  const { preview } = s;
  const targets = phaseTargets(s);
  if (!targets.length || s.busy) return;
  await whileLocked(s, async () => {
    const failures: string[] = [];
    // One after another, because the main process refuses a run while another is going on.
    for (const [done, target] of targets.entries()) {
      Progress.set(SEARCH_TASK, 'Обводка длинных осей', done, targets.length);
      preview.message = `${T('Обвожу кадры…')} ${done + 1} / ${targets.length}`;
      s.repaint();
      // Landmarks already found for this plan are used again, so a repeat after a partial failure
      // searches only the frames that are missing.
      const kept = preview.proposals.get(target);
      const found = kept?.planned ? kept : await findLandmarks(target);
      if (s.closed) return Progress.drop(SEARCH_TASK);
      // A string stands for a failed search. The frame is noted for the closing message and the
      // others are still tried.
      if (typeof found === 'string') {
        failures.push(`${T(viewName(target.cine.view))} · ${T(PHASE_NAMES[target.phase])}`);
        continue;
      }
      const proposal = { ...found, planned: true };
      preview.proposals.set(proposal);
      // A complete draft is not traced again, which would overwrite the doctor's corrections.
      if (!isTraced(s, target)) preview.drafts.set(traceProposal(proposal));
    }
    preview.message = isPlanTraced(s)
      ? 'Готово: проверьте контуры в диастоле и систоле.'
      : `${T('Часть контуров не найдена. Проверьте кадры и повторите поиск.')} ${failures.join(' / ')}`.trim();
    Progress.finish(SEARCH_TASK, failures.length ? 'не все кадры обведены' : 'готово', failures.length > 0);
  });
}

export async function savePhases(s: LaxSession): Promise<void> {
  const { preview } = s;
  const { plan } = preview;
  if (!plan || !isPlanTraced(s) || s.busy) return;
  const present = [...plan.keys()].flatMap(({ ph }) => [ph.ed, ph.es]);
  const replaces = present.some(({ ann, lv, la, tv }) => ann.length || lv || la || tv);
  if (replaces && !(await agrees('Заменить прежние фазы и разметку на обеих длинных осях?'))) return;
  // The question leaves time for the window to close, another save to start or the plan to be
  // replaced, so all three are checked again.
  if (s.closed || s.saving || preview.plan !== plan) return;
  // A tricuspid point stays with the frame that it was placed on.
  function marksOn(frame: Frame) {
    // If the old systole's frame becomes the diastole, its tricuspid point moves along; a frame
    // that had no phase gets none.
    const phase = storedPhase(frame);
    return { ...preview.drafts.get(frame)!.marks, tv: phase ? frame.cine.ph[phase].tv : null };
  }
  // The new phases are gathered for both axes without touching the cines, so that they are handed
  // over in a single save.
  const changes = [...plan].map(([cine, { ed, es }]) => {
    const ph = { ed: marksOn({ cine, frame: ed! }), es: marksOn({ cine, frame: es! }) };
    return [cine, { edT: ed!, esT: es, esGuess: false, ph }] as const;
  });
  await saveChecked(s, changes, () => {
    preview.dropPlan();
    preview.message = 'Диастола и систола сохранены на обеих осях.';
  });
}
