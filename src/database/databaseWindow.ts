import { showStatus } from '../display/status.ts';
import { refreshButtons } from '../kit/commandButtons.ts';
import { byId } from '../kit/dom.ts';
import { acceptDrops } from '../kit/drop.ts';
import { startMenus } from '../kit/menu/dropdown.ts';
import { startThemeMenu } from '../kit/menu/themeMenu.ts';
import { followPref, prefScale } from '../kit/preferences/preferences.ts';
import { use } from '../kit/registry.ts';
import { followCopying } from './changing/copying.ts';
import { addDatabaseCommands, FAILED, openChosen } from './commands.ts';
import { startMouse } from './list/mouse.ts';
import { refreshList } from './list/refresh.ts';
import { startSorting } from './list/sorting.ts';
import { startTable } from './list/table.ts';
import { openStudy } from './opening/openStudy.ts';
import { startPreview } from './preview/preview.ts';

const NO_IMAGES = 'Снимки DICOM не найдены';

/** The toolbar's buttons in the size that the doctor chose. */
function sizeToolbar(): void {
  document.documentElement.style.setProperty('--ui-tb-scale', String(prefScale('kvt_tb_scale')));
}

export function startDatabaseWindow(): void {
  followPref('kvt_tb_scale', sizeToolbar);
  startMenus();
  addDatabaseCommands();
  startThemeMenu();
  startTable();
  startSorting();
  startMouse();
  followCopying();
  startPreview(byId('db-studies'), (seriesUid, newWindow) => void openStudy(undefined, { seriesUid, newWindow }));
  use('Preview')?.show(null);
  refreshButtons();

  acceptDrops('Отпустите, чтобы открыть', async (paths) => {
    showStatus('');
    try {
      const files = await api.expandPaths(paths);
      if (files.length) await api.viewer.open(files);
      else showStatus(NO_IMAGES);
    } catch {
      showStatus(FAILED);
    }
  });

  api.onMenu((command) => {
    if (command === 'open-folder') void openChosen(api.openFolder);
    if (command === 'open-files') void openChosen(api.openFiles);
  });
  api.onBrowserCommand((command) => {
    if (command === 'viewer-memory')
      showStatus('Окно просмотра закрылось из-за нехватки памяти. Можно снова открыть исследование из базы.');
  });
  api.db.onChanged(() => void refreshList());
  void refreshList();
}
