import type { GlobalKey, KeyBinding } from '../../types.ts';

/** A letter or "F9", alone or with Control and Alt. */
interface Shortcut {
  name: string;
  ctrlAlt: boolean;
}

/** One system's way to the keyboard of the whole desktop. */
export interface SystemKeyboard {
  /** Gives the function that frees the key, or null when another program holds it. */
  grab(shortcut: Shortcut, onPress: () => void): Promise<(() => void) | null>;
  pressPaste(): Promise<void>;
}

/** Loaded when a key is first bound. Null where programs get no global keys. */
export async function keyboardOf(system: string): Promise<SystemKeyboard | null> {
  if (system === 'win32') return (await import('./windowsKeyboard.ts')).openWindowsKeyboard();
  if (system === 'darwin') return (await import('./macKeyboard.ts')).macKeyboard;
  // There a grab would see the keys of some programs only.
  if (process.env.WAYLAND_DISPLAY) return null;
  return (await import('./x11Keyboard.ts')).openX11Keyboard();
}

export function createGlobalKey(open: () => Promise<SystemKeyboard | null>): GlobalKey {
  let keyboard: Promise<SystemKeyboard | null> | undefined;
  let free: (() => void) | null = null;
  let last: Promise<unknown> = Promise.resolve();

  function opened(): Promise<SystemKeyboard | null> {
    keyboard ??= open();
    return keyboard;
  }

  /** Each change frees the key of the one before it, also when that one is still on its way. */
  function change(key: string, onPress: () => void): Promise<KeyBinding> {
    const binding = last
      .then(async (): Promise<KeyBinding> => {
        free?.();
        free = null;
        const system = key ? await opened() : null;
        if (!system) return 'unsupported';
        free = await system.grab({ name: key.split('+').at(-1)!, ctrlAlt: key.startsWith('Ctrl+Alt+') }, onPress);
        return free ? 'bound' : 'taken';
      })
      .catch((error: Error): KeyBinding => {
        console.error(`No global key could be bound: ${error.message}`);
        return 'unsupported';
      });
    last = binding;
    return binding;
  }

  return {
    bind: change,
    release: () => void change('', () => {}),
    async pressPaste() {
      await (await opened())?.pressPaste();
    },
  };
}
