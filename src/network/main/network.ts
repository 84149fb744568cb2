/** The DICOM network in the main process: puts its parts together and lets them answer the windows. */
import type { Program, Receiver } from '../../shell/main/program.ts';
import { answerPacsRequests } from './pacs/pacsRequests.ts';
import { createDicomNet } from './receiver/dicomNet.ts';
import { createInbox } from './receiver/inbox.ts';
import { answerReceiverRequests } from './receiver/receiverRequests.ts';
import { createRefusals } from './receiver/refusals.ts';
import { openReceiverSettings } from './receiver/settings.ts';

/**
 * The parts are built in the order of their needs: refusals take `inbox.settled`, the net reports
 * to both, and the request handlers need the finished net.
 */
export function createNetwork(program: Program): Receiver {
  const settings = openReceiverSettings(program.platform.paths);
  const inbox = createInbox(program);
  const refusals = createRefusals(program, inbox.settled);
  const net = createDicomNet({
    apart: program.studies.apart,
    mayReceive: inbox.mayReceive,
    isKnown: program.studies.holds,
    isScattered: program.studies.isScattered,
    refused: refusals.note,
    cutOff: inbox.imageCutOff,
    whole: inbox.imageWhole,
    opened: inbox.batchOpened,
    image: inbox.imageWritten,
    portFailed: (port, reason) => program.log.record('network', `port ${port}: ${reason}`),
    batch(batch) {
      // A batch passes through the refusals before the inbox. When `taken` gives false for its
      // study and files, the inbox gets the same batch with `refused: true` added; otherwise that
      // field is absent.
      const isWhole = refusals.taken(batch.studyUid, batch.files);
      inbox.batchCut({ ...batch, ...(!isWhole && { refused: true }) });
    },
    changed: () => program.bridge.broadcast('net.onChanged'),
  });
  answerReceiverRequests(program, net, settings);
  const stopTransfers = answerPacsRequests({ program, net, inbox, ourAe: async () => (await settings.load()).aeTitle });
  let recovered: Promise<void> | undefined;
  return {
    get inbox() {
      return net.config?.folder ?? null;
    },
    isGrowing: inbox.isGrowing,
    settings: settings.load,
    async start(config) {
      // Recovery runs once, for the folder of the first start. Later starts await the same
      // promise, and the net doesn't start before it has resolved.
      recovered ??= inbox.recover(config.folder);
      await recovered;
      await net.start(config);
    },
    async stop() {
      // Transfers end first, while the receiver still runs, since a C-MOVE delivers its images
      // through it. The inbox is awaited last, when the net has stopped.
      await stopTransfers();
      await net.stop();
      await inbox.settled();
    },
  };
}
