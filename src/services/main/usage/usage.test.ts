/*
 * Checks how usage events are cleaned, queued, uploaded and stored, and which window may ask for
 * consent. All but the first table run against a services rig: a page's api sends events, and
 * queueOf raises the quit notice and reads back the file written by it. Opening a second rig on
 * the same root plays the next start of the program. Event names such as "old" and "new" mark
 * which call a surviving event came from.
 */
import { existsSync, mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { openFakePage } from '../../../../test/fakePage.ts';
import type { FakeWindow } from '../../../../test/fakePlatform.ts';
import { localMaker, NO_NETWORK, openServicesRig } from '../../../../test/servicesRig.ts';
import type { UsageEvent } from '../../../base/records/program.ts';
import { cleanEvents } from './cleanEvent.ts';

const events = (name: string, count: number) => Array.from({ length: count }, (): UsageEvent => [name, 1, 2, 'v']);
const namesOf = (list: UsageEvent[]) => [...new Set(list.map(([name]) => name))];

/** The queue as quitting would keep it, once all notices have arrived. */
async function queueOf({ api, platform }: ReturnType<typeof openServicesRig>): Promise<UsageEvent[]> {
  // The answer to this request comes after the notices sent before it, so the queue is complete
  // when the quit notice is raised.
  await api.usage.info();
  // Saving leaves the queue in memory as it is, so a test may call this again and again. An empty
  // queue leaves no file, which reads as an empty list.
  platform.emit('beforeQuit', { prevent() {} });
  const file = join(platform.paths.userData, 'usage-queue.json');
  return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')) : [];
}

// A name ends before its first part that isn't word-like: "1.2.840" goes, "2x2" stays, and a
// fourth part is cut. With "12" in front nothing is left, so the event is dropped, as is an entry
// that is no array.
test.each([
  [['menu:compare:1.2.840', -5, 'far', 'x'], [['menu:compare', 0, 0, 'b']]],
  [['a:2x2:c:d', 2e8, 1.6, 'v'], [['a:2x2:c', 86_400_000, 2, 'v']]],
  [['menu:Иванов:x'], [['menu', 0, 0, 'b']]],
  [['btn:C\\Users'], [['btn', 0, 0, 'b']]],
  [['12:tool'], []],
  ['tool:wl', []],
])('%j is kept as %j', (entry, kept) => {
  expect(cleanEvents([entry])).toEqual(kept);
});

// Only 429, a server error or no answer at all puts the batch back, ahead of what arrived
// meanwhile.
test.each([
  [200, ['new']],
  [400, ['new']],
  [429, ['old', 'new']],
  [503, ['old', 'new']],
  [NO_NETWORK, ['old', 'new']],
])('after the answer %i the queue holds %j', async (status, left) => {
  const { reply, posted } = await localMaker();
  reply.status = status;
  const rig = openServicesRig();
  await rig.api.usage.set(true);
  // Of the 1000 events 400 are taken, which is a full batch and starts the upload at once. The
  // single "new" one then waits in the queue.
  rig.api.usage.events(events('old', 1000));
  rig.api.usage.events(events('new', 1));
  await vi.waitFor(() => expect(posted('usage')).toHaveLength(1));
  await vi.waitFor(async () => expect(namesOf(await queueOf(rig))).toEqual(left));
  expect(posted('usage')[0]).toEqual({ id: expect.any(String), app: expect.any(Object), events: events('old', 400) });
});

test('nothing is kept before a yes or after a no, even one that cannot be written', async () => {
  const { posted } = await localMaker();
  const rig = openServicesRig();
  const { api, platform } = rig;
  api.usage.events(events('before', 400));
  await api.usage.set(true);
  api.usage.events(events('shared', 3));
  expect(namesOf(await queueOf(rig))).toEqual(['shared']);
  // A folder in the place of the temporary file makes writing the choice fail.
  mkdirSync(join(platform.paths.userData, 'usage.json.tmp'));
  expect(await api.usage.set(false)).toBe(false);
  api.usage.events(events('after', 400));
  // The queue file still held "shared" from the check above, so this also shows that a no removes
  // it from disk.
  expect([await queueOf(rig), posted('usage')]).toEqual([[], []]);
  expect(await openServicesRig({ root: rig.root }).api.usage.info()).toMatchObject({ share: false });
});

test('the newest 2000 events wait for the next start', async () => {
  const rig = openServicesRig();
  await rig.api.usage.set(true);
  // 2400 events meet the limit of 2000, so the 400 oldest, those named "a", fall out.
  for (const name of ['a', 'b', 'c', 'd', 'e', 'f']) rig.api.usage.events(events(name, 400));
  await queueOf(rig);
  expect(namesOf(await queueOf(openServicesRig({ root: rig.root })))).toEqual(['b', 'c', 'd', 'e', 'f']);
});

test('one visible window holds the question until it closes', async () => {
  const { api, database, program } = openServicesRig({ installed: true });
  const viewer = program.windows.createViewer() as FakeWindow;
  const other = openFakePage(viewer).api;
  database.hide();
  viewer.show();
  // The hidden database window is refused, and that refusal must not take the question from the
  // viewer.
  expect([await api.usage.claim(), await other.usage.claim()]).toEqual([false, true]);
  database.show();
  expect(await api.usage.claim()).toBe(false);
  viewer.destroy();
  database.show();
  expect([await api.usage.info(), await api.usage.claim()]).toEqual([{ share: false, ask: true }, true]);
});
