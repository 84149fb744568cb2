/*
 * Runs createLanguage against a real temporary folder: each case loads a stored code, then chooses
 * English and loads again through a second instance, as a restart would.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { FakePlatform } from '../../../test/fakePlatform.ts';
import { createLanguage } from './language.ts';
import type { Program } from './program.ts';

// An unknown code such as "de" falls back to Russian yet counts as chosen, because the file
// exists.
test.each([
  [null, 'ru', false, 'Выйти'],
  [' en\n', 'en', true, 'Quit'],
  ['ka', 'ka', true, 'გასვლა'],
  ['de', 'ru', true, 'Выйти'],
])('with %j in its file the program speaks %s', async (stored, code, chosen, quit) => {
  const root = mkdtempSync(join(tmpdir(), 'language-'));
  onTestFinished(() => rmSync(root, { recursive: true }));
  const platform = new FakePlatform({ root });
  if (stored !== null) {
    mkdirSync(platform.paths.userData, { recursive: true });
    writeFileSync(join(platform.paths.userData, 'lang'), stored);
  }
  const language = createLanguage({ platform } as unknown as Program);
  await language.load();
  expect([language.code, language.chosen, language.T('Выйти')]).toEqual([code, chosen, quit]);

  await language.choose('en');
  // The choice is only written down: the running instance keeps its code until a new load.
  expect([language.code, language.chosen]).toEqual([code, true]);
  const next = createLanguage({ platform } as unknown as Program);
  await next.load();
  expect(next.code).toBe('en');
});
