/** What the toolbar offers. Buttons whose command comes from another module stay hidden until it is there. */
import { showStatus } from '../display/status.ts';
import { addCommands } from '../kit/commands.ts';
import { use } from '../kit/registry.ts';
import { importStudies } from './changing/copying.ts';
import { selectedStudy } from './list/selection.ts';
import { openDefault } from './opening/openStudy.ts';

export const FAILED = 'Не удалось обработать файлы';

const withStudy = () => selectedStudy() !== null;

/** Opens what the doctor chooses; a cancelled dialog gives no files and changes nothing. */
export async function openChosen(choose: () => Promise<string[]>): Promise<void> {
  try {
    const files = await choose();
    if (files?.length) await api.viewer.open(files);
  } catch {
    showStatus(FAILED);
  }
}

export function addDatabaseCommands(): void {
  addCommands({
    import: {
      name: 'Импорт',
      hint: 'Скопировать в базу папку, файлы или архив',
      icon: 'import',
      run: () => void importStudies().catch(() => showStatus(FAILED)),
    },
    openFolder: {
      name: 'Открыть папку',
      hint: 'Показать снимки из папки, не копируя их в базу',
      icon: 'open',
      run: () => void openChosen(api.openFolder),
    },
    view: {
      name: 'Просмотр',
      hint: 'Открыть исследование (Enter). С ⌥ — в новом окне',
      icon: 'viewer',
      enabled: withStudy,
      run: (_, click) => void openDefault(undefined, { newWindow: click?.altKey }),
    },
    tags: {
      name: 'Метаданные',
      hint: 'Все элементы DICOM показанного снимка (⌘I)',
      icon: 'tags',
      enabled: withStudy,
      offered: () => use('Preview') !== undefined,
      run: () => use('Preview')?.tags(),
    },
    reveal: {
      name: 'В Finder',
      hint: 'Показать файлы исследования в Finder',
      icon: 'sidebar',
      enabled: withStudy,
      run: () => void api.db.reveal(selectedStudy()!.studyUid),
    },
    support: {
      name: 'Поддержка',
      hint: 'Сообщить о проблеме',
      icon: 'support',
      offered: () => use('Support') !== undefined,
      run: () => use('Support')?.open(),
    },
    help: { name: 'Справка', icon: 'help', key: 'F1', run: () => void api.help() },
    settings: { name: 'Настройки', icon: 'gear', key: '⌘,', run: () => void use('Settings')?.open() },
  });
}
