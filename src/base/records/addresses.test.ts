/*
 * Checks that the support bot's address carries a cleaned version tag, and falls back to the bare
 * address when no valid tag can be made.
 */
import { expect, test } from 'vitest';
import { ADDRESSES, messengerAddress } from './addresses.ts';

const bot = ADDRESSES.messenger;
// The prefix `su1_win32_x64_` takes 14 of 64 characters, which leaves 50 of the 80 nines.
test.each([
  ['linux', 'x64', '1.10.48', `${bot}?start=su1_linux_x64_1_10_48`],
  ['darwin', 'arm64', '1.2.3+build.7', `${bot}?start=su1_darwin_arm64_1_2_3`],
  ['win32', 'x64', '1.2-beta &<', `${bot}?start=su1_win32_x64_1_2-beta`],
  ['win32', 'x64', '9'.repeat(80), `${bot}?start=su1_win32_x64_${'9'.repeat(50)}`],
  ['freebsd', 'x64', '1.0', bot],
  ['linux', 'x86_64', '1.0', bot],
  ['linux', 'a'.repeat(60), '1.0', bot],
  ['linux', 'x64', '+5', bot],
])('on %s %s, version %s is told to the support bot', (system, architecture, version, address) => {
  expect(messengerAddress(system, architecture, version)).toBe(address);
});
