/*
 * Tests the global key on X11 with a real server and on Windows with a fake user32. On X11 a
 * second connection sends key events as a keyboard would, and two key objects compete as two
 * programs do. On Windows the fake keeps the registered key, the waiting messages and the key
 * state in one object that the test changes between steps.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import type { Readable } from 'node:stream';
import { expect, onTestFinished, test, vi } from 'vitest';
import x11, { type Display, type XTest } from 'x11';
import { WAIT_MS } from '../../../../test/limits.ts';
import { createGlobalKey } from './globalKey.ts';
import { openWindowsKeyboard, type User32 } from './windowsKeyboard.ts';
import { openX11Keyboard } from './x11Keyboard.ts';

const LIMIT = { timeout: WAIT_MS };

/** A display of the test's own, and a keyboard on it. */
async function openDisplay() {
  // The server picks a free display number itself and writes it to descriptor 3, the fourth entry
  // of stdio. Reading it also waits until the server is ready.
  const server = spawn('Xvfb', ['-displayfd', '3', '-nolisten', 'tcp'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  });
  onTestFinished(() => void server.kill());
  const name = `:${String(await once(server.stdio[3] as Readable, 'data')).trim()}`;
  const { client, screen } = await new Promise<Display>((resolve) => {
    x11.createClient({ display: name }, (_error, display) => resolve(display)).on('error', () => {});
  });
  const fake = await new Promise<XTest>((resolve) => client.require('xtest', (_error, found) => resolve(found)));
  const root = screen[0]!.root;
  const send = (type: number, codes: number[]) => {
    for (const code of codes) fake.FakeInput(type, code, 0, root, 0, 0);
    // The reply to this query comes after the server has handled the key events sent before it.
    return new Promise((resolve) => client.QueryKeymap(resolve));
  };
  return {
    name,
    client,
    root,
    down: (...codes: number[]) => send(fake.KeyPress, codes),
    up: (...codes: number[]) => send(fake.KeyRelease, codes),
  };
}

test.runIf(process.platform === 'linux')(
  'on X11 a held key is one press, with Caps Lock too, and paste is Control and V',
  async () => {
    const [control, alt, v, capsLock] = [37, 64, 55, 66];
    const { name, client, root, down, up } = await openDisplay();
    const [key, rival] = [1, 2].map(() => createGlobalKey(() => openX11Keyboard(name)));
    const pressed = vi.fn();
    expect(await key!.bind('Ctrl+Alt+V', pressed)).toBe('bound');
    expect(await rival!.bind('Ctrl+Alt+V', () => {})).toBe('taken');

    // Pressed and released once, Caps Lock stays on for the rest of the test.
    await down(capsLock).then(() => up(capsLock));
    await down(control, alt, v);
    // Repeats V as a held key does. Nothing may be told until all keys are up.
    for (const _ of [1, 2]) await up(v).then(() => down(v));
    expect(pressed).not.toHaveBeenCalled();
    await up(v, alt, control);
    await vi.waitFor(() => expect(pressed).toHaveBeenCalled(), LIMIT);

    const pasted = vi.fn();
    client.on('event', ({ name, keycode }) => name === 'KeyPress' && pasted(keycode));
    const CONTROL_AND_CAPS_LOCK = 4 | 2;
    // Caps Lock is still on, so a grab for Control alone would not match the pasted key.
    await new Promise((resolve) => client.GrabKey(root, 0, CONTROL_AND_CAPS_LOCK, v, 1, 1, resolve));
    await key!.pressPaste();
    await vi.waitFor(() => expect(pasted).toHaveBeenCalledWith(v), LIMIT);
    expect(pressed).toHaveBeenCalledTimes(1);

    expect(await key!.bind('F9', pressed)).toBe('bound');
    // Binding F9 has freed the old shortcut, so the rival now gets it.
    expect(await rival!.bind('Ctrl+Alt+V', () => {})).toBe('bound');
  },
);

test('on Windows a press is told when its keys are up, and a new key frees the old one', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const state = { held: null as number[] | null, messages: 0, down: true };
  const user32: User32 = {
    RegisterHotKey(_window, _id, ...key) {
      if (state.held) return 0;
      state.held = key;
      return 1;
    },
    UnregisterHotKey() {
      state.held = null;
      return 1;
    },
    // Each call takes one message until none is left.
    PeekMessageW: () => (state.messages ? state.messages-- : 0),
    // A set top bit, -32768 in 16 bits, means that the key is down.
    GetAsyncKeyState: () => (state.down ? -32768 : 0),
    keybd_event() {},
  };
  const key = createGlobalKey(async () => openWindowsKeyboard(user32));
  const pressed = vi.fn();
  // The fake refuses a second key while one is held, so two successes show that the first was
  // freed in between, although both were asked for at once.
  expect(await Promise.all([key.bind('F9', pressed), key.bind('Ctrl+Alt+D', pressed)])).toEqual(['bound', 'bound']);
  expect(state.held).toEqual([0x4003, 0x44]);

  // Three messages are taken while the keys are down, and together they make one press after
  // release.
  state.messages = 3;
  await vi.advanceTimersByTimeAsync(100);
  expect([state.messages, pressed.mock.calls.length]).toEqual([0, 0]);
  state.down = false;
  await vi.waitFor(() => expect(pressed).toHaveBeenCalledTimes(1), LIMIT);
});
