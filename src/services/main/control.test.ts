/*
 * Checks how the maker's control file decides whether a copy may run. The table feeds raw files
 * straight to statusOf, while the other tests open whole service rigs against a local maker whose
 * mutable reply sets the next answer. Rigs opened on one root share its user-data folder, which is
 * how a restart is played.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { localMaker, NO_NETWORK, openServicesRig } from '../../../test/servicesRig.ts';
import { statusOf } from './control.ts';
import { movedAddress } from './maker.ts';

const INSTALL = '0123456789abcdef';

// INSTALL begins with 012345, so that prefix blocks and the five-character one is dropped. In the
// long list 500 fillers use up the quota, and the matching prefix in place 501 is cut off. A
// lowest version may be a number, but '2' has no second part and 'v2.0' has a letter, so both
// count as absent. Without an id the shortened message serves as its own id.
test.each([
  [
    { block: true, minVersion: '9.0' },
    { state: 'blocked', installId: '01234567' },
  ],
  [{ block: 'true' }, { state: 'ok' }],
  [
    { blockInstalls: ['012345'], blockText: 'Стоп' },
    { state: 'blocked', text: 'Стоп' },
  ],
  [{ blockInstalls: ['01234', 12345678, '123456'] }, { state: 'ok' }],
  [{ blockInstalls: [...Array(500).fill('ffffff'), '012345'] }, { state: 'ok' }],
  [{ minVersion: 1.11 }, { state: 'update', min: '1.11', version: '1.10.9' }],
  [{ minVersion: '1.10.9' }, { state: 'ok' }],
  [{ minVersion: 'v2.0' }, { state: 'ok' }],
  [{ minVersion: '2' }, { state: 'ok' }],
  [{ message: 'я'.repeat(700) }, { message: 'я'.repeat(600), messageId: 'я'.repeat(600) }],
  [{ message: 'a', messageId: 'b'.repeat(50) }, { messageId: 'b'.repeat(40) }],
])('control file %#', (file, status) => {
  expect(statusOf(file, INSTALL, '1.10.9')).toMatchObject(status);
});

test('a switch-off holds through every answer that is no decision, and through a restart, until a 404', async () => {
  const { reply } = await localMaker();
  const { program, api, root } = openServicesRig();
  const told: string[] = [];
  api.control.onStatus(({ state }) => told.push(state));
  const answers = [
    [200, '{"block":true}'],
    [200, '{"block":true}'],
    [500, '{}'],
    [200, '<html>'],
    [200, 'null'],
    [200, '[]'],
    [200, '7'],
    [NO_NETWORK, ''],
  ];
  // The first answer blocks. The second repeats it without a new broadcast, and the rest give no
  // rules, so the block stays and the listener has heard one word by the end.
  for (const [status, body] of answers) {
    Object.assign(reply, { status, body });
    await program.services.checkControl();
    expect(await api.control.status(), `${status} ${body}`).toMatchObject({ state: 'blocked' });
  }
  expect(told).toEqual(['blocked']);

  // The second rig has asked the maker nothing yet; it is blocked by the copy that the first one
  // saved. A 404 counts as an empty file, which is saved in turn and frees the third rig.
  const next = openServicesRig({ root }).program.services;
  expect(next.controlStatus().state).toBe('blocked');
  reply.status = 404;
  await next.checkControl();
  expect(openServicesRig({ root }).program.services.controlStatus().state).toBe('ok');
});

test("a packaged copy follows its saved rules, one in the repository's folder does not", () => {
  const { root, platform } = openServicesRig();
  writeFileSync(join(platform.paths.userData, 'control.json'), '{"block":true}');
  // Saved rules are read once, when the services are created, so each look needs a new rig.
  const state = () => openServicesRig({ root, installed: true }).program.services.controlStatus().state;
  expect(state()).toBe('blocked');
  mkdirSync(join(root, 'scripts'));
  writeFileSync(join(root, 'scripts/start.mjs'), '');
  expect(state()).toBe('ok');
});

test.each([
  ['https://maker.test/area', true],
  ['http://localhost:8080', true],
  ['http://127.0.0.1/area/', true],
  ['http://maker.test/', false],
  ['http://localhost.maker.test/', false],
  ['http://127.0.0.1:80@maker.test/', false],
  ['file:///tmp/', false],
])('a variable may move a service to %s: %s', (address, taken) => {
  vi.stubEnv('OSTV_UPDATE_URL', address);
  onTestFinished(() => void vi.unstubAllEnvs());
  expect(movedAddress('OSTV_UPDATE_URL')).toBe(taken ? address : undefined);
});

test('a compulsory update without network ends in words, after one look', async () => {
  const { reply, received } = await localMaker();
  reply.status = NO_NETWORK;
  const { api } = openServicesRig({ system: 'darwin' });
  await api.control.update();
  expect(await api.update.status()).toMatchObject({ state: 'error', stage: 'check', offline: true });
  // The failed check leaves the state 'error', so the handler does not begin the update, which
  // would ask for the manifest again.
  expect(received.filter(({ path }) => path.includes('update-v1'))).toHaveLength(1);
});
