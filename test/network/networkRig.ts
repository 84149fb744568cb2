/** The main process with its receiver on a free loopback port, and callers that break the rules. */
import { once } from 'node:events';
import { readdirSync } from 'node:fs';
import { connect } from 'node:net';
import { join, relative } from 'node:path';
import { onTestFinished } from 'vitest';
import type { ReceivedBatch, ReceiveProgress } from '../../src/base/records/network.ts';
import { COMMAND, encodeCommand } from '../../src/network/main/dimse/command.ts';
import { withAssociation } from '../../src/network/main/dimse/connect.ts';
import { encodeFragment, encodeRequest } from '../../src/network/main/dimse/pdu.ts';
import { openDatabaseRig } from '../databaseRig.ts';
import { SYNTAXES } from '../studies/file.ts';
import { dataSetOf } from './dcmtk.ts';
import { freePort } from './freePort.ts';

export const MR_IMAGE = '1.2.840.10008.5.1.4.1.1.4';
/**
 * Callers built here offer MR images in the explicit syntax alone, so a file in another syntax
 * would be sent under a wrong label.
 */
const PROPOSAL = { abstractSyntax: MR_IMAGE, transferSyntaxes: [SYNTAXES.explicit] };

/**
 * Starts the receiver through the same settings call that the pages use, and collects batches and
 * progress in `heard`. Those lists fill while a test runs, so a test reads them after the event it
 * waits for.
 */
export async function openNetworkRig() {
  const rig = await openDatabaseRig();
  const { api, program } = rig;
  onTestFinished(() => program.receiver.stop());
  const port = await freePort();
  const { config } = (await api.net.setConfig({ enabled: true, aeTitle: 'QUILLORA', port }))!;
  const heard = { batches: [] as ReceivedBatch[], progress: [] as ReceiveProgress[] };
  api.net.onReceived((batch) => heard.batches.push(batch));
  api.net.onProgress((progress) => heard.progress.push(progress));
  return { ...rig, port, inbox: config.folder, heard, status: async () => (await api.net.status())! };
}

/** Also hidden ones. */
export const filesBelow = (folder: string): string[] =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .flatMap((entry) => (entry.isFile() ? relative(folder, join(entry.parentPath, entry.name)) : []))
    .sort();

/** Sends MR files in the explicit syntax, whatever they hold, and gives the statuses. */
export function storeFiles(port: number, files: Uint8Array[], callingAe = 'SCANNER', calledAe = 'QUILLORA') {
  // One association carries the files one after another; each waits for the status of the one
  // before. The instance UID in the command is '1' for each file, whatever the data set says.
  return withAssociation(
    { host: '127.0.0.1', port, callingAe, calledAe },
    { proposals: [PROPOSAL] },
    async (association) => {
      const statuses: (number | undefined)[] = [];
      const command = { field: COMMAND.store, sopInstance: '1' };
      for (const file of files)
        statuses.push((await association.request(association.contexts[0]!, command, [dataSetOf(file)])).status);
      return statuses;
    },
  );
}

/** A caller's bytes from its association request up to the data set of its first image. */
export function storeOpening(callingAe = 'SCANNER', calledAe = 'QUILLORA'): Buffer {
  // In DICOM a data set type other than 0x0101 announces that a data set follows. The caller
  // therefore owes one after these bytes, which `dataUnit` can supply, whole or in parts.
  const bytes = encodeCommand({ field: COMMAND.store, sopClass: MR_IMAGE, messageId: 1, dataSetType: 0 });
  return Buffer.concat([
    encodeRequest({ callingAe, calledAe }, [{ id: 1, ...PROPOSAL }]),
    ...encodeFragment({ contextId: 1, isCommand: true, isLast: true, bytes }),
  ]);
}

export const dataUnit = (bytes: Buffer, isLast: boolean, contextId = 1): Buffer =>
  Buffer.concat(encodeFragment({ contextId, isCommand: false, isLast, bytes }));

/** Sends bytes without waiting for any answer. */
export function rawCall(port: number, ...parts: Buffer[]) {
  // A plain socket keeps no rules of the protocol, so a test can send broken, early or unfinished
  // messages.
  const socket = connect(port, '127.0.0.1');
  onTestFinished(() => void socket.destroy());
  let answer = Buffer.alloc(0);
  socket.on('data', (chunk) => {
    // TCP may cut a PDU anywhere, so the pieces are joined before they are read.
    answer = Buffer.concat([answer, chunk]);
  });
  socket.write(Buffer.concat(parts));
  const pduTypes = () => {
    const types: number[] = [];
    // A PDU starts with its type, a reserved byte and a four-byte length. With a length of 4 the
    // next one starts 10 bytes on. A PDU counts as soon as its six-byte head is there, even if its
    // body is still coming.
    for (let at = 0; at + 6 <= answer.length; at += 6 + answer.readUInt32BE(at + 2)) types.push(answer[at]!);
    return types;
  };
  // Listening for the close starts at once, so a connection that ends before the test awaits
  // `closed` isn't missed. It resolves to the PDU types received until then.
  return { socket, pduTypes, closed: once(socket, 'close').then(pduTypes) };
}
