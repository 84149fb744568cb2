/** The state of the open flow window, and everything that changes the doctor's work in it. */

import { createEmitter } from '../../../../base/events.ts';
import { T } from '../../../../i18n/language.ts';
import { askConfirmation } from '../../../../kit/dialogs/confirm.ts';
import { showStatus } from '../../../../kit/status/status.ts';
import { whyNotSaved } from '../../../../viewer/launcher/openWork.ts';
import { fmt } from '../../shared/format.ts';
import { History, isAlike } from '../../shared/history.ts';
import { fillHoles, largest, type Mask } from '../../shared/masks.ts';
import { wrapPhase } from '../../shared/pictureTools.ts';
import type { Point } from '../../shared/view.ts';
import { centre, circle, track } from '../core/outline.ts';
import { type FlowPlane, type PlaneWork, prepare } from './planes.ts';
import { type Corrections, measured, measurePlane, ranges } from './results.ts';
import { store } from './stored.ts';
import { type FlowVessel, VESSEL_IDS, VESSELS, type VesselId } from './vessels.ts';

export const TOOL_NAMES = { thr: 'по порогу', circle: 'круг', edit: 'правка', bg: 'фон' };
export type FlowTool = keyof typeof TOOL_NAMES;

const NOT_SAVED = 'Контуры не удалось сохранить на диск. Они останутся, пока открыто окно просмотра.';

/**
 * The snapshot shares its vessel objects with the plane. That serves for undo because the
 * session's methods build new vessels and arrays instead of changing old ones. Only `res` is
 * written in place, and `refresh` computes it anew.
 */
const workOn = ({ vessels, vencTyped, bgRoi, range }: FlowPlane): PlaneWork => ({ vessels, vencTyped, bgRoi, range });

interface SessionEvents {
  /** Anything but the phase. */
  changed: [];
  /**
   * Sent by `showPhase` alone; nothing is measured again for it.
   */
  phase: [];
  planeOpened: [];
  firstVessel: [];
  note: [text: string, warn?: boolean];
}

/**
 * Holds which plane, phase, vessel and tool are current. Changes of a plane's work go through
 * `change`, which converts, records, measures and stores in that order; `undo` is the one other
 * way. A method that wrote to a plane directly would leave stale numbers and an unsaved record.
 */
export class FlowSession {
  readonly events = createEmitter<SessionEvents>();
  /**
   * Common to all planes and no part of `PlaneWork`, so neither undo nor the stored record covers
   * them.
   */
  readonly corrections: Corrections = { bg: false, unwrap: false };
  t = 0;
  /** The vessel that the tools work on. */
  pick: VesselId = 'ao';
  tool: FlowTool = 'thr';
  /** The threshold's place between background and lumen. */
  frac = 0.5;
  /**
   * Each step holds the work on all planes, so undo can reach one that isn't open.
   */
  readonly #history: History<{ plane: FlowPlane; work: PlaneWork }[]>;

  constructor(
    readonly planes: readonly FlowPlane[],
    public plane: FlowPlane,
  ) {
    this.#history = new History(() => planes.map((one) => ({ plane: one, work: workOn(one) })));
  }

  /**
   * Undefined while the picked vessel has no outline on the open plane.
   */
  get vessel(): FlowVessel | undefined {
    return this.plane.vessels.find(({ id }) => id === this.pick);
  }

  note(text: string, warn = false): void {
    this.events.emit('note', text, warn);
  }

  /** Measures everything anew and tells the window. A warning of aliasing comes over `remark`. */
  refresh(remark?: string): void {
    // All planes, not just the open one: the corrections apply to each, and the flow ratio may
    // join vessels of two planes.
    for (const plane of this.planes) measurePlane(plane, this.corrections);
    if (this.vessel?.kind === 'thr') this.frac = this.vessel.frac ?? 0.5;
    this.events.emit('changed');
    const lack = lackOf(this.plane);
    const invitation =
      'Выберите сосуд сверху и щёлкните по нему на снимке: контур найдётся сам и пройдёт по всем фазам.';
    // A lack outranks the remark. The invitation appears only without a remark and without
    // vessels.
    this.note(lack || (remark ?? (this.plane.vessels.length ? '' : invitation)), !!lack);
    if (!lack) this.#tellOfAliasing();
  }

  #tellOfAliasing(): void {
    // Looks through all planes but tells of one vessel at most, and of aliasing before a mended
    // outline.
    const all = measured(this.planes);
    const aliased = this.corrections.unwrap ? undefined : all.find(({ res }) => res.aliased);
    const mended = all.find(({ res }) => res.wrapped);
    if (aliased)
      this.note(
        `${T(VESSELS[aliased.id].name)}: скорость в контуре доходит до VENC (${fmt(aliased.plane.scale?.venc)} см/с). Возможно наложение скорости: посмотрите снимок скорости на пике потока и при необходимости включите «Устранить наложение скорости».`,
        true,
      );
    else if (mended)
      this.note(
        `Наложение скорости исправлено в контуре: ${T(VESSELS[mended.id].name)}. Сверьте кривую: на пике она должна быть гладкой.`,
      );
  }

  /** Changes the work on the open plane and stores it. */
  change(work: Partial<PlaneWork>, remark?: string): void {
    // The order matters: `prepare` reads the new VENC from the plane, the history step must see
    // the new work, and measuring needs the converted velocities.
    Object.assign(this.plane, work);
    if ('vencTyped' in work) prepare(this.plane);
    this.#history.step();
    this.refresh(remark);
    this.#store(this.plane);
  }

  get canUndo(): boolean {
    return this.#history.canUndo;
  }

  undo(): void {
    const before = this.#history.back();
    // Finds the first plane whose work differs from the snapshot. If none does, the step changed
    // nothing visible, and undo goes one further back until the history is used up.
    const changed = before?.find(({ plane, work }) => !isAlike(work, workOn(plane)));
    if (!changed) {
      if (before) this.undo();
      return;
    }
    const { plane, work } = changed;
    const isOpen = plane === this.plane;
    // Read before the assignment overwrites it, since converting the velocities again is needed
    // only if the VENC differs.
    const { vencTyped } = plane;
    Object.assign(plane, work);
    if (vencTyped !== plane.vencTyped) prepare(plane);
    // A change on another plane opens that plane, so that the doctor sees what was undone;
    // `openPlane` refreshes by itself.
    if (isOpen) this.refresh();
    else this.openPlane(plane);
    this.#store(plane);
  }

  #store(plane: FlowPlane): void {
    // Nobody waits for the save. Anything but `true` counts as a failure, and the work then lasts
    // only in the page's memory.
    void store(plane).then((saved) => {
      if (saved === true) return;
      const reason = whyNotSaved(saved, NOT_SAVED);
      this.note(reason, true);
      // The window may be closed by now.
      showStatus(reason);
    });
  }

  showPhase(t: number): void {
    // The film asks for `t + 1` even on the last phase, so the index has to be brought back into
    // the plane's phases.
    this.t = wrapPhase(t, this.plane.nt);
    this.events.emit('phase');
  }

  openPlane(plane: FlowPlane): void {
    this.plane = plane;
    // Planes may differ in phases: coming from phase index 27 to a plane of 20 gives 19.
    this.t = Math.min(this.t, plane.nt - 1);
    this.events.emit('planeOpened');
    this.refresh();
  }

  /** Null removes the picked vessel. */
  setVessel(vessel: FlowVessel | null, remark?: string): void {
    const before = this.plane.vessels;
    // Rebuilds the list in the order of `VESSEL_IDS`. With `ao` and `x` present and `pa` picked,
    // the result is `ao`, `pa`, `x`; null or a vessel not found becomes an empty list and drops
    // out.
    const vessels = VESSEL_IDS.flatMap((id) => (id === this.pick ? vessel : before.find((one) => one.id === id)) ?? []);
    this.change({ vessels }, remark);
    if (!before.length) this.events.emit('firstVessel');
  }

  #newVessel(seed: Point, t0: number) {
    // A swapped direction outlives a new outline, while hand corrections don't.
    return { id: this.pick, seed, t0, edited: [], flip: this.vessel?.flip ?? false };
  }

  /** Finds the picked vessel around a point and follows it. The phases that the doctor corrected stay as they are. */
  async place(seed: Point, t0 = this.t, frac = this.frac): Promise<void> {
    // Kept for the comparison after the question below: by the time it is answered, another plane
    // may be open or the vessel replaced.
    const { plane, vessel } = this;
    // The mask is stored row by row: a click at [10.7, 4.2] in an image 128 wide is place 4 × 128
    // + 10 = 522.
    const at = Math.floor(seed[1]) * plane.w + Math.floor(seed[0]);
    const other = plane.vessels.find(({ id, masks }) => id !== this.pick && masks[t0]![at]);
    // A click inside another vessel's outline switches to it only if the picked vessel already has
    // one that misses the point. Without an outline of its own, the click starts a search.
    if (vessel && other && !vessel.masks[t0]![at]) {
      this.pick = other.id;
      this.refresh(`${T(VESSELS[other.id].name)}: этот сосуд уже обведён, теперь выбран он.`);
      return;
    }
    const tracked = this.#track(seed, t0, frac);
    if (!tracked) return;
    const found: FlowVessel = { ...this.#newVessel(seed, t0), kind: 'thr', frac, ...tracked };
    const edited = vessel?.edited ?? [];
    // Without corrections the new outline simply replaces the old. With them, overlap on phase
    // `t0` means the same vessel, and the corrected phases survive; no overlap means losing them,
    // so the doctor is asked.
    if (!vessel || !edited.length) this.setVessel(found);
    else if (tracked.masks[t0]!.some((inside, i) => inside && vessel.masks[t0]![i])) {
      const masks = found.masks.map((mask, t) => (edited.includes(t) ? vessel.masks[t]! : mask));
      // A corrected phase has its own mask, so it no longer counts as taken from a neighbour.
      const kept = found.kept.filter((t) => !edited.includes(t));
      this.setVessel(
        { ...found, masks, kept, edited },
        `Поправленные вручную фазы остались прежними: ${ranges(edited)}.`,
      );
    } else if (
      (await askConfirmation(
        `${T(VESSELS[vessel.id].name)}: ${T('контур поправлен вручную. Обвести вместо него сосуд под щелчком? Для другого сосуда сначала выберите его сверху.')}`,
        'Начать заново',
      )) &&
      this.plane === plane &&
      this.vessel === vessel
    )
      this.setVessel(found);
  }

  #track(seed: Point, t0: number, frac: number) {
    // The seed counts from the corner of the first pixel, the search from its centre.
    const tracked = track(this.plane.mags, this.plane, [seed[0] - 0.5, seed[1] - 0.5], t0, frac);
    if (!tracked)
      this.note(
        'Здесь контур не нашёлся: щёлкните в середине просвета сосуда на фазе, где он яркий, или обведите его инструментом «Круг».',
        true,
      );
    return tracked;
  }

  /** From the open phase, also over corrections. */
  placeAgain(): void {
    const { vessel, t } = this;
    const middle = vessel && centre(vessel.masks[t]!, this.plane.w);
    if (!middle) return;
    // Half a pixel is added because `#track` takes it off again: a centre at 40 becomes seed 40.5
    // and is searched from 40. A circle has no `frac` and gets 0.5.
    const [seed, frac]: [Point, number] = [[middle.x + 0.5, middle.y + 0.5], vessel.frac ?? 0.5];
    const tracked = this.#track(seed, t, frac);
    if (tracked) this.setVessel({ ...this.#newVessel(seed, t), kind: 'thr', frac, ...tracked });
  }

  placeCircle(seed: Point, r: number): void {
    const mask = circle(this.plane, seed, r);
    // All phases share one mask object, which the stored record then holds once. Changing it in
    // place would change every phase.
    const masks = this.plane.times.map(() => mask);
    this.setVessel({ ...this.#newVessel(seed, this.t), kind: 'circle', r, masks, kept: [] });
  }

  /** The open phase's outline goes to every phase from `from` on. */
  carry(from: number): void {
    const { vessel } = this;
    if (!vessel) return;
    // With `from` 5 and phase 3 open, phases 5 and later get phase 3's mask, and earlier ones
    // stay.
    const masks = vessel.masks.map((mask, t) => (t < from ? mask : vessel.masks[this.t]!));
    this.setVessel({ ...vessel, masks, kept: vessel.kept.filter((t) => t < from) });
  }

  /** Takes a brushed mask for a phase. A vessel stays one region without holes, and can't be cut away whole. */
  correct(t: number, brushed: Mask): void {
    const { vessel } = this;
    if (!vessel) return;
    const { w, h } = this.plane;
    const mask = fillHoles(largest(brushed, w, h), w, h);
    // `with` copies the list, so the masks in the undo history stay as they were. Phases are
    // sorted as numbers, since the default order would put 10 before 9 and `ranges` needs them
    // ascending.
    this.setVessel({
      ...vessel,
      masks: mask.includes(1) ? vessel.masks.with(t, mask) : vessel.masks,
      kept: vessel.kept.filter((other) => other !== t),
      edited: [...new Set([...vessel.edited, t])].sort((a, b) => a - b),
    });
  }
}

/**
 * Gives the first thing that is missing, or an empty string, which `refresh` takes as nothing
 * lacking. The VENC comes last, being the one lack the doctor can make good here.
 */
function lackOf({ pxArea, beat, scale }: FlowPlane): string {
  if (!(pxArea > 0)) return 'В файлах этой серии нет размера пикселя: площадь и поток посчитать нельзя.';
  if (!(beat.rr > 0)) return 'В файлах нет ни времени фаз, ни частоты сокращений: объёмы посчитать нельзя.';
  return scale
    ? ''
    : 'В файлах не нашлось кодирования скорости (VENC). Введите его справа, в см/с: без него скорость не посчитать.';
}
