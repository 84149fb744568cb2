/** What a click or a menu row does to the marks of the shown frame. */
import { emptyPhase, type LaxPhaseRecord } from '../../series/preparedCine.ts';
import type { Point } from '../../shared/view.ts';
import { type Cavity, proposeEs, regrow, regrowBoth } from './cavities.ts';
import { type LaxSession, storedPhase } from './session.ts';
import type { Phase } from './stored.ts';

const NOT_FOUND = {
  lv: 'Здесь полость не нашлась: щёлкните в середине желудочка, где кровь светлая.',
  la: 'Здесь полость не нашлась: щёлкните в середине предсердия, где кровь светлая. Предсердие должно лежать по другую сторону кольца от желудочка.',
};

/** A third point starts a new pair. */
export function placeAnnulus(s: LaxSession, marks: LaxPhaseRecord, point: Point): void {
  // After the first click of a new pair the old cavities stay as they were; they are found again
  // only when the second end is placed.
  marks.ann = marks.ann.length < 2 ? [...marks.ann, point] : [point];
  if (marks.ann.length === 2) regrowBoth(s.cine, marks, s.frame);
  s.commit();
}

export function clickCavity(s: LaxSession, marks: LaxPhaseRecord, kind: Cavity, point: Point): void {
  if (marks.ann.length < 2) {
    s.tool = null;
    s.repaint();
    s.note('Сначала отметьте две точки кольца митрального клапана: оно закрывает полость.');
    return;
  }
  marks[`${kind}Seed`] = point;
  // Has to be cleared before `regrow`, which would otherwise just clip the corrected contour and
  // ignore the new seed.
  marks[`${kind}Edited`] = false;
  const found = regrow(s.cine, marks, kind, s.frame);
  // Comes before the commit, so a proposed systole goes in together with the cavity. A cine that
  // already has a systole keeps it.
  if (kind === 'lv' && s.frame === s.cine.edT) proposeEs(s.cine);
  s.tool = null;
  s.commit();
  if (!found) s.note(NOT_FOUND[kind], true);
  else if (found.raised)
    s.note(
      `Контур выходил за полость: порог поднят до ${found.raised} %. Проверьте контур, при необходимости поправьте «Правкой».`,
    );
  else if (found.trimmed)
    s.note(
      'Контур обрезан по узкому месту, чтобы не уйти за полость. Проверьте его, при необходимости поправьте «Правкой».',
    );
}

export function setThreshold(s: LaxSession, frac: number): void {
  if (!s.marks || s.previewing) return;
  // A contour corrected by hand does not follow the new threshold, since `regrowBoth` only clips
  // it.
  s.marks.frac = frac;
  regrowBoth(s.cine, s.marks, s.frame);
  s.commit();
}

/**
 * Seeds alone do not count as marks.
 */
const hasMarks = ({ ann, lv, la, tv }: LaxPhaseRecord) => ann.length > 0 || !!lv || !!la || !!tv;

/** Makes the shown frame the diastole or the systole. The marks of the frame that was it go. */
export function assign(s: LaxSession, phase: Phase): void {
  const { cine, frame } = s;
  const present = storedPhase(s);
  if (s.locked || s.preview.plan || s.preview.drafts.has(cine) || present === phase) return;
  s.stopCine();
  // Reached only when the diastole's frame is asked to be the systole. A cine may lack a systole
  // but not a diastole, so another diastole has to be chosen first.
  if (present === 'ed') {
    s.note('Эта фаза уже диастола. Сначала назначьте диастолу на другую фазу.', true);
    return;
  }
  // Holds on to the old records before they are replaced below, so that the closing note can tell
  // whether anything was lost. Turning the systole into the diastole empties both phases.
  const loses = [(phase === 'es' || present === 'es') && cine.ph.es, phase === 'ed' && cine.ph.ed];
  if (phase === 'es' || present === 'es') {
    Object.assign(cine, { esT: phase === 'es' ? frame : null, esGuess: false });
    cine.ph.es = emptyPhase();
  }
  if (phase === 'ed') {
    cine.edT = frame;
    cine.ph.ed = emptyPhase();
  }
  s.tool = null;
  s.commit();
  if (loses.some((marks) => marks && hasMarks(marks)))
    s.note('Разметка прежней фазы убрана. Вернёт «Отменить» или Ctrl+Z.', true);
}
