/** A viewer's links to where studies come from: the database, the receiver and PACS nodes. */
import { refreshButtons } from '../kit/commands/commandButtons.ts';
import { addCommands } from '../kit/commands/commands.ts';
import { followReceiver, isReceiving } from './shared/receiverDot.ts';
import { followArrivingImages } from './viewer/arrivingImages.ts';
import { startPacsRefresh } from './viewer/pacsRefresh.ts';
import { startPacsSend } from './viewer/pacsSend.ts';
import { startRecentStudies } from './viewer/recentStudies.ts';
import { startStudyDialog } from './viewer/studyDialog/start.ts';

export function startViewerNetwork(): void {
  addCommands({
    receiver: {
      name: 'Приём DICOM по сети',
      // Worked out from the receiver's state at each call, unlike the fixed name above.
      entry: () => (isReceiving() ? 'Приём DICOM по сети — включён' : 'Приём DICOM по сети'),
      icon: 'net',
      on: isReceiving,
      run: () => void api.showBrowser('net'),
    },
    pacs: { name: 'PACS: поиск и загрузка', icon: 'pacs', run: () => void api.showBrowser('pacs') },
  });
  // Follows addCommands, so that the two commands above exist when the buttons are refreshed. The
  // study dialog registers its own command later, in startStudyDialog.
  refreshButtons();
  followReceiver('btn-net');
  followArrivingImages();
  startPacsRefresh();
  startPacsSend();
  startRecentStudies();
  startStudyDialog();
}
