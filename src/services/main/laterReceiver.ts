import { join } from 'node:path';
import { dataRoot } from '../../shell/main/files/dataRoot.ts';
import type { Program, Receiver } from '../../shell/main/program.ts';

/** The place of the DICOM receiver until it is built: switched off, with the settings it will begin with. */
export function createReceiver(program: Program): Receiver {
  let inbox: string | null = null;
  return {
    get inbox() {
      return inbox;
    },
    settings: async () => ({
      enabled: false,
      aeTitle: 'QUILLORA',
      port: 11113,
      folder: join(dataRoot(program.platform.paths.documents), 'Входящие'),
    }),
    async start({ folder }) {
      inbox = folder;
    },
    async stop() {},
  };
}
