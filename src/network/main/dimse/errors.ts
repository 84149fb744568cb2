/**
 * Why an association ended early. `protocol`: the peer sent something that is no DICOM or breaks a limit; `closed`: the
 * connection ended without a release; `called` and `calling`: the peer doesn't know the title that it was called by, or
 * ours; `unsupported`: the peer accepted the association but not the service.
 */
export type Failure = 'protocol' | 'timeout' | 'aborted' | 'closed' | 'rejected' | 'called' | 'calling' | 'unsupported';

export class DimseError extends Error {
  constructor(
    readonly failure: Failure,
    detail: string = failure,
  ) {
    super(detail);
  }
}

export const failureOf = (error: unknown): Failure | undefined =>
  error instanceof DimseError ? error.failure : undefined;

/** Reads what a peer sent. Bytes that end too early are the peer's fault, not a bug. */
export function parsing<T>(what: string, parse: () => T): T {
  try {
    return parse();
  } catch (error) {
    throw error instanceof RangeError ? new DimseError('protocol', `Malformed ${what}`) : error;
  }
}
