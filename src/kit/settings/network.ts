/*
 * Draws the network section: its choices, the state of the DICOM receiver, a note on keeping
 * copies, and two buttons that lead to the database window. The facts are a snapshot of `setup` at
 * the time of drawing, and the list is empty without it.
 */
import { drawSection } from './choices.ts';
import { action, type Fact, facts, hint, row } from './controls.ts';
import type { SettingsDialog } from './settingsDialog.ts';

const OWN_COPIES =
  'Исследования, измерения и тексты сохраняются на вашем компьютере. Quillora не предоставляет облачный архив исследований. Организуйте резервное копирование и ограничьте доступ к устройству.';

export function drawNetwork(dialog: SettingsDialog): HTMLElement[] {
  const { setup } = dialog;
  const receiver: Fact[] = setup
    ? [
        ['Приём DICOM по сети', setup.net.enabled ? 'включён' : 'выключен'],
        ['AE Title', setup.net.aeTitle, 'data'],
        ['Порт', String(setup.net.port), 'data'],
        ['Папка входящих', setup.inbox, 'data'],
        ['Папка базы', setup.db, 'data'],
        ['Узлов PACS', String(setup.pacs), 'data'],
      ]
    : [];
  /** The database window has the dialogs for both. */
  const inDatabase = (command: string, text: string) =>
    action(command, text, () => {
      // The same word names the button and tells the database window what to show; this dialog
      // closes first.
      dialog.close();
      void api.showBrowser(command);
    });
  return [
    ...drawSection(dialog, 'net'),
    facts(receiver),
    hint(OWN_COPIES),
    row(inDatabase('net', 'Настроить приём'), inDatabase('pacs', 'PACS')),
  ];
}
