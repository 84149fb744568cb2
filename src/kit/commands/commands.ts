/**
 * What a window can do, in one table. Buttons, menu entries and keys are views of it: a module adds its commands when
 * it starts, and from then on they are offered.
 */
import { hotkeys } from '../hotkeys/hotkeys.ts';
import type { IconName } from '../look/icons.ts';

export interface Command {
  /** As menus and hints write it. */
  name: string;
  /** What menus write instead where that depends on the state. */
  entry?(): string;
  /** Under the icon of its button, where the name is too long for that or depends on the state. */
  label?: string | (() => string);
  /** The button's hint, where there is more to say than the name. */
  hint?: string;
  icon?: IconName;
  /** A fixed key. Other commands have the key of the hotkey action with their id. */
  key?: string;
  /** Opens a menu under the button that it was called from. */
  menu?: true;
  /** With the click that called it, if one did. */
  run(button?: HTMLElement, click?: MouseEvent): void;
  /** Where it has to wait for another module: whether that is there. */
  offered?(): boolean;
  enabled?(): boolean;
  /** Switched on, or what it shows is open. */
  on?(): boolean;
}

const commands = new Map<string, Command>();

/** The id of a command is that of its hotkey action, if it has one. */
export function addCommands(added: Record<string, Command>): void {
  for (const [id, command] of Object.entries(added)) {
    if (commands.has(id)) throw new Error(`The command "${id}" is added twice`);
    commands.set(id, command);
  }
}

/** The command, if it is offered. */
export function commandOf(id: string): Command | undefined {
  const command = commands.get(id);
  return (command?.offered?.() ?? true) ? command : undefined;
}

/** The key of a command as menus and hints show it; empty for none. */
export const keyOf = (id: string): string => commands.get(id)?.key ?? hotkeys.label(id);

/** Answers whether there is such a command. One that is not enabled does nothing. */
export function runCommand(id: string, button?: HTMLElement, click?: MouseEvent): boolean {
  const command = commandOf(id);
  if (command && (command.enabled?.() ?? true)) command.run(button, click);
  return !!command;
}
