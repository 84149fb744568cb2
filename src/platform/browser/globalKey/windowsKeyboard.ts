/*
 * Holds one system-wide hot key on Windows and types Ctrl+V, by calling user32.dll from this
 * process. A registered key puts messages into the thread's queue; a timer takes them out and
 * passes each to the `oncePerPress` wrapper, which calls back after the keys are up. That wait and
 * the one before a paste both read the keys through `anyDown`.
 */
import { createRequire } from 'node:module';
import type { SystemKeyboard } from './globalKey.ts';
import { keysUp, oncePerPress } from './keysUp.ts';

const HOTKEY_ID = 1;
const MOD_ALT_AND_CONTROL = 0x3;
/**
 * Keeps Windows from sending further hot key messages while the key is held.
 */
const MOD_NOREPEAT = 0x4000;
const WM_HOTKEY = 0x312;
const PM_REMOVE = 1;
const KEYEVENTF_KEYUP = 2;
const VK = { control: 0x11, alt: 0x12, V: 0x56, F9: 0x78 };
/** Room for one MSG. */
const MESSAGE_BYTES = 64;
/** Node.js has no message loop, so the thread's queue is looked into. */
const LOOK_EVERY_MS = 50;

export interface User32 {
  RegisterHotKey(window: null, id: number, modifiers: number, key: number): number;
  UnregisterHotKey(window: null, id: number): number;
  PeekMessageW(message: Buffer, window: null, first: number, last: number, remove: number): number;
  GetAsyncKeyState(key: number): number;
  keybd_event(key: number, scanCode: number, flags: number, extra: number): void;
}

function loadUser32(): User32 {
  // A native module, which can't be a part of the bundle.
  const koffi: typeof import('koffi') = createRequire(import.meta.url)('koffi');
  const user32 = koffi.load('user32.dll');
  return {
    RegisterHotKey: user32.func('int __stdcall RegisterHotKey(void *, int, uint32_t, uint32_t)'),
    UnregisterHotKey: user32.func('int __stdcall UnregisterHotKey(void *, int)'),
    PeekMessageW: user32.func('int __stdcall PeekMessageW(void *, void *, uint32_t, uint32_t, uint32_t)'),
    GetAsyncKeyState: user32.func('int16_t __stdcall GetAsyncKeyState(int)'),
    keybd_event: user32.func('void __stdcall keybd_event(uint8_t, uint8_t, uint32_t, uintptr_t)'),
  };
}

export function openWindowsKeyboard(user32 = loadUser32()): SystemKeyboard {
  // The highest bit of the 16-bit answer says that the key is down, and read as `int16_t` that bit
  // makes the number negative.
  const anyDown = (keys: number[]) => keys.some((key) => user32.GetAsyncKeyState(key) < 0);

  return {
    async grab({ name, ctrlAlt }, onPress) {
      // The virtual key code of a letter is its capital's character code: "V" gives 0x56. F9 needs
      // its own case, since its first character would give the code of F.
      const key = name === 'F9' ? VK.F9 : name.charCodeAt(0);
      // Zero means that the registration failed, usually because another program has the
      // combination. With Ctrl and Alt the modifiers are 0x4003.
      if (!user32.RegisterHotKey(null, HOTKEY_ID, MOD_NOREPEAT | (ctrlAlt ? MOD_ALT_AND_CONTROL : 0), key)) return null;
      const pressed = oncePerPress(() => anyDown([key, VK.control, VK.alt]), onPress);
      const message = Buffer.alloc(MESSAGE_BYTES);
      const timer = setInterval(() => {
        // Empties the queue at each look; the equal first and last number leave other messages
        // where they are.
        while (user32.PeekMessageW(message, null, WM_HOTKEY, WM_HOTKEY, PM_REMOVE)) void pressed();
      }, LOOK_EVERY_MS).unref();
      return () => {
        clearInterval(timer);
        user32.UnregisterHotKey(null, HOTKEY_ID);
      };
    },

    /** By the keys, not by the letter: a Russian layout has no "v". */
    async pressPaste() {
      // With Alt still down, the program in front would get Ctrl+Alt+V. If the keys stay down
      // until the limit, nothing is typed.
      if (!(await keysUp(() => anyDown([VK.control, VK.alt])))) return;
      for (const key of [VK.control, VK.V]) user32.keybd_event(key, 0, 0, 0);
      // V goes up first, so that Control is down for the whole of its stroke.
      for (const key of [VK.V, VK.control]) user32.keybd_event(key, 0, KEYEVENTF_KEYUP, 0);
    },
  };
}
