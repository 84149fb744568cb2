/** Asks a PACS for a study or a series: by C-MOVE to our receiver, or by C-GET on the same association. */
import type { Outcome, PacsNode, SubOperations } from '../../../../base/records/network.ts';
import { texts } from '../../../../dicom/file/fields.ts';
import type { Listeners } from '../../dimse/association.ts';
import { COMMAND, SOP_CLASS, STATUS } from '../../dimse/command.ts';
import { type Proposal, requireContext, service } from '../../dimse/connect.ts';
import { encodeIdentifier } from '../../dimse/dataSets.ts';
import { type ImageSource, type ImageStore, storeImage } from '../../receiver/storeImage.ts';
import { query } from './find.ts';
import { byTag, KEY } from './keys.ts';
import { session } from './session.ts';
import { type StudyContents, storageProposals } from './storageContexts.ts';

/** An archive may have to fetch the study from slow storage first. */
const PDU_TIMEOUT_MS = 600_000;

export interface Retrieval {
  node: PacsNode;
  /** Also the destination of a C-MOVE. */
  ourAe: string;
  studyUid: string;
  /**
   * Without it the whole study is asked for.
   */
  seriesUid?: string;
  /** Takes the images of a C-GET. */
  store: ImageStore;
  progress?(counts: SubOperations): void;
  /**
   * Covers the retrieval itself; the query that prepares a C-GET runs under its own time limit.
   */
  signal: AbortSignal;
}

export type RetrieveCounters = SubOperations & Outcome;

/**
 * Asks the PACS on a separate association what the study holds, because contexts must be proposed
 * before the C-GET can start. When that query fails, `contents` stays empty and `storageProposals`
 * falls back on its common classes.
 */
async function proposalsForImages({ node, ourAe, studyUid }: Retrieval): Promise<Proposal[]> {
  const contents: StudyContents = { sopClasses: [], modalities: [] };
  await query(node, ourAe, { level: 'STUDY', studyUid, sopClassesInStudy: '', modalitiesInStudy: '' }, (match) => {
    // UIDs are padded with a NUL to an even length; it must go, or the proposed class would differ
    // from the real one.
    contents.sopClasses = texts(match, KEY.sopClassesInStudy).map((uid) => uid.replaceAll('\0', ''));
    contents.modalities = texts(match, KEY.modalitiesInStudy);
  });
  return storageProposals(contents);
}

/**
 * The PACS's final word outranks the link: when it has answered Success and the association then
 * breaks, there is no error. `someFailed` gives no text either, so `ok` is true and only `failed`
 * tells of the missing images.
 */
function errorOf(status: number | undefined, linkError: string, ourAe: string): string {
  if (status === STATUS.unknownDestination)
    return `PACS не знает узел ${ourAe}: ИТ-отделу нужно добавить его на PACS (IP и порт нашего приёма)`;
  if (status === STATUS.success || status === STATUS.someFailed) return '';
  if (linkError) return linkError;
  return status === undefined ? 'PACS не ответил' : `PACS ответил ошибкой (код 0x${status.toString(16)})`;
}

export async function retrieve(retrieval: Retrieval): Promise<RetrieveCounters> {
  const { node, ourAe, studyUid, seriesUid, store } = retrieval;
  const isGet = node.retrieveMethod === 'C-Get';
  const sopClass = isGet ? SOP_CLASS.studyRootGet : SOP_CLASS.studyRootMove;
  const command = isGet ? { field: COMMAND.get } : { field: COMMAND.move, destination: ourAe };
  const keys = seriesUid ? { level: 'SERIES', studyUid, seriesUid } : { level: 'STUDY', studyUid };
  // A C-MOVE needs no storage contexts, as its images arrive on associations that the PACS opens
  // to our receiver.
  const images = isGet ? await proposalsForImages(retrieval) : [];

  const source: ImageSource = { from: node.aeTitle, expected: { study: studyUid, series: seriesUid } };
  let counts: SubOperations = { completed: 0, remaining: 0, failed: 0, warnings: 0 };
  let status: number | undefined;
  // On one association the PACS both answers our command and, during a C-GET, sends requests of
  // its own with the images.
  const listeners: Listeners = {
    response(response) {
      const { completed = 0, remaining = 0, failed = 0, warnings = 0 } = response;
      // Status and counts are replaced by each response, not added up, so the last one decides the
      // result.
      status = response.status;
      // Some archives leave a remaining image in their final Success.
      counts = { completed, remaining: status === STATUS.success ? 0 : remaining, failed, warnings };
      retrieval.progress?.(counts);
    },
    // Images are taken here only for a C-GET. Anything else the PACS requests is turned down.
    request: async (message) =>
      isGet && message.command.field === COMMAND.store
        ? storeImage(store, message, source)
        : STATUS.unrecognizedOperation,
  };
  // `storageProposals` may give one class several contexts; the set names it once in `provided`.
  // For a C-MOVE both lists of images are empty.
  const options = {
    proposals: [service(sopClass), ...images],
    provided: [...new Set(images.map(({ abstractSyntax }) => abstractSyntax))],
    pduTimeoutMs: PDU_TIMEOUT_MS,
    signal: retrieval.signal,
  };
  const linkError = await session(node, ourAe, options, (association) =>
    association.request(requireContext(association, sopClass), command, [encodeIdentifier(byTag(keys))], listeners),
  );
  const error = errorOf(status, linkError, ourAe);
  return { ...counts, ok: !error, error };
}
