/*
 * Registers the command `theme`, whose run opens a dropdown of the theme choices under the button
 * it was given and hands the picked id to `chooseTheme`.
 */
import { addCommands } from '../commands/commands.ts';
import { chooseTheme, type ThemeChoice } from '../page/theme.ts';
import { pref } from '../preferences/preferences.ts';
import { openMenu } from './dropdown.ts';

const THEMES: { id: ThemeChoice; name: string; icon: string }[] = [
  { id: 'dark', name: 'Тёмная', icon: '<path d="M19.5 14.5A8 8 0 0 1 9.5 4.5a8 8 0 1 0 10 10Z"/>' },
  {
    id: 'system',
    name: 'Как в системе',
    icon: '<circle cx="12" cy="12" r="8"/><path d="M12 4a8 8 0 0 1 0 16Z" fill="currentColor"/>',
  },
  {
    id: 'light',
    name: 'Светло-серая',
    icon: '<circle cx="12" cy="12" r="4"/><path d="M12 2.5v2M12 19.5v2M2.5 12h2M19.5 12h2M5.3 5.3l1.4 1.4M17.3 17.3l1.4 1.4M5.3 18.7l1.4-1.4M17.3 6.7l1.4-1.4"/>',
  },
];

export function startThemeMenu(): void {
  addCommands({
    theme: {
      name: 'Тема',
      icon: 'theme',
      menu: true,
      // The list is built at each run, so the tick follows the preference of that moment. A value
      // matching no id leaves all rows unticked.
      run: (button) =>
        openMenu(
          button!,
          THEMES.map((theme) => ({ ...theme, checked: theme.id === pref('osr_theme') })),
          (id) => chooseTheme(id as ThemeChoice),
        ),
    },
  });
}
