/** Guards against late answers: of several runs of one job only the latest is still wanted after a wait. */
export interface LatestOnly {
  /** Begins a run and outdates those before it. Gives the question to ask after each `await`. */
  begin(): () => boolean;
  /** Outdates the run under way. */
  cancel(): void;
}

export function latestOnly(): LatestOnly {
  let latest = 0;
  return {
    begin() {
      const own = ++latest;
      return () => own === latest;
    },
    cancel() {
      latest++;
    },
  };
}
