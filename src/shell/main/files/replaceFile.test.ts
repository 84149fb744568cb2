/*
 * Replaces a file once with content that fails half way and once with content that is complete,
 * and looks at both the target and its folder. The listing matters as much as the text: a
 * temporary file left behind would show up there.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { testFolder } from '../../../../test/programRig.ts';
import { failureText } from './failureText.ts';
import { replaceFile } from './replaceFile.ts';

test('a file is replaced as a whole or not at all', async () => {
  const folder = testFolder();
  const target = join(folder, 'clip.mp4');
  writeFileSync(target, 'old');
  const full = Object.assign(new Error('ENOSPC: no space left on device, write'), { code: 'ENOSPC', syscall: 'write' });
  // Fails only after one part was handed over, so that the temporary file has already been begun.
  async function* cutShort() {
    yield 'ne';
    throw full;
  }
  const failure = await replaceFile(target, cutShort()).catch(failureText);
  expect([failure, readFileSync(target, 'utf8'), readdirSync(folder)]).toEqual([
    'на диске не хватает места',
    'old',
    ['clip.mp4'],
  ]);
  await replaceFile(target, 'new');
  expect([readFileSync(target, 'utf8'), readdirSync(folder)]).toEqual(['new', ['clip.mp4']]);
});
