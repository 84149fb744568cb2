/** The row of tools. */
import { byId } from '../../kit/dom.ts';
import { use } from '../../kit/registry.ts';
import { openFiles, openFolder } from '../loading/orders.ts';

export function startToolbar(): void {
  byId('btn-base').onclick = () => void api.showBrowser('');
  byId('btn-folder').onclick = () => void openFolder();
  byId('btn-files').onclick = () => void openFiles();
  byId('btn-help').onclick = () => void api.help();
  byId('btn-settings').onclick = () => void use('Settings')?.open();
}
