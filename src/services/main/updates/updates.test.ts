/*
 * Takes updates all the way from the check to the installation, with a local server as the
 * download area. Around the real state machine, deliveries and manifest reading, openUpdates puts
 * fakes for the system's tools, the installer client and the system version. A test changes what
 * the area answers, drives check, begin or install, and compares the states, reports, requests and
 * files that result. The steps of a test build on each other, since each goes on from the state
 * that the last one left.
 */
import { readdirSync, readFileSync, renameSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { describe, expect, test, vi } from 'vitest';
import { localServer } from '../../../../test/localServer.ts';
import { testFolder } from '../../../../test/programRig.ts';
import { ARTIFACT, manifestOf, PUBLIC_PEM, signed } from '../../../../test/releases.ts';
import type { UpdateState } from '../../../base/records/program.ts';
import { updateFailureCode } from '../support/failureCode.ts';
import { createMacDelivery } from './macDelivery.ts';
import { readManifest } from './manifest.ts';
import { createUpdates, type Updates } from './updates.ts';
import { createWindowsDelivery } from './windowsDelivery.ts';

type System = 'darwin' | 'win32';
const REDIRECT = 302;
/** What a hotel's network answers before the login. */
const PAGE = Buffer.from('<html>');
/**
 * As long as the real artifact, so that the size is right and the digest has to tell the
 * difference.
 */
const CHANGED = Buffer.concat([Buffer.from('R'), ARTIFACT.subarray(1)]);

/** Version 1.0.0 on one of the systems, with a download area whose answers a test may change. */
async function openUpdates(system: System, arch = system === 'darwin' ? 'arm64' : 'x64') {
  // Read anew at each request, so a test can change an answer between two steps. A number is sent
  // as a bare status code.
  const area: { manifest: object | number; artifact: Buffer | number } = {
    manifest: signed(manifestOf()),
    artifact: ARTIFACT,
  };
  const server = await localServer(({ path }, response) => {
    // The right bytes lie behind the redirect: a download that followed it would succeed, and the
    // test of refusals would notice.
    if (path === '/elsewhere') return response.end(ARTIFACT);
    const answer = path.includes('.json') ? area.manifest : area.artifact;
    if (typeof answer === 'number') return response.writeHead(answer, { location: '/elsewhere' }).end();
    if (answer === PAGE) response.setHeader('content-type', 'text/html; charset=utf-8');
    return response.end(Buffer.isBuffer(answer) ? answer : JSON.stringify(answer));
  });
  const temp = testFolder();
  // Both lie below what the manifest for a newer system asks for, macOS 15 and Windows 10.0.22000.
  const systemVersion = async () => (system === 'darwin' ? '14.2' : '10.0.19045');
  const here = { downloads: server.url, temp, version: '1.0.0', arch, systemVersion };
  const run = vi.fn(async (_tool: string, _args: string[]) => {});
  // Stands in for the exit of the process: quit runs the handler that the delivery has left here.
  // On macOS nobody registers one, and quit does nothing.
  let atExit = () => {};
  const client = {
    pendingFolder: join(temp, 'pending'),
    launch: vi.fn((_installer: string, _options: object) => {}),
    onQuit(handler: () => void) {
      atExit = handler;
    },
    quit: vi.fn(() => atExit()),
  };
  const onInstallFailure = (error: unknown) => updates.installFailed(error);
  const told: UpdateState[] = [];
  const reports: string[] = [];
  const updates: Updates = createUpdates({
    delivery:
      system === 'darwin'
        ? createMacDelivery({ ...here, run })
        : createWindowsDelivery({ ...here, client, installId: async () => 'one', onInstallFailure }),
    readManifest: () => readManifest(server.url, PUBLIC_PEM),
    announce: (state) => told.push(state),
    report: (stage, error) => reports.push(`${stage} ${updateFailureCode(error)}`),
  });
  // Counts each request that isn't for a manifest, so a redirect that was followed to /elsewhere
  // would show up too.
  const downloads = () => server.received.filter(({ path }) => !path.includes('.json')).length;
  const update = () => updates.check().then(updates.begin);
  return { area, temp, run, client, updates, told, reports, downloads, update };
}

describe.each<System>(['darwin', 'win32'])('on %s', (system) => {
  test.each([
    ['a changed byte', CHANGED],
    ['more bytes than announced', Buffer.concat([ARTIFACT, ARTIFACT])],
    ['too few bytes', ARTIFACT.subarray(1)],
    ['a redirect', REDIRECT],
  ])('an artifact with %s is refused and leaves no file; the next try succeeds', async (_, artifact) => {
    const { area, temp, run, client, updates, reports, update } = await openUpdates(system);
    area.artifact = artifact;
    await update();
    expect(updates.status()).toMatchObject({ state: 'error', stage: 'download', version: '2.0.0' });
    client.quit();
    // No folder is left, nothing was quarantined, opened or launched, and the failure was reported
    // once.
    expect([readdirSync(temp), run.mock.calls, client.launch.mock.calls, reports.length]).toEqual([[], [], [], 1]);
    area.artifact = ARTIFACT;
    // From this error a manual delivery downloads at once, while the other kind reads the manifest
    // again first.
    await updates.begin();
    expect(updates.status()).toMatchObject({ state: 'ready', percent: 100 });
  });

  const { payload, signature } = signed(manifestOf());
  // The last two columns are the states after a check by the timer and after one by the doctor.
  // They differ where the server could not be reached properly: the timer keeps silent then, but a
  // manifest that fails its verification shows an error in both. The long envelope has a genuine
  // signature and is refused for its size alone, above 32,768 bytes.
  test.each([
    ['changed by a blank', { payload: `${payload} `, signature }, 'error', 'error'],
    ['too long', { payload, signature, more: 'x'.repeat(33_000) }, 'error', 'error'],
    ['of an older version', signed(manifestOf('0.9.0')), 'none', 'none'],
    ['of this version', signed(manifestOf('1.0.0')), 'none', 'none'],
    [
      'for a newer system',
      signed(manifestOf('2.0.0', { minimumMacOS: '15', minimumWindows: '10.0.22000' })),
      'none',
      'none',
    ],
    ['behind a redirect', REDIRECT, 'none', 'error'],
    ['on a failing server', 503, 'none', 'error'],
    ['in whose place a page comes', PAGE, 'none', 'error'],
  ])('a manifest %s takes the offer back', async (_, manifest, byTimer, byDoctor) => {
    const { area, updates, downloads } = await openUpdates(system);
    await updates.check();
    expect(updates.status().state).toBe('available');
    area.manifest = manifest;
    await updates.check();
    expect(updates.status().state).toBe(byTimer);
    await updates.check(true);
    // After a failed check this looks once more and fails again; in the state "none" it does
    // nothing. Neither way leads to a download.
    await updates.begin();
    expect([updates.status().state, downloads()]).toEqual([byDoctor, 0]);
  });

  test('two windows that press at once start one download, which counts to 99 at most', async () => {
    const { updates, told, downloads } = await openUpdates(system);
    // Both calls of begin wait for the running check. The first to go on sets "downloading" before
    // it waits for anything, so the second finds neither an offer nor an error and returns.
    await Promise.all([updates.check(), updates.begin(), updates.begin()]);
    const percents = told.filter(({ state }) => state === 'downloading').map(({ percent }) => percent);
    expect([downloads(), percents[0], percents.at(-1), updates.status().state]).toEqual([1, 0, 99, 'ready']);
  });
});

test('only a server that was asked makes this the latest version', async () => {
  const { area, updates } = await openUpdates('darwin');
  area.manifest = 503;
  await updates.check();
  // A failed check that nobody asked for leaves the state as it was, without the claim to be the
  // latest.
  expect(updates.status()).toEqual({ state: 'none' });
  area.manifest = signed(manifestOf('1.0.0'));
  await updates.check(true);
  expect(updates.status()).toEqual({ state: 'none', latest: true });
});

test('a disk image is quarantined and opened, and downloaded again only when it no longer verifies', async () => {
  const { run, temp, updates, downloads, update } = await openUpdates('darwin');
  await update();
  // The last call opened the image, and its first argument is the path. Quarantine must have come
  // before it, on the same file.
  const image = run.mock.lastCall![1][0]!;
  expect(run.mock.calls).toEqual([
    ['/usr/bin/xattr', ['-w', 'com.apple.quarantine', expect.stringMatching(/^0081;[0-9a-f]+;Quillora;$/), image]],
    ['/usr/bin/open', [expect.stringMatching(/Quillora-update-\w+.Quillora-2\.0\.0\.dmg$/)]],
  ]);
  // Windows has no such permission bits. The mask takes the file type out of the mode.
  if (process.platform !== 'win32') expect(statSync(image).mode & 0o777).toBe(0o600);

  // The image still verifies, so nothing is downloaded or quarantined again, and the next tool to
  // run, and to fail, is the one that opens it.
  run.mockRejectedValueOnce(new Error('no such program'));
  await updates.begin();
  expect([updates.status(), downloads()]).toMatchObject([{ state: 'error', stage: 'open', manual: true }, 1]);

  // The link leads to the right bytes, but lstat looks at the link itself, which is no regular
  // file, so the image counts as lost.
  renameSync(image, `${image}.moved`);
  symlinkSync(`${image}.moved`, image);
  await updates.begin();
  // The second download first cleared the old folder with the link and the moved file, so one
  // folder remains.
  expect([updates.status().state, downloads(), readdirSync(temp).length]).toEqual(['ready', 2, 1]);
});

// The image for Intel is optional in a manifest, so without it there is simply no offer. An error
// after a check that nobody asked for means that the Windows delivery refused with the integrity
// error.
test.each([
  ['darwin', 'x64', 'none'],
  ['win32', 'arm64', 'error'],
] as const)('%s on %s, for which there is no artifact, ends in "%s"', async (system, arch, state) => {
  const { updates } = await openUpdates(system, arch);
  await updates.check();
  expect(updates.status().state).toBe(state);
});

test('a release that is staged reaches only its share of the installations', async () => {
  const { area, updates } = await openUpdates('win32');
  for (const [stagingPercentage, state] of [
    [0, 'none'],
    [100, 'available'],
  ]) {
    // The state "none" doesn't block a further check, so the same installation can be offered the
    // release once its share has grown.
    area.manifest = signed(manifestOf('2.0.0', { stagingPercentage }));
    await updates.check();
    expect(updates.status().state).toBe(state);
  }
});

test.each([
  ['restarting', true],
  ['quitting', false],
])('%s runs a private copy of the installer, and never one that was changed on the disk', async (_, restart) => {
  const { client, temp, updates, reports, downloads, update } = await openUpdates('win32');
  // The two ways to the installer: the button for a restart, or the handler that runs when the
  // program ends.
  const finish = () => (restart ? updates.install() : client.quit());
  await update();
  // Changed after the download was verified and "ready" was announced, so a second look just
  // before the launch has to find it.
  writeFileSync(join(client.pendingFolder, 'Quillora-Setup.exe'), CHANGED);
  finish();
  expect(updates.status()).toMatchObject({ state: 'error', stage: 'download' });
  expect([client.launch.mock.calls, reports, readdirSync(temp)]).toEqual([
    [],
    ['install ERR_UPDATE_INTEGRITY'],
    ['pending'],
  ]);
  // A refused installer must not close the program, or the doctor would be left without it and
  // without the error.
  if (restart) expect(client.quit).not.toHaveBeenCalled();

  // Checks and downloads anew, which replaces the changed file and makes two downloads in all.
  await updates.begin();
  finish();
  const [installer, options] = client.launch.mock.lastCall!;
  // With the waiting file gone, the installer can still be read only if the launch got a copy in a
  // folder of its own, directly below the temporary one.
  rmSync(client.pendingFolder, { recursive: true });
  expect([dirname(dirname(installer)), options, downloads()]).toEqual([temp, { admin: false, restart }, 2]);
  expect(readFileSync(installer).equals(ARTIFACT)).toBe(true);
});
