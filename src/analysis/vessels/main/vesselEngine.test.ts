/*
 * Drives the vessel requests through the api of a fake page, down to the files they leave on disk.
 * The first group downloads a small pack and its add-on from a local server, then lets two windows
 * compete for the one helper. The second saves, loads and lists results in a folder of its own
 * rig. The steps within a test build on each other: a coarse pass, a marker file or a save made
 * earlier decides what the later expectations see.
 */
import { createHash } from 'node:crypto';
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { basename, join } from 'node:path';
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { openFakePage } from '../../../../test/fakePage.ts';
import type { FakeWindow } from '../../../../test/fakePlatform.ts';
import { openProgramRig, testFolder } from '../../../../test/programRig.ts';
import { CHAMBERS_ADD_ON, VESSEL_PACK, writeVesselPack } from '../../../../test/studies/vesselPack.ts';
import { writeZip } from '../../../../test/zips.ts';
import type { VesselModelName, VesselsResult } from '../../../base/records/vessels.ts';
import { PUBLISHED_DIGESTS } from '../../../services/main/maker.ts';
import { platformWord } from '../../modelPacks/main/packFolder.ts';

/**
 * The system is fixed to Linux whatever runs the test. Quitting and clearing the stubbed variables
 * afterwards keeps one test's pack folder or address out of the next.
 */
function openRig() {
  const rig = openProgramRig({ system: 'linux', installed: false });
  onTestFinished(() => {
    rig.platform.quit();
    vi.unstubAllEnvs();
  });
  return rig;
}

type Api = ReturnType<typeof openRig>['api'];
/**
 * Two samples fit the shape 1 × 1 × 2, so a refusal comes from the model or the classes, not from
 * the samples.
 */
const segment = (api: Api, model: VesselModelName, keep = ['heart', 'aorta']) =>
  api.vesselsModel.segment(Int16Array.of(300, 40), [1, 1, 2], model, keep);
const LABELLED = { labels: Uint8Array.of(2, 0), ms: 5 };

describe.skipIf(process.platform === 'win32')('the CT model', () => {
  test('comes with its add-on, the pack first, and counts only with its marks', async () => {
    const { api, platform } = openRig();
    const packs = {
      [`quillora-vessels-${platformWord('linux')}-1.zip`]: VESSEL_PACK,
      'quillora-chambers-1.zip': CHAMBERS_ADD_ON,
    };
    const [published, asked]: [string, string[]] = [testFolder(), []];
    // Serves files by the last part of the path, while `asked` keeps the full paths in their
    // order.
    const server = createServer((request, response) => {
      asked.push(request.url!);
      response.end(readFileSync(join(published, basename(request.url!))));
    });
    // Port 0 lets the system choose a free port, which is known only once the server listens.
    await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
    vi.stubEnv('OSTV_UPDATE_URL', `http://127.0.0.1:${(server.address() as AddressInfo).port}/`);
    // The archives have no published digest yet, so nothing is offered for download.
    expect(await api.vesselsModel.status()).toMatchObject({ installed: false, downloadable: { vessels: false } });
    for (const [name, files] of Object.entries(packs))
      PUBLISHED_DIGESTS[name] = createHash('sha256')
        .update(readFileSync(await writeZip(join(published, name), files)))
        .digest('hex');
    // The digests are a table shared by the module, so the entries added here must go again.
    onTestFinished(() => {
      server.close();
      for (const name of Object.keys(packs)) delete PUBLISHED_DIGESTS[name];
    });

    // The chambers model needs the add-on, which is not there yet.
    expect(await segment(api, 'chambers')).toEqual({ error: 'bad input' });
    expect(await api.vesselsModel.download('heart')).toBe(true);
    // Asking for the heart alone fetches both archives, the pack before the add-on.
    expect(asked).toEqual(Object.keys(packs).map((name) => `/vessels/${name}`));
    expect(await segment(api, 'chambers')).toEqual(LABELLED);
    expect(await segment(api, '3mm', [])).toEqual({ error: 'bad input' });
    // The model files stay; without the pack's mark neither the pack nor the add-on that rests on
    // it counts.
    rmSync(join(platform.paths.userData, 'vessels/1/unpacked.ok'));
    expect(await api.vesselsModel.status()).toMatchObject({ installed: false, heart: false });
  });

  test('serves one window from its first pass to its last', async () => {
    const { api, program, database } = openRig();
    const pack = writeVesselPack(testFolder());
    // A folder named by the variable is external and needs no marks, only the files.
    vi.stubEnv('OSTV_VESSELS_DIR', pack);
    const other = openFakePage(program.windows.createViewer() as FakeWindow).api;
    const BUSY = { error: 'busy' };

    // A coarse pass that succeeds reserves the helper for this window.
    expect(await segment(api, '3mm')).toEqual(LABELLED);
    // Cancel and release from a window that is not the owner change nothing, so the next request
    // is still refused although the helper is idle.
    await other.vesselsModel.cancel();
    await other.vesselsModel.release();
    expect(await segment(other, 'chambers')).toEqual(BUSY);
    // The fine pass ends the reservation, and the other window gets its turn.
    expect(await segment(api, '1.5mm')).toEqual(LABELLED);
    expect(await segment(other, '3mm')).toEqual(LABELLED);
    await other.vesselsModel.release();

    // While this file exists the pass does not finish. The progress call shows that it has really
    // begun before the other window asks.
    writeFileSync(join(pack, 'hold'), '');
    const progress = vi.fn();
    api.vesselsModel.onProgress(progress);
    const held = segment(api, '3mm');
    await vi.waitFor(() => expect(progress).toHaveBeenCalledWith({ step: 1, of: 2 }));
    expect(await segment(other, '3mm')).toEqual(BUSY);
    await api.vesselsModel.cancel();
    expect(await held).toEqual({ error: 'stopped' });
    // Left in place, it would hold up the next request as well.
    rmSync(join(pack, 'hold'));

    expect(await segment(api, '3mm')).toEqual(LABELLED);
    // The reservation from the coarse pass goes with its window, without any release.
    database.destroy();
    expect(await segment(other, 'chambers')).toEqual(LABELLED);
  });
});

describe('the results store', () => {
  const measures = [{ kind: 'aneurysm', value: 45, unit: 'мм' }];
  // The line texts and `pts` are there to be stripped: the history expected below has neither.
  const result = (patient: string, date: string) =>
    ({
      meta: { patient, study: date, date },
      vessels: [{ name: 'Аорта', pts: [], measures: measures.map((one) => ({ ...one, line: 'long' })) }],
    }) as unknown as VesselsResult;

  test("gives back the last save, and the patient's other results, newest first", async () => {
    const { api, platform } = openProgramRig();
    expect(await api.vessels.load('now')).toBeNull();
    const saved = { now: '20250101', undated: '', december: '20231201', january: '20240101' };
    for (const [key, date] of Object.entries(saved)) await api.vessels.save(key, result('7|A', date));
    // Neither of these may turn up in the history of 7|A.
    for (const patient of ['8|B', '']) await api.vessels.save(`of ${patient}`, result(patient, '20240202'));
    writeFileSync(join(platform.paths.userData, 'vessels-results/damaged.json'), '{"meta":');
    // Deliberately not awaited: the load right after it must wait its turn and find the new date.
    void api.vessels.save('now', result('7|A', '20250102'));
    expect(await api.vessels.load('now')).toEqual(result('7|A', '20250102'));
    expect(await api.vessels.history('7|A', 'now')).toEqual(
      ['20240101', '20231201', ''].map((date) => ({
        meta: result('7|A', date).meta,
        vessels: [{ name: 'Аорта', measures }],
      })),
    );
    // An empty patient finds nothing, even though a result with an empty patient was saved above.
    expect(await api.vessels.history('', 'now')).toEqual([]);
  });

  test('refuses what is too long, and fails when it cannot write', async () => {
    const { api, platform } = openProgramRig();
    // The patient alone fills the limit of 30,000,000 characters, and the JSON around it goes
    // beyond.
    expect(await api.vessels.save('k', result('x'.repeat(30_000_000), ''))).toBe(false);
    mkdirSync(platform.paths.userData, { recursive: true });
    // A plain file where the folder should be makes mkdir fail. The save then rejects, unlike the
    // false for a result that is too long.
    writeFileSync(join(platform.paths.userData, 'vessels-results'), '');
    await expect(api.vessels.save('k', result('7|A', ''))).rejects.toThrow();
  });
});
