/** What the viewer's own list of the database needs before it is first opened: its key, and the studies on their way. */
import { createEmitter } from '../../../base/events.ts';
import { trackTransfers } from '../../../database/arriving/tracking.ts';
import { transfers } from '../../../database/arriving/transfers.ts';
import { followCopying } from '../../../database/changing/copyProgress.ts';
import { addCommands, runCommand } from '../../../kit/commands/commands.ts';

export const transferEvents = createEmitter<{ changed: [] }>();

/** By the letter, or by the place of the key in a layout without Latin letters. */
function isDialogKey({ key, code, ctrlKey, metaKey, altKey, shiftKey }: KeyboardEvent): boolean {
  if (!(ctrlKey || metaKey) || altKey || shiftKey) return false;
  return /^[a-z]$/i.test(key) ? key.toLowerCase() === 'b' : code === 'KeyB';
}

function takeKey(event: KeyboardEvent): void {
  if (!isDialogKey(event) || event.defaultPrevented || document.querySelector('dialog[open]:not(#study-dialog)'))
    return;
  event.preventDefault();
  event.stopImmediatePropagation();
  if (!event.repeat) runCommand('studyDialog');
}

export function startStudyDialog(): void {
  addCommands({
    studyDialog: {
      name: 'Найти в базе…',
      icon: 'database',
      key: '⌘B',
      run: () => void import('./studyDialog.ts').then(({ toggleStudyDialog }) => toggleStudyDialog()),
    },
  });
  addEventListener('keydown', takeKey, true);
  followCopying();
  trackTransfers(() => transferEvents.emit('changed'));
  // Nothing here announces the next retrieve of a study, which must not be taken for the rest of this one.
  api.pacs.onRetrieved((uid) => transfers.delete(uid));
}
