import { spawn } from 'node:child_process';
import { createInterface } from 'node:readline';
import { outputOf } from '../systems/runTool.ts';
import type { SystemKeyboard } from './globalKey.ts';

const KEY_CODES: Record<string, number> = { V: 9, D: 2, I: 34, F9: 101 };
const CONTROL_AND_OPTION = 0x1000 | 0x800;

/**
 * A hot key needs an application's event loop, so a helper process holds it. It writes one line: "bound" or "taken",
 * then "press" for each press, and ends when this process is gone.
 */
const HELPER = `function run([code, modifiers]) {
  ObjC.import('Cocoa');
  ObjC.import('Carbon');
  ObjC.bindFunction('getppid', ['int', []]);
  ObjC.bindFunction('GetApplicationEventTarget', ['void *', []]);
  ObjC.bindFunction('RegisterEventHotKey', ['int', ['int', 'int', 'long', 'void *', 'int', 'void **']]);
  const say = (line) =>
    $.NSFileHandle.fileHandleWithStandardOutput.writeData($(line + '\\n').dataUsingEncoding($.NSUTF8StringEncoding));
  const [EXCLUSIVE, SYSTEM_EVENT, HOT_KEY_UP, CONTROL_OR_OPTION] = [1, 14, 9, (1 << 18) | (1 << 19)];
  const app = $.NSApplication.sharedApplication;
  app.setActivationPolicy($.NSApplicationActivationPolicyProhibited);
  if ($.RegisterEventHotKey(Number(code), Number(modifiers), 1, $.GetApplicationEventTarget(), EXCLUSIVE, Ref()))
    return say('taken');
  say('bound');
  for (const parent = $.getppid(); $.getppid() === parent; ) {
    const until = $.NSDate.dateWithTimeIntervalSinceNow(1);
    const event = app.nextEventMatchingMaskUntilDateInModeDequeue(0x7fffffff, until, $.NSDefaultRunLoopMode, true);
    if (event.isNil() || Number(event.type) !== SYSTEM_EVENT || Number(event.subtype) !== HOT_KEY_UP) continue;
    while (Number($.NSEvent.modifierFlags) & CONTROL_OR_OPTION) delay(0.02);
    say('press');
  }
}`;

export const macKeyboard: SystemKeyboard = {
  grab: ({ name, ctrlAlt }, onPress) =>
    new Promise((resolve, reject) => {
      const key = [KEY_CODES[name], ctrlAlt ? CONTROL_AND_OPTION : 0].map(String);
      const helper = spawn('/usr/bin/osascript', ['-l', 'JavaScript', '-e', HELPER, ...key], {
        stdio: ['ignore', 'pipe', 'inherit'],
      });
      helper.on('error', reject);
      helper.on('close', (code) => reject(new Error(`The key helper ended with code ${code}`)));
      createInterface({ input: helper.stdout }).on('line', (line) => {
        if (line === 'press') onPress();
        else resolve(line === 'bound' ? () => void helper.kill() : null);
      });
    }),

  /** The system obeys once the doctor has given the program accessibility control. */
  async pressPaste() {
    // By the key, not by the letter: a Russian layout has no "v".
    const script = `tell application "System Events" to key code ${KEY_CODES.V} using command down`;
    await outputOf('/usr/bin/osascript', ['-e', script]);
  },
};
