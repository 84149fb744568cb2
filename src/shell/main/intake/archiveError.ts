/** Why an archive could not be opened. The texts a doctor reads are chosen by this code alone. */
export type ArchiveFault =
  'zip password' | 'password' | 'extractor missing' | 'unsafe entry' | 'no room' | 'stopped' | 'failed';

/** Is told of an archive that could not be unpacked. */
export type ArchiveFailed = (archive: string, error: unknown) => void;

/** The doctor wants no more of them, either. */
export const isStopped = (error: unknown): boolean => error instanceof ArchiveError && error.fault === 'stopped';

export class ArchiveError extends Error {
  constructor(
    readonly fault: ArchiveFault,
    message: string = fault,
  ) {
    super(message);
  }
}
