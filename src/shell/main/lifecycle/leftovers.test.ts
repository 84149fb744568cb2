/*
 * Runs the clean-up on real folders in a test folder of its own, where name and age both decide.
 */
import { mkdirSync, readdirSync, utimesSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { testFolder } from '../../../../test/programRig.ts';
import { removeLeftovers } from './leftovers.ts';

test('removes only old folders of its own', async () => {
  const temp = testFolder();
  for (const name of ['quillora-archive-old', 'quillora-archive-new', 'quillora-notes', 'other'])
    mkdirSync(join(temp, name, 'study'), { recursive: true });
  // Time 0 lies in 1970, far beyond 24 hours, so quillora-notes and other stay for their names
  // alone.
  for (const name of readdirSync(temp)) if (!name.endsWith('new')) utimesSync(join(temp, name), 0, 0);
  await removeLeftovers(temp);
  expect(readdirSync(temp).sort()).toEqual(['other', 'quillora-archive-new', 'quillora-notes']);
});
