/** Files dropped on the window are opened, copied into the database, or both. */

import { openModal } from '../../kit/dialogs/modal.ts';
import { el } from '../../kit/dom.ts';
import { acceptDrops } from '../../kit/dropFiles.ts';
import { pref } from '../../kit/preferences/preferences.ts';
import { showStatus } from '../../kit/status/status.ts';
import { copyStudies } from './copying.ts';

type DropAction = 'import' | 'open' | 'both' | 'cancel';

/**
 * The order counts: the first choice is drawn as the primary button and receives the focus.
 */
const CHOICES: [DropAction, string][] = [
  ['import', 'Только добавить в базу'],
  ['open', 'Открыть без копирования'],
  ['both', 'Добавить и открыть'],
  ['cancel', 'Отмена'],
];

/**
 * Resolves only when the dialog closes. A button merely records its action and closes the dialog,
 * so closing it in another way leaves the initial `cancel`.
 */
function ask(): Promise<DropAction> {
  return new Promise((resolve) => {
    let answer: DropAction = 'cancel';
    const buttons = CHOICES.map(([action, name], i) =>
      el(
        'button',
        {
          type: 'button',
          className: i === 0 ? 'button primary' : 'button',
          onclick: () => {
            answer = action;
            modal.close();
          },
        },
        name,
      ),
    );
    const modal = openModal({
      title: 'Что сделать со снимками?',
      className: 'drop-dialog',
      content: [el('div', { className: 'drop-choices' }, ...buttons)],
      onClose: () => resolve(answer),
    });
    modal.element.id = 'db-drop-dialog';
    buttons[0]!.focus();
  });
}

async function openFiles(files: string[]): Promise<void> {
  if (files.length) await api.viewer.open(files);
}

async function take(paths: string[]): Promise<void> {
  // The preference either holds an action to take at once or says `ask`, which opens the dialog.
  const wanted = pref('osr_db_drop');
  const action = wanted === 'ask' ? await ask() : wanted;
  if (action === 'cancel') return;
  if (action === 'open') {
    showStatus('');
    const files = await api.expandPaths(paths);
    if (files.length) await openFiles(files);
    else showStatus('Снимки DICOM не найдены');
    return;
  }
  // Both remaining actions copy first. The result is null when the copying gave none, and then
  // nothing is opened.
  const result = await copyStudies(() => api.db.importDrop(paths));
  // The studies are looked up side by side, yet their files keep the order of `result.studies`.
  // They are joined into one list for a single call: two studies of 3 and 2 files open together as
  // 5.
  if (action === 'both' && result)
    await openFiles((await Promise.all(result.studies.map((uid) => api.db.open(uid)))).flatMap(({ files }) => files));
}

export function startDrops(): void {
  // Failures of the dialog, the copying and the opening all end up here, since `take` awaits each
  // step; the user gets one general message and the console the details.
  acceptDrops('Отпустите, чтобы добавить или открыть', async (paths) => {
    try {
      await take(paths);
    } catch (error) {
      console.error(error);
      showStatus('Не удалось обработать файлы');
    }
  });
}
