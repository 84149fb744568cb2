/** Entries of a viewport's menu: what they say and, beside it, what they do. */
import { commandOf, keyOf, runCommand } from '../../../kit/commands/commands.ts';
import { iconPath } from '../../../kit/look/icons.ts';
import type { MenuItem } from '../../../kit/menu/menuItems.ts';

export type Offer = '-' | { header: string } | Entry | null | false | undefined;

export interface Entry extends Omit<MenuItem, 'sub'> {
  id: string;
  run?(): unknown;
  sub?: Offer[];
}

/** The viewport is drawn and the toolbar refreshed after these. */
export const entry = (id: string, name: string, run: () => unknown, more: Partial<Entry> = {}): Entry => ({
  id,
  name,
  run,
  ...more,
});

export const submenu = (id: string, name: string, sub: Offer[], more: Partial<Entry> = {}): Entry => ({
  id,
  name,
  sub,
  ...more,
});

/** A command of the window under a name of its own; nothing where the window doesn't have it. */
export function command(id: string, name: string, more: Partial<Entry> = {}): Entry | null {
  const found = commandOf(id);
  if (!found) return null;
  return entry(id, name, () => runCommand(id), {
    img: found.icon && iconPath(found.icon),
    key: keyOf(id),
    disabled: found.enabled?.() === false,
    ...more,
  });
}
