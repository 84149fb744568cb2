import { byId, el } from '../kit/dom.ts';
import { acceptDrops } from '../kit/drop.ts';
import { use } from '../kit/registry.ts';
import { makeStatusReader } from '../kit/statusReader/statusReader.ts';
import { commonFolder } from './commonFolder.ts';

/** More rows than this help nobody; the count above the list tells how many there are. */
const MAX_ROWS = 2000;

/** Lists the opened files. The images themselves, and with them the studies, come into this window later. */
export function startViewerWindow(): void {
  const say = makeStatusReader(byId('status'));
  /** Every opened file with the study it was opened for, where the order named one. */
  const files = new Map<string, string | undefined>();

  function render(): void {
    const paths = [...files.keys()];
    const folder = commonFolder(paths);
    byId('empty').hidden = paths.length > 0;
    byId('opened').hidden = paths.length === 0;
    byId('opened-count').textContent = `Открыто файлов: ${paths.length}`;
    byId('opened-folder').textContent = folder;
    const rows = paths.slice(0, MAX_ROWS).map((path) => el('li', { className: 'no-i18n' }, path.slice(folder.length)));
    if (paths.length > MAX_ROWS) rows.push(el('li', { className: 'quiet' }, `и ещё ${paths.length - MAX_ROWS}`));
    byId('opened-list').replaceChildren(...rows);
  }

  function add(paths: string[], study?: string): void {
    const before = files.size;
    for (const path of paths) if (!files.has(path)) files.set(path, study);
    say(!paths.length ? 'В папке нет файлов' : files.size === before ? 'Это исследование уже открыто' : '');
    render();
  }

  function closeAll(text: string): void {
    files.clear();
    say(text);
    render();
  }

  async function open(ask: () => Promise<string[]>): Promise<void> {
    try {
      add(await ask());
    } catch {
      say('Не удалось обработать файлы');
    }
  }

  const commands: Record<string, () => unknown> = {
    'open-folder': () => open(api.openFolder),
    'open-files': () => open(api.openFiles),
    'close-all': () => closeAll('Все исследования закрыты'),
    // No image is shown, so there is nothing to export here: the database window has the studies.
    export: () => api.showBrowser(''),
  };
  api.onMenu((command) => commands[command]?.());
  api.onOpenPaths((paths, options) => add(paths, options.focusStudy));
  api.viewer.onCloseStudy((uid) => {
    const closed = [...files].filter(([, study]) => study === uid);
    if (!closed.length) return;
    for (const [path] of closed) files.delete(path);
    render();
    if (!files.size) void api.showBrowser('');
  });

  byId('btn-base').onclick = () => void api.showBrowser('');
  byId('btn-folder').onclick = commands['open-folder']!;
  byId('btn-files').onclick = commands['open-files']!;
  byId('btn-help').onclick = () => void api.help();
  byId('btn-settings').onclick = () => void use('Settings')?.open();

  acceptDrops('Отпустите, чтобы открыть. С клавишей Alt — добавить к открытому', async (paths, { altKey }) => {
    await open(async () => {
      const dropped = await api.expandPaths(paths);
      if (dropped.length && !altKey) files.clear();
      return dropped;
    });
  });
}
