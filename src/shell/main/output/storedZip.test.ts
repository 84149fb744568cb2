/*
 * Runs `saveStudyZip` on real files in a test folder, once to the end and once with failures that
 * the exporter reports. Both tests begin with an older file at the destination and finish by
 * listing the folder, which would also show a leftover working folder.
 */
import { execFileSync } from 'node:child_process';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { testFolder } from '../../../../test/programRig.ts';
import { saveStudyZip } from './storedZip.ts';

test('another program reads the archive, which takes the place of an older file', async () => {
  const folder = testFolder();
  const target = join(folder, 'Иванов.zip');
  writeFileSync(target, 'older');
  const result = await saveStudyZip(target, async (write) => {
    await write('S0001/IM0001.dcm', Buffer.from('first'));
    await write('S0002/Снимок.dcm', Buffer.from('second'));
    return { failed: 0, reasons: [], written: 2 };
  });
  expect(result.written).toBe(2);
  // The UTF-8 locale lets the unpacker create the Cyrillic file name.
  execFileSync('bsdtar', ['-xf', target, '-C', folder], { env: { PATH: process.env.PATH, LC_ALL: 'C.UTF-8' } });
  expect(readFileSync(join(folder, 'S0001/IM0001.dcm'), 'utf8')).toBe('first');
  expect(readFileSync(join(folder, 'S0002/Снимок.dcm'), 'utf8')).toBe('second');
  expect(readdirSync(folder).sort()).toEqual(['S0001', 'S0002', 'Иванов.zip']);
});

test('one failed file leaves the destination as it was', async () => {
  const folder = testFolder();
  const target = join(folder, 'a.zip');
  writeFileSync(target, 'older');
  const saving = saveStudyZip(target, async (write) => {
    await write('1.dcm', Buffer.from('1'));
    // One entry is already written when the exporter reports failures by its count, without
    // throwing. That count alone must keep the archive from replacing the older file.
    return { failed: 2, reasons: ['нет файла', 'нет доступа'] };
  });
  await expect(saving).rejects.toThrow('нет файла, нет доступа');
  expect(readFileSync(target, 'utf8')).toBe('older');
  expect(readdirSync(folder)).toEqual(['a.zip']);
});
