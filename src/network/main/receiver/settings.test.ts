/*
 * Checks how the receiver's settings survive damaged files, odd typing and a move to another
 * computer. Each test writes a real settings file into a test folder and reads it back through
 * `openReceiverSettings`, so parsing, fallbacks and saving run together. The expectations are
 * partial: fields that a case doesn't name are not checked.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { testFolder } from '../../../../test/programRig.ts';
import { openReceiverSettings, withGeneral } from './settings.ts';

const open = (stored: string) => {
  const folder = testFolder();
  writeFileSync(join(folder, 'dicom-receiver.json'), stored);
  return openReceiverSettings({ userData: folder, documents: folder });
};

// The first text is cut off and yields all defaults. In the second, `enabled` survives while the
// bad port and the empty folder, which is not absolute, fall back one by one.
test.each([
  ['{"port": 20', { enabled: false, aeTitle: 'QUILLORA', port: 11113, scanner: { port: 11114 } }],
  [
    '{"enabled": true, "port": "x", "folder": "", "scanner": 5}',
    { enabled: true, port: 11113, folder: expect.stringMatching(/Входящие$/) },
  ],
  [
    '{"aeTitle": "WS", "scanner": {"senderAe": "mr"}}',
    { aeTitle: 'WS', scanner: { senderAe: 'mr', aeTitle: 'QUILLORA_MR' } },
  ],
])('the file %s is read as %j', async (stored, config) => {
  expect(await open(stored).load()).toMatchObject(config);
});

// 104.4 is rounded to 104. 70000 is above the range and an empty port becomes 0, below it, so both
// keep the saved 4000. A title with no allowed character left takes the default.
test.each([
  [
    { aeTitle: ' ws-1! ', port: '104.4' },
    { aeTitle: 'WS-1', port: 104 },
  ],
  [
    { aeTitle: 'станция', port: '70000' },
    { aeTitle: 'QUILLORA', port: 4000 },
  ],
  [
    { aeTitle: 'a'.repeat(20), port: '' },
    { aeTitle: 'A'.repeat(16), port: 4000 },
  ],
])('%j is saved as %j', async (typed, config) => {
  const settings = open('{"port": 4000}');
  await settings.change((saved) => withGeneral(saved, typed));
  expect(await settings.load()).toMatchObject(config);
});

test('settings from another computer name the inbox here, unless the doctor chose one', async () => {
  const home = testFolder();
  const documents = join(home, 'Documents');
  const read = (folder: string) => {
    writeFileSync(join(home, 'dicom-receiver.json'), JSON.stringify({ enabled: true, folder }));
    return openReceiverSettings({ userData: home, documents }).load();
  };
  const inbox = join('Documents', 'Quillora', 'Входящие');
  // The path ends like the usual inbox and its parent doesn't exist here, so it is replaced.
  expect(await read(join(home, 'old computer', inbox))).toMatchObject({ enabled: true, folder: join(home, inbox) });
  const chosen = join(home, 'stick', 'Входящие');
  expect(await read(chosen)).toMatchObject({ folder: chosen });
  // That of another doctor who works on this computer.
  mkdirSync(join(home, 'other', 'Documents', 'Quillora'), { recursive: true });
  expect(await read(join(home, 'other', inbox))).toMatchObject({ folder: join(home, 'other', inbox) });
});
