/// <reference path="./x11.d.ts" />
import x11, { type Display, type XTest } from 'x11';
import type { SystemKeyboard } from './globalKey.ts';
import { keysUp, oncePerPress } from './keysUp.ts';

const CONTROL_AND_ALT = 4 | 8;
/** A grab holds for one exact state of the modifiers, and Caps Lock and Num Lock are among them. */
const LOCKS = [0, 2, 16, 2 | 16];
const ASYNCHRONOUS = 1;

const SYMBOLS = { F9: 0xffc6, control: [0xffe3, 0xffe4], alt: [0xffe9, 0xffea] };
/** Where these keys lie on a PC keyboard, for a layout that has no Latin letters. */
const USUAL_CODES: Record<string, number> = { V: 55, D: 40, I: 31, F9: 75 };

/** The answer to a request. Returning true tells the package that an error is taken care of. */
const answerOf = <T>(ask: (done: (error: Error | null | undefined, value: T) => true) => void) =>
  new Promise<T>((resolve, reject) => {
    ask((error, value) => {
      if (error) reject(error);
      else resolve(value);
      return true;
    });
  });

export async function openX11Keyboard(name = process.env.DISPLAY): Promise<SystemKeyboard> {
  const tell = (error: Error) => console.error(`The display refused a key request: ${error.message}`);
  const display = await answerOf<Display>((done) => x11.createClient({ display: name }, done).on('error', tell));
  const { client, min_keycode: first, max_keycode: last } = display;
  const root = display.screen[0]!.root;
  client.stream.unref();

  const mapping = await answerOf<number[][]>((done) => client.GetKeyboardMapping(first, last - first + 1, done));
  const codesOf = (...symbols: number[]) =>
    mapping.flatMap((row, i) => (symbols.some((symbol) => row.includes(symbol)) ? [first + i] : []));
  const codeOf = (key: string) =>
    codesOf(key === 'F9' ? SYMBOLS.F9 : key.toLowerCase().charCodeAt(0))[0] ?? USUAL_CODES[key]!;
  const modifierCodes = codesOf(...SYMBOLS.control, ...SYMBOLS.alt);

  async function anyDown(codes: number[]): Promise<boolean> {
    const keys = await answerOf<Uint8Array>((done) => client.QueryKeymap(done));
    return codes.some((code) => keys[code >> 3]! & (1 << (code & 7)));
  }

  let pressed: (() => Promise<void>) | null = null;
  client.on('event', (event) => {
    if (event.name === 'KeyPress') pressed?.().catch(tell);
  });

  return {
    async grab({ name, ctrlAlt }, onPress) {
      const code = codeOf(name);
      const states = LOCKS.map((locks) => locks | (ctrlAlt ? CONTROL_AND_ALT : 0));
      const free = () => {
        pressed = null;
        for (const state of states) client.UngrabKey(root, code, state);
      };
      const grabs = await Promise.allSettled(
        states.map((state) =>
          answerOf<void>((done) => client.GrabKey(root, 0, state, code, ASYNCHRONOUS, ASYNCHRONOUS, done)),
        ),
      );
      if (grabs.some(({ status }) => status === 'rejected')) {
        free();
        return null;
      }
      pressed = oncePerPress(() => anyDown([code, ...modifierCodes]), onPress);
      return free;
    },

    async pressPaste() {
      const test = await answerOf<XTest>((done) => client.require('xtest', done));
      // With Alt down again, Control and V would be the global key once more.
      if (!(await keysUp(() => anyDown(modifierCodes)))) return;
      const keys = [codesOf(...SYMBOLS.control)[0]!, codeOf('V')];
      for (const code of keys) test.FakeInput(test.KeyPress, code, 0, root, 0, 0);
      for (const code of keys.toReversed()) test.FakeInput(test.KeyRelease, code, 0, root, 0, 0);
    },
  };
}
