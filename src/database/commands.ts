/** What the toolbar offers. */

import { addCommands, type Command } from '../kit/commands/commands.ts';
import { use } from '../kit/registry.ts';
import { openSettings } from '../kit/settings/settings.ts';
import { showStatus } from '../kit/status/status.ts';
import { importStudies } from './changing/copying.ts';
import { exportStudies, sendMenu } from './changing/exportAndSend.ts';
import { removeLabel, removeStudies } from './changing/removing.ts';
import { searchLine } from './filters/controls.ts';
import { selectedStudy } from './list/selection.ts';
import { compareStudies } from './opening/comparing.ts';
import { openPreviewed } from './opening/openStudy.ts';
import { comparePair } from './opening/samePatient.ts';
import { preview } from './preview/preview.ts';
import { openSaveSearch } from './savedSearches/searchList.ts';
import { state } from './state.ts';

const FAILED = 'Не удалось обработать файлы';

/**
 * Serves as the `enabled` test of each command in `WITH_STUDY`.
 */
const withStudy = () => selectedStudy() !== null;

/** Opens what the doctor chooses; a cancelled dialog gives no files and changes nothing. */
export async function openChosen(choose: () => Promise<string[]>): Promise<void> {
  // Choosing is inside the `try` as well, so a dialog that fails ends in the same status message
  // as files that can't be opened.
  try {
    const files = await choose();
    if (files?.length) await api.viewer.open(files);
  } catch (error) {
    console.error(error);
    showStatus(FAILED);
  }
}

/**
 * These bring studies in, so they carry no `enabled` test and don't depend on a selection.
 */
const BRINGING: Record<string, Command> = {
  import: {
    name: 'Импорт',
    hint: 'Скопировать в базу папку, файлы или архив',
    icon: 'import',
    // The promise is not awaited by whoever runs the command, so its rejection has to be caught
    // here or it would go unhandled.
    run: () => void importStudies().catch(() => showStatus(FAILED)),
  },
  openFolder: {
    name: 'Открыть папку',
    hint: 'Показать снимки из папки, не копируя их в базу',
    icon: 'open',
    // The function itself is handed over, not its result: `openChosen` must make the call within
    // its own `try`.
    run: () => void openChosen(api.openFolder),
  },
};

/**
 * Commands that act on a study. `addDatabaseCommands` gives them their `enabled` test, and some
 * rely on it: moving one to another table takes that guard away.
 */
const WITH_STUDY: Record<string, Command> = {
  view: {
    name: 'Просмотр',
    hint: 'Открыть исследование (Enter). С ⌥ — в новом окне',
    icon: 'viewer',
    // Without a click, `click?.altKey` is undefined, which is falsy like a click without ⌥.
    run: (_, click) => void openPreviewed(click?.altKey),
  },
  send: {
    name: 'Отправить',
    hint: 'Отправить исследование в PACS',
    icon: 'send',
    menu: true,
    // The menu opens at the button, so this command must be run with one; the assertion does not
    // check it.
    run: (button) => void sendMenu(button!),
  },
  burn: {
    name: 'На диск',
    hint: 'Записать исследование для пациента',
    icon: 'burn',
    run: () => use('Burn')?.open(),
  },
  export: { name: 'Экспорт', icon: 'export', run: () => void exportStudies(false) },
  anonymous: {
    name: 'Обезличить',
    hint: 'Экспорт без имени и других данных пациента',
    icon: 'anon',
    run: () => void exportStudies(true),
  },
  tags: {
    name: 'Метаданные',
    hint: 'Все элементы DICOM показанного снимка',
    icon: 'tags',
    key: '⌘I',
    run: () => preview?.tags(),
  },
  reveal: {
    name: 'В Finder',
    entry: () => 'Показать в Finder',
    hint: 'Показать файлы исследования в Finder',
    icon: 'sidebar',
    // The assertion holds only while a study is selected, which `withStudy` tests before the
    // command is offered.
    run: () => void api.db.reveal(selectedStudy()!.studyUid),
  },
  delete: {
    name: 'Удалить',
    entry: removeLabel,
    label: removeLabel,
    hint: 'Удалить исследование из базы',
    icon: 'trash',
    key: 'Delete',
    run: () => void removeStudies(),
  },
};

/**
 * These state their own condition or have none, since a selected study is not what decides:
 * comparing needs a pair, and saving a search needs the patient view to be off.
 */
const OTHERS: Record<string, Command> = {
  compare: {
    name: 'Сравнить',
    entry: () => 'Сравнить с прошлым',
    hint: 'Два выбранных исследования рядом или выбранное с прошлым исследованием пациента',
    icon: 'compare',
    // Asked anew through a function, because the pair changes with the selection.
    enabled: () => comparePair() !== null,
    run: () => void compareStudies(),
  },
  dbFind: {
    name: 'Поиск в базе',
    // Selecting the text after focusing lets the next keystroke replace the previous query instead
    // of adding to it.
    run() {
      searchLine().focus();
      searchLine().select();
    },
  },
  saveSearch: { name: 'Сохранить поиск…', enabled: () => !state.patientView, run: openSaveSearch },
  help: { name: 'Справка', icon: 'help', key: 'F1', run: () => void api.help() },
  settings: {
    name: 'Настройки',
    hint: 'Настройки программы',
    icon: 'gear',
    key: '⌘,',
    run: () => void openSettings(),
  },
};

export function addDatabaseCommands(): void {
  addCommands({ ...BRINGING, ...OTHERS });
  // The default comes before the spread, so a command with an `enabled` of its own would keep it.
  // Each entry becomes a new object, and the table itself stays unchanged.
  for (const [id, command] of Object.entries(WITH_STUDY)) addCommands({ [id]: { enabled: withStudy, ...command } });
}
