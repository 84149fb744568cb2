/** Storage and Verification on one port. Loaded with the first listener: most doctors never switch one on. */
import type { Association, Message } from '../dimse/association.ts';
import { COMMAND, STATUS } from '../dimse/command.ts';
import { failureOf } from '../dimse/errors.ts';
import { type Listener, listen } from '../dimse/listen.ts';
import type { Titles } from '../dimse/pdu.ts';
import { ACCEPTED_SYNTAXES } from './acceptedSyntaxes.ts';
import { type ImageSource, type ImageStore, storeImage } from './storeImage.ts';

/** A PACS may pause between series while it reads them from its archive. */
const TIMEOUTS = { associationMs: 120_000, pduMs: 600_000 };

export interface StorageService {
  port: number;
  store: ImageStore;
  direct: boolean;
  admits(titles: Titles): boolean;
  /** Associations outlive their listener; once this is false their images are refused. */
  isActive(): boolean;
  /** The sender has said that it is done with this study. */
  released(studyUid: string): void;
  failed(error: unknown): void;
}

async function serve(service: StorageService, association: Association, { callingAe }: Titles): Promise<void> {
  const studies = new Set<string>();
  const source: ImageSource = { from: callingAe, direct: service.direct, seen: (uid) => studies.add(uid) };

  /** The link broke in the middle of an image, or before the sender heard that it is safe: there is more to come. */
  function cutOff(error: unknown): never {
    if (source.last?.isNews) service.store.cutOff(source.last);
    throw error;
  }

  /** Between two messages nothing is lost when a sender just hangs up, and many do. */
  function hungUp(error: unknown): undefined {
    const failure = failureOf(error);
    if (!failure) cutOff(error);
    if (failure !== 'aborted' && failure !== 'closed') throw error;
  }

  async function answer(request: Message): Promise<void> {
    const { field } = request.command;
    let status: number = field === COMMAND.echo ? STATUS.success : STATUS.unrecognizedOperation;
    if (field === COMMAND.store)
      status = service.isActive() ? await storeImage(service.store, request, source) : STATUS.processingFailure;
    await association.respond(request, { status });
  }

  for (;;) {
    const request = await association.receive().catch(hungUp);
    if (request === undefined) return association.abort();
    if (request === null) break;
    if (request.command.field !== COMMAND.cancel) await answer(request).catch(cutOff);
  }
  for (const studyUid of studies) service.released(studyUid);
}

export function openStorageService(service: StorageService): Promise<Listener> {
  return listen({
    // Tests keep the receiver on loopback.
    host: process.env.OSTV_DICOM_HOST || '0.0.0.0',
    port: service.port,
    timeouts: TIMEOUTS,
    transferSyntaxes: ACCEPTED_SYNTAXES,
    admits: service.admits,
    serve: (association, titles) => serve(service, association, titles),
    failed: service.failed,
  });
}
