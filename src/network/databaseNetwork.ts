/** The DICOM network in the database window. Its two dialogs are loaded when they are first opened. */
import type { ListedStudy } from '../database/list/listedStudy.ts';
import { addCommands } from '../kit/commands/commands.ts';
import { provide } from '../kit/registry.ts';
import { followSending, send } from './pacs/sending.ts';
import { announceReceived } from './receiver/receivedNotice.ts';
import { loadPacsNodes, pacsNodes } from './shared/pacsNodes.ts';
import { followReceiver } from './shared/receiverDot.ts';

const pacsDialog = () => import('./pacs/pacsDialog.ts');

const Pacs = {
  /** Without a tab: the search, or the nodes while there are none. */
  open: (tab?: 'find' | 'nodes') => void pacsDialog().then(({ openPacs }) => openPacs(tab)),
  /** Shows what the PACS has of this study's patient. */
  findPatient: (study: ListedStudy) => void pacsDialog().then(({ findPatient }) => findPatient(study)),
  nodes: pacsNodes,
  send,
};

declare module '../kit/registry.ts' {
  interface PageModules {
    Pacs: typeof Pacs;
  }
}

export function startDatabaseNetwork(): void {
  provide('Pacs', Pacs);
  addCommands({
    dbPacs: {
      name: 'PACS',
      hint: 'Поиск и загрузка исследований из PACS, список узлов',
      icon: 'pacs',
      run: () => Pacs.open(),
    },
    receiver: {
      name: 'Приём',
      hint: 'Приём DICOM с томографа и PACS',
      icon: 'net',
      run: () => void import('./receiver/receiverDialog.ts').then(({ openReceiver }) => openReceiver()),
    },
  });
  followReceiver('b-net');
  api.net.onReceived(announceReceived);
  followSending();
  void loadPacsNodes();
}
