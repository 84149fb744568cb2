import { askConfirmation } from '../dialogs/confirm.ts';
import type { SettingsDialog } from './settingsDialog.ts';

const REMOVED = ['osr_', 'kvt_tb', 'kvt_rpanel', 'kvt_session_restore', 'kvt_toolbar', 'kvt_fusion_panel'];
/** The marks that the doctor set and named in a series are work, like measurements and notes. */
const KEPT = 'osr_mpr3d_nodes_';

/** This window hears of it as the others do: it shows much that was stored and is no preference. */
function forgetStored(): void {
  try {
    const keys = Object.keys(localStorage).filter(
      (key) => REMOVED.some((start) => key.startsWith(start)) && !key.startsWith(KEPT),
    );
    for (const key of keys) localStorage.removeItem(key);
    for (const key of keys) dispatchEvent(new StorageEvent('storage', { key }));
  } catch {
    // A storage that refuses has nothing to forget.
  }
}

/** Puts every preference back, once the doctor has agreed. */
export async function resetPreferences(dialog: SettingsDialog): Promise<void> {
  const question = 'Вернуть все настройки как при установке? Исследования, измерения и заметки останутся.';
  if (!(await askConfirmation(question, 'Сбросить настройки'))) return;
  forgetStored();
  dialog.zoom = await api.settings.zoom(1);
  dialog.redraw();
}
