/*
 * Runs `openProfile` on folders prepared by hand, then checks the preferences it wrote or the
 * folder it chose. The first two tests concern the place of the first window, the last one whether
 * a profile counts as in use.
 */
import { mkdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:net';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { testFolder } from '../../../test/programRig.ts';
import { openProfile } from './profile.ts';

const area = { work_area_left: 0, work_area_top: 0, work_area_right: 1920, work_area_bottom: 1080 };

// With left at 300 the right side comes to 300 + 1400 = 1700, within 1920; with 700 it would be
// 2100, so no place is kept. The bottom is 90 + 880 = 970 in the first case.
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
  // The nested entry must be gone: the placements are replaced as a whole, under the undivided
  // name.
  expect(places).toEqual(place ? { 'quillora.localhost_/.window/1': place } : {});
});

test('the frame that the desktop puts around the first window does not move it with every start', async () => {
  const userData = testFolder();
  const file = join(userData, 'browser/Default/Preferences');
  mkdirSync(join(userData, 'browser/Default'), { recursive: true });
  const asked = { left: 100, top: 90, right: 1500, bottom: 970, maximized: false, ...area };
  // The frame lies 1 pixel left of the place asked for and 20 above it, within the 12 and 48 that
  // count as a frame, so the asked place wins.
  const framed = { ...asked, left: 99, top: 70, right: 1499, bottom: 950 };
  const places = { 'quillora.localhost_/.window/1': asked, quillora: { 'localhost_/': { 'window/1': framed } } };
  writeFileSync(file, JSON.stringify({ browser: { app_window_placement: places } }));

  await openProfile(userData, 'linux');
  const kept = JSON.parse(readFileSync(file, 'utf8')).browser.app_window_placement;
  expect(kept).toEqual({ 'quillora.localhost_/.window/1': asked });
});

// Windows has neither of these links.
test.skipIf(process.platform === 'win32')(
  'the profile of a browser that runs is left alone, that of one that crashed is taken again',
  async () => {
    const userData = testFolder();
    const socket = join(userData, 'socket');
    mkdirSync(join(userData, 'browser'));
    symlinkSync(socket, join(userData, 'browser/SingletonSocket'));
    // After the computer was started anew, some other program has the number of the process.
    symlinkSync(`computer-${process.pid}`, join(userData, 'browser/SingletonLock'));
    // Nothing listens on the socket yet, so the profile is free; the process number in the lock
    // plays no part.
    expect((await openProfile(userData, 'linux')).folder).toBe(join(userData, 'browser'));

    const browser = createServer().listen(socket);
    // This call takes about three seconds, as it waits for a closing browser before it turns to a
    // temporary folder.
    const { folder } = await openProfile(userData, 'linux');
    browser.close();
    // That folder lies outside the test's own, so it is removed here.
    rmSync(folder, { recursive: true });
    expect(folder).not.toContain(userData);
  },
);
