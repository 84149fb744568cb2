/*
 * Drives the demo download from end to end against a local HTTP server that serves a zip holding
 * one made-up DICOM file. The server answers 404 until `isThere` is flipped, so the same rig first
 * sees a failed fetch and then a good one. Progress steps pile up in one array across both
 * attempts, and the last checks look at the study list and the temp folder.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { openDatabaseRig } from '../../../../test/databaseRig.ts';
import { testFolder } from '../../../../test/programRig.ts';
import { writeStudy } from '../../../../test/studies/study.ts';
import { writeZip } from '../../../../test/zips.ts';
import type { DemoProgress } from '../../../base/records/studies.ts';

test('fetches the demo studies once at a time, and leaves nothing behind', async () => {
  const folder = testFolder();
  const { files } = await writeStudy(join(folder, 'made'), { uid: '1.2', series: [{ rows: 4 }] });
  const archive = readFileSync(await writeZip(join(folder, 'demo.zip'), { '1.dcm': readFileSync(files[0]!) }));
  let isThere = false;
  const server = createServer((request, reply) => {
    const found = isThere && request.url === '/down/demo/quillora-demo-1.zip';
    reply.writeHead(found ? 200 : 404, found ? { 'content-length': archive.length } : {}).end(found ? archive : '');
  });
  // Port 0 lets the system pick a free port, so the address can be read only once listening has
  // begun.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => void server.close());
  vi.stubEnv('OSTV_UPDATE_URL', `http://127.0.0.1:${(server.address() as AddressInfo).port}/down`);
  onTestFinished(() => void vi.unstubAllEnvs());

  const { api, platform } = await openDatabaseRig();
  const progress: DemoProgress[] = [];
  api.demo.onProgress((step) => progress.push(step));
  expect(await api.demo.get()).toEqual({ error: 'HTTP 404' });
  isThere = true;
  // Both calls are under way together: the first takes the turn and the second gets null instead
  // of waiting.
  expect(await Promise.all([api.demo.get(), api.demo.get()])).toEqual([{ studies: ['1.2'] }, null]);
  const total = archive.length;
  // Steps in between depend on timing, so only the first and the last are compared.
  expect([progress[0], progress.at(-1)]).toEqual([
    { done: expect.any(Number), total },
    { done: total, total, unpack: true },
  ]);
  expect(await api.db.list()).toHaveLength(1);
  expect(readdirSync(platform.paths.temp)).toEqual([]);
});
