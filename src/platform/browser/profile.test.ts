import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { testFolder } from '../../../test/programRig.ts';
import { openProfile } from './profile.ts';

const area = { work_area_left: 0, work_area_top: 0, work_area_right: 1920, work_area_bottom: 1080 };

test.each([
  ['where it stood last', 300, { left: 300, top: 90, right: 1700, bottom: 970, maximized: false, ...area }],
  ['anew when the database window would not fit there', 700, undefined],
])('the first window opens %s', async (_where, left, place) => {
  const userData = testFolder();
  const file = join(userData, 'browser/Default/Preferences');
  mkdirSync(join(userData, 'browser/Default'), { recursive: true });
  const last = { left, top: 90, right: left + 520, bottom: 810, maximized: true, ...area };
  // As the browser writes it.
  const stored = { browser: { app_window_placement: { quillora: { 'localhost_/': { 'window/1': last } } } } };
  writeFileSync(file, JSON.stringify(stored));

  await openProfile(userData, 'linux');
  const places = JSON.parse(readFileSync(file, 'utf8')).browser.app_window_placement;
  expect(places).toEqual(place ? { 'quillora.localhost_/.window/1': place } : {});
});
