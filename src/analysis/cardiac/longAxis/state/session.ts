/** What the open long-axis window shows, and the moves between its cines and frames. */
import { createEmitter } from '../../../../base/events.ts';
import { showStatus } from '../../../../kit/status/status.ts';
import { whyNotSaved } from '../../../../viewer/launcher/openWork.ts';
import type { LongAxisView } from '../../series/planeCines.ts';
import type { LaxPhaseRecord, LongAxisCine } from '../../series/preparedCine.ts';
import { phaseInterval, playPhases } from '../../shared/cine.ts';
import { History, isAlike } from '../../shared/history.ts';
import { type PhaseMatch, VurarePhase } from '../../shared/phaseMatch.ts';
import { wrapPhase } from '../../shared/pictureTools.ts';
import type { ReferencePhases } from '../../shortAxis/open.ts';
import { isModelView } from '../core/landmarkGrid.ts';
import { type Cavity, proposeEs } from './cavities.ts';
import { guidance } from './guidance.ts';
import { type Frame, type PhaseFrames, Preview } from './preview.ts';
import { countedCine, type Sex } from './results.ts';
import { PHASES, type Phase, store } from './stored.ts';

export type Tool = 'ann' | Cavity | 'tv' | 'edit';

export interface Companion extends Frame {
  method: PhaseMatch['method'] | 'marked';
}

export const NOT_SAVED = 'Не удалось сохранить все контуры. Проверьте доступ к папке данных.';

const storedFrames = ({ edT, esT }: LongAxisCine): PhaseFrames => ({ ed: edT, es: esT });

/** Which of the cine's stored phases a frame is. */
export const storedPhase = ({ cine, frame }: Frame): Phase | undefined =>
  PHASES.find((phase) => storedFrames(cine)[phase] === frame);

/** What the doctor decided and drew on a cine. Marks change in place, so they are copied. */
function workOn({ view, guessed, edT, esT, esGuess, ph }: LongAxisCine) {
  return { view, guessed, edT, esT, esGuess, ph: { ed: { ...ph.ed }, es: { ...ph.es } } };
}

export class LaxSession {
  /** `changed`: marks, views or the active cine. `shown`: anything that the panes or the controls show. */
  readonly events = createEmitter<{
    changed: [];
    shown: [];
    selected: [];
    note: [text: string, warn: boolean];
  }>();
  readonly preview = new Preview();
  frame: number;
  /** Without one the next step acts as the tool. */
  tool: Tool | null = null;
  /** The doctor's choice, which wins over the files. */
  sex: Sex | undefined;
  drag = false;
  saving = false;
  closed = false;
  #stopPlaying: (() => void) | undefined;
  readonly #history: History<{ cine: LongAxisCine; work: ReturnType<typeof workOn> }[]>;

  constructor(
    readonly cines: LongAxisCine[],
    public cine: LongAxisCine,
    readonly saxReference: ReferencePhases | null,
  ) {
    this.frame = cine.edT;
    this.#history = new History(() => cines.map((one) => ({ cine: one, work: workOn(one) })));
  }

  /** The frame, the cine and the views must stay as they are. */
  get locked(): boolean {
    return this.drag || this.saving || this.preview.phaseBusy;
  }

  get playing(): boolean {
    return !!this.#stopPlaying;
  }

  get busy(): boolean {
    return this.locked || this.playing || this.preview.running;
  }

  /** Marks lie on the diastole and the systole only. */
  get marks(): LaxPhaseRecord | undefined {
    const phase = storedPhase(this);
    return phase && this.cine.ph[phase];
  }

  /** A phase plan or a draft has the frame, and the marking tools stand down. */
  get previewing(): boolean {
    return !!this.preview.plan || !!this.preview.drafts.get(this);
  }

  get nextStep(): Tool | null {
    const { marks, cine } = this;
    if (this.preview.plan || !marks || !isModelView(cine.view)) return null;
    if (marks.ann.length < 2) return 'ann';
    if (!marks.lv) return 'lv';
    if (!marks.la) return 'la';
    return cine.view === '4ch' && !marks.tv ? 'tv' : null;
  }

  get activeTool(): Tool | null {
    return this.preview.plan ? null : (this.tool ?? this.nextStep);
  }

  /** The other long axis at the same moment of the heartbeat. */
  get companion(): Companion | null {
    if (!isModelView(this.cine.view)) return null;
    const view = this.cine.view === '4ch' ? '2ch' : '4ch';
    const cine = countedCine([...(this.preview.plan?.keys() ?? this.cines)], view);
    if (!cine) return null;
    const phase = this.phaseOf(this);
    const marked = phase && this.framesOf(cine)[phase];
    if (typeof marked === 'number') return { cine, frame: marked, method: 'marked' };
    const { index, method } = VurarePhase.match(this.cine.images, this.frame, cine.images);
    return index < 0 ? null : { cine, frame: index, method };
  }

  /** Of the edit pane, then of the reference pane. */
  get shownFrames(): Frame[] {
    const { cine, frame, companion } = this;
    return companion ? [{ cine, frame }, companion] : [{ cine, frame }];
  }

  /** The diastole and systole that are named on the screen. */
  framesOf(cine: LongAxisCine): PhaseFrames {
    return this.preview.plan?.get(cine) ?? storedFrames(cine);
  }

  phaseOf({ cine, frame }: Frame): Phase | undefined {
    return PHASES.find((phase) => this.framesOf(cine)[phase] === frame);
  }

  note(text: string, warn = false): void {
    this.events.emit('note', text, warn);
  }

  repaint(): void {
    if (!this.closed) this.events.emit('shown');
  }

  guide(): void {
    this.repaint();
    this.note(guidance(this));
  }

  refresh(): void {
    this.events.emit('changed');
    this.guide();
  }

  /** After a change of marks, phases or views. The tools don't wait for the disk. */
  commit(cines = [this.cine]): void {
    this.changed();
    this.#store(cines);
    this.refresh();
  }

  /** Follows every change, also one that is on disk already. */
  changed(): void {
    this.#history.step();
  }

  get canUndo(): boolean {
    return this.#history.canUndo && !this.locked && !this.preview.plan;
  }

  undo(): void {
    const before = this.canUndo && this.#history.back();
    if (!before) return;
    const changed = before.filter(({ cine, work }) => {
      const { ph, ...rest } = workOn(cine);
      return !(isAlike(rest, work) && isAlike(ph.ed, work.ph.ed) && isAlike(ph.es, work.ph.es));
    });
    if (!changed.length) {
      this.undo();
      return;
    }
    this.stopCine();
    if (changed.some(({ cine, work }) => cine.view !== work.view)) this.preview.clear();
    for (const { cine, work } of changed) Object.assign(cine, work);
    this.tool = null;
    this.#store(changed.map(({ cine }) => cine));
    this.refresh();
    this.note('Последнее изменение отменено');
  }

  #store(cines: LongAxisCine[]): void {
    void Promise.all(cines.map(store)).then((written) => {
      const refused = written.find((outcome) => outcome !== true);
      if (refused === undefined) return;
      const reason = whyNotSaved(refused, NOT_SAVED);
      if (this.closed) showStatus(reason);
      else this.note(reason, true);
    });
  }

  #setFrame(frame: number): void {
    this.frame = wrapPhase(frame, this.cine.nt);
    if (!this.preview.plan) this.preview.outdate();
  }

  showFrame(frame: number): void {
    if (this.locked) {
      this.repaint();
      return;
    }
    this.stopCine();
    this.#setFrame(frame);
    this.guide();
  }

  showPhase(phase: Phase): void {
    if (this.locked) return;
    if (phase === 'es' && this.cine.esT === null && !this.preview.plan) {
      proposeEs(this.cine);
      if (this.cine.esT !== null) this.commit();
    }
    this.stopCine();
    const frame = this.framesOf(this.cine)[phase];
    if (frame === null)
      this.note(
        'Систолу программа предложит после обводки ЛЖ в диастоле. Или откройте нужную фазу и назначьте её правой кнопкой мыши по снимку.',
      );
    else {
      this.tool = null;
      this.showFrame(frame);
    }
  }

  /** Makes a cine active, whatever is under way. */
  activate({ cine, frame }: Frame): void {
    this.stopCine();
    Object.assign(this, { cine, frame, tool: null });
    this.events.emit('selected');
    this.refresh();
  }

  select(cine: LongAxisCine, frame = cine.edT): void {
    if (this.locked) return;
    if (!this.preview.plan?.has(cine)) this.preview.dropPlan();
    this.preview.outdate();
    this.activate({ cine, frame });
  }

  /** A study has one four-chamber and one two-chamber view; the cine that had it is no longer counted. */
  setView(cine: LongAxisCine, view: LongAxisView): void {
    if (this.locked) {
      this.refresh();
      return;
    }
    const holders = isModelView(view) ? this.cines.filter((other) => other.view === view) : [];
    for (const holder of holders) Object.assign(holder, { view: '', guessed: false });
    Object.assign(cine, { view, guessed: false });
    this.tool = null;
    this.preview.clear();
    this.commit(this.cines);
  }

  toggleCine(speed: () => number): void {
    if (this.playing) this.stopCine();
    else if (!this.locked)
      this.#stopPlaying = playPhases(
        () => {
          this.#setFrame(this.frame + 1);
          this.repaint();
        },
        () => phaseInterval(this.cine.times) / speed(),
      );
  }

  stopCine(): void {
    if (!this.#stopPlaying) return;
    this.#stopPlaying();
    this.#stopPlaying = undefined;
    this.guide();
  }
}
