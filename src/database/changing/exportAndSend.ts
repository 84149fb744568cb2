/** Exports the selected study or sends it to a PACS. Whoever selects another one meanwhile has changed their mind. */

import { iconPath } from '../../kit/look/icons.ts';
import { openMenu } from '../../kit/menu/dropdown.ts';
import type { MenuEntry } from '../../kit/menu/menuItems.ts';
import { use } from '../../kit/registry.ts';
import { selectedStudy } from '../list/selection.ts';
import { hasFiles } from '../opening/filesOf.ts';
import { mayGoOn } from '../opening/gaps.ts';
import { state } from '../state.ts';

/** The selected study, and whether it has been selected all the time since. */
function captureSelection() {
  const study = selectedStudy();
  const version = state.selectionVersion;
  return { study, current: () => state.selectionVersion === version && state.selected?.studyUid === study?.studyUid };
}

export async function exportStudy(withoutIdentity: boolean): Promise<void> {
  const { study, current } = captureSelection();
  if (!study) return;
  const opened = await api.db.open(study.studyUid);
  if (current() && hasFiles(opened)) use('Export')?.open({ study, opened, anonymize: withoutIdentity });
}

export async function sendMenu(button: HTMLElement): Promise<void> {
  const { study, current } = captureSelection();
  if (!study) return;
  const nodes = await api.pacs.nodes();
  if (!current()) return;
  const img = iconPath('pacs');
  const entries: MenuEntry[] = nodes.length
    ? [{ header: 'Отправить в PACS' }, ...nodes.map(({ id, name }) => ({ id: `node:${id}`, name, literal: true, img }))]
    : [{ id: 'add', name: 'Сначала добавьте узел PACS…', img }];
  openMenu(button, entries, async (id) => {
    if (!current()) return;
    if (id === 'add') return use('Pacs')?.open('nodes');
    const opened = await api.db.open(study.studyUid);
    if (!current() || !hasFiles(opened) || !(await mayGoOn([opened], 'Отправить'))) return;
    void use('Pacs')?.send(id.slice('node:'.length), opened.files, 'исследование');
  });
}
