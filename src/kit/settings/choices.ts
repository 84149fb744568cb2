import type { LanguageCode } from '../../base/records/program.ts';
import { currentLanguage, setLang } from '../../i18n/language.ts';
import { applyPref, loadPref, savePref } from '../preferences/preferences.ts';
import { type Choice, SECTIONS, type Section, type SectionId } from '../preferences/sections.ts';
import { item, options } from './controls.ts';
import { picture } from './pictures.ts';
import type { SettingsDialog } from './settingsDialog.ts';

const PANEL = 'kvt_rpanel';

/** The right panel's own record: its last tab, and how it starts. */
function panelRecord(): { tab?: string; start?: string } {
  try {
    return JSON.parse(loadPref(PANEL, '{}')) ?? {};
  } catch {
    return {};
  }
}

function stored(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

/** The value in force. It may be none of the options when the storage holds something else. */
export function currentValue({ key, def }: Choice, zoom: number): string {
  if (key === 'ui-zoom') return String(zoom);
  if (key === 'osr_lang') return currentLanguage();
  if (key === 'rpanel') return panelRecord().start === 'open' ? 'open' : 'closed';
  return stored(key) ?? def;
}

/** Writes a choice and has this window obey; the others hear of it through the storage. */
async function choose(dialog: SettingsDialog, choice: Choice, value: string): Promise<string> {
  const { key } = choice;
  if (key === 'osr_lang') {
    // The whole program starts again.
    if (value !== currentLanguage()) setLang(value as LanguageCode);
    return currentLanguage();
  }
  if (key === 'ui-zoom') dialog.zoom = await api.settings.zoom(Number(value));
  else if (key === 'rpanel') savePref(PANEL, JSON.stringify({ tab: panelRecord().tab || 'image', start: value }));
  else savePref(key, value);
  applyPref(key === 'rpanel' ? PANEL : key);
  return currentValue(choice, dialog.zoom);
}

/** The choices of a section. */
export function drawSection(dialog: SettingsDialog, id: SectionId): HTMLElement[] {
  const { items = [] } = SECTIONS.find((section) => section.id === id) as Section;
  return items.map((choice) => {
    const { key, title, hint, opts } = choice;
    const list = opts.map(([value, label]) => ({ value, label, picture: picture(key, value) }));
    const row = options(key, list, currentValue(choice, dialog.zoom), (value) => choose(dialog, choice, value));
    // Each language is called by its own name.
    if (key === 'osr_lang') row.classList.add('no-i18n');
    return item(title, row, hint);
  });
}
