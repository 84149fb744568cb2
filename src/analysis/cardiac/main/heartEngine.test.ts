/*
 * Tests the heart model's download and helper process, and the store of results, through the same
 * page interface that the windows use. The pack tests serve a zip from a local server and run its
 * helper as a real child process, so crashes, refusals and hangs actually occur. The store tests
 * work on the program's user data folder and check the files left there as well as the answers.
 * Environment stubs and published digests are shared by the whole process, so `withPublishedPack`
 * undoes them after each test.
 */
import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { openFakePage } from '../../../../test/fakePage.ts';
import type { FakeWindow } from '../../../../test/fakePlatform.ts';
import { openProgramRig, testFolder } from '../../../../test/programRig.ts';
import { writeZip } from '../../../../test/zips.ts';
import { PUBLISHED_DIGESTS } from '../../../services/main/maker.ts';
import { platformWord } from '../../modelPacks/main/packFolder.ts';

/** Labels each sample by its value; a first value of 9 kills it, 8 makes it refuse, and 7 hangs it. */
const HELPER = `
let input = Buffer.alloc(0);
process.stdout.write('loading the model\\n{"ready":');
setImmediate(() => process.stdout.write('true}\\n'));
process.stdin.on('data', (chunk) => {
  input = Buffer.concat([input, chunk]);
  while (input.length >= 4) {
    const start = input.readUInt32LE(0) + 8;
    const end = start + input.readUInt32LE(start - 4);
    const { id } = JSON.parse(input.subarray(4, start - 4));
    const values = new Float32Array(new Uint8Array(input.subarray(start, end)).buffer);
    input = input.subarray(end);
    if (values[0] === 9) process.exit(1);
    if (values[0] === 7) for (;;);
    const labels = Buffer.from(Uint8Array.from(values)).toString('base64');
    console.log(JSON.stringify(values[0] === 8 ? { id, ok: false, error: 'no memory' } : { id, ok: true, labels, ms: 5 }));
  }
});`;

/** The program with a maker that has published a heart pack. */
async function withPublishedPack({ tampered = false, status = 200 } = {}) {
  // The `node` entry is a shell script that passes its arguments to the Node running the tests, so
  // the unpacked helper needs no binary of its own.
  const files = { node: `#!/bin/sh\nexec "${process.execPath}" "$@"\n`, 'helper.js': HELPER, 'vurare-sax.onnx': '' };
  const archive = readFileSync(await writeZip(join(testFolder(), 'pack.zip'), files));
  const asked: string[] = [];
  const server = createServer((request, response) => {
    asked.push(request.url!);
    response.statusCode = status;
    response.end(archive);
  });
  // Port 0 lets the system pick a free port, so the address can be read only after listening has
  // begun.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  vi.stubEnv('OSTV_VURARE_URL', `http://127.0.0.1:${(server.address() as AddressInfo).port}/`);
  const rig = openProgramRig({ system: 'linux', installed: false });
  const name = `quillora-cardio-${platformWord('linux')}-2.zip`;
  // The digest is entered under the exact file name that will be requested. In the tampered case
  // it is the digest of other bytes, so the served archive cannot match.
  PUBLISHED_DIGESTS[name] = createHash('sha256')
    .update(tampered ? 'another file' : archive)
    .digest('hex');
  // `PUBLISHED_DIGESTS` is the program's own table, so an entry left in it would make a pack look
  // published to later tests. Quitting also stops a helper that is still running.
  onTestFinished(() => {
    rig.platform.quit();
    delete PUBLISHED_DIGESTS[name];
    vi.unstubAllEnvs();
    server.close();
  });
  return { ...rig, asked, name, size: archive.length, packs: join(rig.platform.paths.userData, 'vurare') };
}

// The pack's `node` is a shell script, which Windows cannot run.
describe.skipIf(process.platform === 'win32')('the heart pack', () => {
  test('is downloaded once, and its helper answers, refuses, dies and starts again', async () => {
    const { api, asked, name, size, packs } = await withPublishedPack();
    const progress = vi.fn();
    api.vurare.onProgress(progress);
    expect(await api.vurare.status()).toMatchObject({ installed: false });
    // Two downloads started together and a third afterwards all succeed, yet the server must see
    // one request. The one folder left is named after the number at the end of the archive name.
    expect(await Promise.all([api.vurare.download(), api.vurare.download()])).toEqual([true, true]);
    expect(await api.vurare.download()).toBe(true);
    expect([asked, readdirSync(packs)]).toEqual([[`/${name}`], ['2']]);
    expect(progress).toHaveBeenLastCalledWith({ done: size, total: size });

    const segment = (...values: number[]) => api.vurare.segment(Float32Array.from(values), [1, values.length]);
    // The helper copies each sample into a label byte, so the samples 3, 0, 2 must come back as
    // the labels 3, 0, 2.
    const labelled = { labels: Uint8Array.of(3, 0, 2), ms: 5 };
    const closed = { error: 'Помощник кардиоанализа закрылся' };
    expect(await Promise.all([segment(3, 0, 2), segment(8)])).toEqual([labelled, { error: 'no memory' }]);
    // The 9 makes the process exit, so the request waiting behind it fails with the same message.
    // The next request must start a new process by itself.
    expect(await Promise.all([segment(9), segment(1)])).toEqual([closed, closed]);
    expect(await segment(3, 0, 2)).toEqual(labelled);
    // A shape of 2 × 2 needs four samples and only three are given, so the handler answers before
    // any helper is asked.
    expect(await api.vurare.segment(new Float32Array(3), [2, 2])).toEqual({ error: 'bad input' });

    // The helper loops forever on a 7 and cannot read a message, so the cancel has to end the
    // process. It answers true because this window is the only one waiting.
    const cancelled = segment(7);
    expect(await api.vurare.cancel()).toBe(true);
    expect(await cancelled).toEqual({ error: 'stopped' });
    // Only the timeouts are faked; the pipes to the child process must go on working in real time.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const hanging = segment(7);
    // The request sets its timer some time after the call. Moving the clock before that would fire
    // nothing, and the request would stay open.
    await vi.waitUntil(() => vi.getTimerCount() > 0);
    await vi.advanceTimersByTimeAsync(10 * 60_000);
    vi.useRealTimers();
    expect(await hanging).toEqual({ error: 'Помощник не отвечает' });
    expect(await segment(3, 0, 2)).toEqual(labelled);
  });

  test.each([
    [{ tampered: true }, 'wrong digest'],
    [{ status: 404 }, 'HTTP 404'],
  ])('leaves nothing behind when %j', async (server, error) => {
    const { api, packs } = await withPublishedPack(server);
    expect(await api.vurare.download()).toEqual({ error });
    // Listing the folder would throw if it did not exist, so this checks that the folder is there
    // and that no partial archive or unpacked files remain in it.
    expect(readdirSync(packs)).toEqual([]);
  });

  // A folder named by the variable belongs to the user. The download must answer false, send no
  // request and leave the file in it untouched.
  test('never replaces a folder that a variable names', async () => {
    const { api, asked } = await withPublishedPack();
    const own = testFolder();
    writeFileSync(join(own, 'thesis.txt'), 'years of work');
    vi.stubEnv('OSTV_VURARE_DIR', own);
    expect(await api.vurare.download()).toBe(false);
    expect([asked, readdirSync(own)]).toEqual([[], ['thesis.txt']]);
  });
});

describe('the results store', () => {
  function openStore() {
    const { api, platform } = openProgramRig();
    const folder = (name: string) => join(platform.paths.userData, name);
    // A record's file is named by the SHA-1 of its key, which lets a test damage the file
    // directly.
    const file = join(folder('vurare-results'), `${createHash('sha1').update('k').digest('hex')}.json`);
    // The history folder may not exist until something has been kept, and that counts as an empty
    // history.
    const history = () => (existsSync(folder('vurare-history')) ? readdirSync(folder('vurare-history')) : []);
    return { store: api.vurare, file, history };
  }

  test('gives back the last of two saves, with its grids', async () => {
    const { store, history } = openStore();
    expect(await store.load('k')).toBeNull();
    // `nz` appears both as a field and inside the grid, so a mixture of the two saves would not
    // equal either record.
    const record = (nz: number) => ({ preprocessing: 'a', nz, labels: [Uint8Array.of(0, 3, nz), null] });
    expect(await Promise.all([store.save('k', record(1)), store.save('k', record(2))])).toEqual([true, true]);
    expect(await store.load('k')).toEqual({ ...record(2), key: 'k', saved: expect.any(Number) });
    expect(history()).toEqual([]);
  });

  test.each(['vurare', 'vessels'] as const)('%s: no window writes over what it has not read', async (name) => {
    const { api, program } = openProgramRig();
    // The second page belongs to another window of the same program, so both share one store but
    // each has its own record of what it has read.
    const [one, other] = [api, openFakePage(program.windows.createViewer() as FakeWindow).api].map(
      (page) => page[name],
    );
    const record = (by: string) => ({ by, labels: [], vessels: [] }) as never;
    // Both windows start from the same empty state. After the first one saves twice, the second is
    // out of date and gets 'newer'; loading lets it save, and that in turn makes the first one out
    // of date.
    for (const store of [one!, other!]) await store.load('k');
    expect(await one!.save('k', record('one'))).toBe(true);
    expect(await one!.save('k', record('one again'))).toBe(true);
    expect(await other!.save('k', record('other'))).toBe('newer');
    expect(await other!.load('k')).toMatchObject({ by: 'one again' });
    expect(await other!.save('k', record('other'))).toBe(true);
    expect(await one!.save('k', record('one'))).toBe('newer');
  });

  test('keeps a file of another normalisation, a damaged one, and one that the page could not read', async () => {
    const { store, file, history } = openStore();
    await store.save('k', { preprocessing: 'a', labels: [] });
    await store.save('k', { labels: [] });
    // Replacing a record by one that names no normalisation leaves no copy in the history.
    expect(history()).toHaveLength(0);
    await store.save('k', { preprocessing: 'b', labels: [] });
    // The normalisation is unchanged here, so it is the third argument that makes the store keep
    // the previous file. Together with the change from the save before, that makes two copies.
    await store.save('k', { preprocessing: 'b', labels: [] }, true);
    expect(history()).toHaveLength(2);
    // Cut-off JSON must be reported on loading, and the next save must set the damaged file aside
    // instead of losing it.
    writeFileSync(file, '{"labels": [');
    expect(await store.load('k')).toEqual({ error: 'unreadable' });
    await store.save('k', { preprocessing: 'b', labels: [] });
    expect(history().filter((name) => name.endsWith('-damaged.json'))).toHaveLength(1);
  });
});
