import { askConfirmation } from '../dialogs/confirm.ts';
import { hotkeys } from '../hotkeys/hotkeys.ts';
import { applyPref } from '../preferences/preferences.ts';
import type { SettingsDialog } from './settingsDialog.ts';

const REMOVED = ['osr_', 'kvt_tb', 'kvt_rpanel', 'kvt_session_restore', 'kvt_toolbar', 'kvt_fusion_panel'];
/** The marks that the doctor set and named in a series are work, like measurements and notes. */
const KEPT = 'osr_mpr3d_nodes_';

function forgetStored(): void {
  try {
    for (const key of Object.keys(localStorage))
      if (REMOVED.some((start) => key.startsWith(start)) && !key.startsWith(KEPT)) localStorage.removeItem(key);
  } catch {
    // A storage that refuses has nothing to forget.
  }
}

/** Puts every preference back, once the doctor has agreed. Other windows learn of it through the storage. */
export async function resetPreferences(dialog: SettingsDialog): Promise<void> {
  const question = 'Вернуть все настройки как при установке? Исследования, измерения и заметки останутся.';
  if (!(await askConfirmation(question, 'Сбросить настройки'))) return;
  forgetStored();
  hotkeys.reload();
  dialog.zoom = await api.settings.zoom(1);
  applyPref('*');
  dialog.redraw();
}
