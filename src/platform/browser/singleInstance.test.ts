/*
 * Makes several claims within one process, with a new temporary folder for each test. A claim made
 * while another holds the place must give null, and its arguments must reach the holder's
 * callback. Each server is closed before the place is claimed anew, since an open one would go on
 * answering.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { claimSingleInstance } from './singleInstance.ts';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'quillora-instance-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

// The path of a socket may be no longer than some hundred characters.
test.each(['profile', 'a'.repeat(120)])('a second start hands its arguments over and learns so: %s', async (name) => {
  const heard: string[][] = [];
  const userData = join(folder, name);
  const first = await claimSingleInstance(userData, [], (args) => heard.push(args));
  expect(first).not.toBeNull();

  // JSON escapes the newline inside the argument, so only the one at the end closes the message.
  const args = ['/снимки/Иванов\nИван', '--flag'];
  expect(await claimSingleInstance(userData, args, () => {})).toBeNull();
  expect(heard).toEqual([args]);

  first!.close();
  const next = await claimSingleInstance(userData, [], () => {});
  expect(next).not.toBeNull();
  next!.close();
});

test('of several starts at once exactly one takes the place that a crashed copy left', async () => {
  const heard: string[][] = [];
  for (let round = 0; round < 6; round++) {
    // A plain file at the socket's path blocks listening and answers nobody, like a dead socket.
    writeFileSync(join(folder, 'running'), '');
    const starts = [0, 0, 1, 1, 2, 3].map(async (ms) => {
      await new Promise((resolve) => setTimeout(resolve, ms));
      return claimSingleInstance(folder, [], (args) => heard.push(args));
    });
    const servers = (await Promise.all(starts)).filter((server) => server !== null);
    // Emptying the list lets each round count its own five handovers.
    expect([servers.length, heard.splice(0).length]).toEqual([1, 5]);
    await new Promise((resolve) => servers[0]!.close(resolve));
  }
});
