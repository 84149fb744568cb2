/** Menus whose entries are commands. */
import { commandOf, keyOf, runCommand } from '../commands/commands.ts';
import { iconPath } from '../look/icons.ts';
import { openMenu } from './dropdown.ts';
import type { MenuEntry, MenuItem } from './menuItems.ts';

function entryOf(id: string): MenuItem | null {
  const command = commandOf(id);
  if (!command) return null;
  return {
    id,
    name: command.entry?.() ?? command.name,
    img: command.icon && iconPath(command.icon),
    key: keyOf(id),
    disabled: command.enabled && !command.enabled(),
    checked: !command.menu && command.on?.(),
  };
}

/** Entries for the commands that exist; "-" separates groups. */
export function commandEntries(ids: readonly string[]): MenuEntry[] {
  const entries: MenuEntry[] = [];
  for (const id of ids) {
    const entry = id === '-' ? '-' : entryOf(id);
    if (entry && !(entry === '-' && (!entries.length || entries.at(-1) === '-'))) entries.push(entry);
  }
  if (entries.at(-1) === '-') entries.pop();
  return entries;
}

/** A command that opens a menu of its own opens it under the same button. */
export const openCommandMenu = (button: HTMLElement, ids: readonly string[]): void =>
  openMenu(button, commandEntries(ids), (id) => runCommand(id, button));
