/** What the landmark models proposed. None of it counts in the results until the doctor saves it. */
import type { LaxPhaseRecord, LongAxisCine } from '../../series/preparedCine.ts';
import type { Point } from '../../shared/view.ts';
import { isModelView } from '../core/landmarkGrid.ts';
import type { Cavity } from './cavities.ts';
import type { Phase } from './stored.ts';

export interface Frame {
  cine: LongAxisCine;
  frame: number;
}

export type PhaseFrames = Record<Phase, number | null>;

/** The frames being chosen for the four-chamber and the two-chamber cine, in that order. */
export type PhasePlan = Map<LongAxisCine, PhaseFrames>;

export interface LandmarkProposal extends Frame {
  /** The two ends of the mitral annulus, and the apex. */
  points: Point[];
  planned?: boolean;
}

export interface ContourDraft extends Frame {
  marks: LaxPhaseRecord;
  planned?: boolean;
}

/** At most one item for each frame of each cine. */
class FrameItems<Item extends Frame & { planned?: boolean }> {
  #items: Item[] = [];

  get({ cine, frame }: Frame): Item | undefined {
    return this.#items.find((item) => item.cine === cine && item.frame === frame);
  }

  /** The items of those frames that have one. */
  on(frames: readonly Frame[]): Item[] {
    return frames.flatMap((frame) => this.get(frame) ?? []);
  }

  has(cine: LongAxisCine): boolean {
    return this.#items.some((item) => item.cine === cine);
  }

  set(item: Item): void {
    this.delete(item);
    this.#items.push(item);
  }

  delete({ cine, frame }: Frame): void {
    this.deleteWhere((item) => item.cine === cine && item.frame === frame);
  }

  deleteWhere(test: (item: Item) => boolean): void {
    this.#items = this.#items.filter((item) => !test(item));
  }
}

/** A guessed view must be confirmed first: each view has its own model. */
export const isSearchable = (cine: LongAxisCine | undefined): boolean => isModelView(cine?.view) && !cine.guessed;

export const isComplete = (draft: ContourDraft | undefined): boolean => !!(draft?.marks.lv && draft.marks.la);

export class Preview {
  readonly proposals = new FrameItems<LandmarkProposal>();
  readonly drafts = new FrameItems<ContourDraft>();
  available = false;
  /** A search is under way. */
  running = false;
  /** A phase plan is being proposed or traced. */
  phaseBusy = false;
  /** A search that finds another generation than it started with drops its answer. */
  generation = 0;
  message = '';
  plan: PhasePlan | null = null;
  planSource = '';
  brush: Cavity | null = null;
  undo: { draft: ContourDraft; before: LaxPhaseRecord } | null = null;

  outdate(): void {
    this.generation++;
    this.message = '';
  }

  dismiss(frame: Frame): void {
    this.proposals.delete(frame);
    this.drafts.delete(frame);
    this.outdate();
  }

  forget(test: (item: Frame & { planned?: boolean }) => boolean): void {
    this.proposals.deleteWhere(test);
    this.drafts.deleteWhere(test);
    Object.assign(this, { brush: null, undo: null });
    this.outdate();
  }

  dropPlan(): void {
    if (this.plan) this.forget(({ planned }) => !!planned);
    this.plan = null;
  }

  clear(): void {
    this.plan = null;
    this.forget(() => true);
  }
}
