export const figuresOf: (
  withCorrectionsApplied: (said: string) => { text: string },
) => Record<'right' | 'wrong' | 'kept', number>;
