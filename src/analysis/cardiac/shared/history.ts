/** The way back from every change of the doctor's work, whatever makes it. */
const MOST_STEPS = 40;

export class History<State> {
  #before: State[] = [];
  #now: State;

  /** `read` gives the work as it is, in parts that are replaced and never changed in place. */
  constructor(readonly read: () => State) {
    this.#now = read();
  }

  get canUndo(): boolean {
    return this.#before.length > 0;
  }

  /** After each change. */
  step(): void {
    this.#before = [...this.#before, this.#now].slice(-MOST_STEPS);
    this.#now = this.read();
  }

  /** What the work was before the last change; the caller puts it back. */
  back(): State | undefined {
    const before = this.#before.pop();
    if (before) this.#now = before;
    return before;
  }
}

/** The parts of `one` are the very same in `other`. */
export const isAlike = <Part extends object>(one: Part, other: Part): boolean =>
  (Object.keys(one) as (keyof Part)[]).every((name) => one[name] === other[name]);

/** Ctrl+Z, also with a Russian layout. */
export const isUndoKey = ({ ctrlKey, metaKey, shiftKey, code }: KeyboardEvent): boolean =>
  (ctrlKey || metaKey) && !shiftKey && code === 'KeyZ';
