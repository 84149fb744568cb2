/** The build makes these modules from the files `<id>.program.ts`; see scripts/programs.mjs. */
declare module 'programs:ids' {
  export const programIds: readonly string[];
}

declare module 'programs:entries' {
  export const programEntries: Readonly<Record<string, import('../viewer/launcher/programEntry.ts').ProgramEntry>>;
}
