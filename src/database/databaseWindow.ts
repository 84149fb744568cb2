import { byId } from '../kit/dom.ts';
import { acceptDrops } from '../kit/drop.ts';
import { followPref, prefScale } from '../kit/preferences/preferences.ts';
import { use } from '../kit/registry.ts';
import { chooseTheme } from '../kit/theme.ts';

const NO_IMAGES = 'Снимки DICOM не найдены';
const FAILED = 'Не удалось обработать файлы';

/** The toolbar's buttons in the size that the doctor chose. */
function sizeToolbar(): void {
  document.documentElement.style.setProperty('--ui-tb-scale', String(prefScale('kvt_tb_scale')));
}

export function startDatabaseWindow(): void {
  followPref('kvt_tb_scale', sizeToolbar);
  const status = byId('status');

  /** Opens what the doctor chose; a cancelled dialog gives no files and changes nothing. */
  async function openChosen(choose: () => Promise<string[]>): Promise<void> {
    status.textContent = '';
    try {
      const files = await choose();
      if (files.length) await api.viewer.open(files);
    } catch {
      status.textContent = FAILED;
    }
  }
  const openFolder = () => openChosen(api.openFolder);
  const openFiles = () => openChosen(api.openFiles);

  for (const id of ['b-openfolder', 'empty-folder']) byId(id).onclick = openFolder;
  for (const id of ['b-openfiles', 'empty-files']) byId(id).onclick = openFiles;
  byId('b-help').onclick = () => void api.help();
  byId('b-settings').onclick = () => void use('Settings')?.open();
  byId('b-theme').onclick = () => chooseTheme(document.documentElement.dataset.theme === 'light' ? 'dark' : 'light');

  acceptDrops('Отпустите, чтобы открыть', async (paths) => {
    status.textContent = '';
    try {
      const files = await api.expandPaths(paths);
      if (files.length) await api.viewer.open(files);
      else status.textContent = NO_IMAGES;
    } catch {
      status.textContent = FAILED;
    }
  });

  api.onMenu((command) => {
    if (command === 'open-folder') void openFolder();
    if (command === 'open-files') void openFiles();
  });
  api.onBrowserCommand((command) => {
    if (command === 'viewer-memory')
      status.textContent = 'Окно просмотра закрылось из-за нехватки памяти. Можно снова открыть исследование из базы.';
  });
}
