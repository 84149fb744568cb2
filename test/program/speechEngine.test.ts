/*
 * Runs dictation from a window's speech interface to the recognised text, with small models
 * written for the test and a fake platform in place of real windows. withModels prepares the
 * program and its model folder, viewer opens a window that collects its events, and dictate sends
 * one phrase through start, audio and stop. The later tests cover damaged models and the download,
 * where a local server stands in for the place of publication.
 */
import { existsSync, readdirSync, symlinkSync } from 'node:fs';
import { totalmem } from 'node:os';
import { join, resolve } from 'node:path';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { downloadChecked } from '../../src/services/main/download.ts';
import { openFakePage } from '../fakePage.ts';
import type { FakeWindow } from '../fakePlatform.ts';
import { localServer } from '../localServer.ts';
import { openProgramRig, testFolder } from '../programRig.ts';
import { publishModel } from '../speech/publishModel.ts';
import { firstModel, type ModelFiles, secondModel, spokenPhrase, writeModel } from '../speech/toneModels.ts';

// The memory size is fixed at 16 GB so that the results do not depend on the machine; the rest of
// node:os stays real.
vi.mock('node:os', async (original) => ({ ...(await original()), totalmem: vi.fn(() => 16e9) }));

const PHRASE = 'печень не увеличена';

/**
 * Starts a program in a folder of its own with none, one or two models in place, and quits it when
 * the test ends. Tests may write further models into the returned folder while it runs.
 */
function withModels(first?: ModelFiles, second?: ModelFiles) {
  const root = testFolder();
  // The program finds its resources in the built dist folder, which must exist. The junction type
  // matters on Windows, where it links a folder without special rights.
  symlinkSync(resolve('dist'), join(root, 'resources'), 'junction');
  const rig = openProgramRig({ root, installed: false });
  const models = join(rig.platform.paths.userData, 'speech');
  if (first) writeModel(join(models, 'ru-1'), first);
  if (second) writeModel(join(models, 'ru-2'), second);
  onTestFinished(() => rig.platform.quit());

  function viewer() {
    const window = rig.program.windows.createViewer() as FakeWindow;
    const { speech } = openFakePage(window).api;
    window.finishLoading();
    // Texts and endings go into one list, so that a test can check their order as well.
    const events: unknown[] = [];
    for (const on of [speech.onText, speech.onEnded]) on((value) => events.push(value));
    /** The phrase is still under way at the stop. */
    async function dictate() {
      expect(await speech.start('1.2.3')).toEqual({ ok: true });
      speech.audio(spokenPhrase(0.5, 0.1));
      return speech.stop();
    }
    return { window, speech, events, dictate };
  }
  return { ...rig, models, viewer };
}

// The relay variable set by one test must not change what stop answers in the next.
afterEach(() => vi.unstubAllEnvs());

test('the last phrase arrives before the stop is answered; a second model joins at the next start', async () => {
  const { viewer, models } = withModels(firstModel());
  const { dictate, events } = viewer();
  expect(await dictate()).toBe(true);
  writeModel(join(models, 'ru-2'), secondModel(['почка', 'не', 'увеличена']));
  await dictate();
  // With one model alt repeats the text and third is empty. The second model, written while the
  // program runs, gives its own reading as alt at the next start.
  expect(events).toEqual([
    { text: PHRASE, alt: PHRASE, third: '' },
    { text: PHRASE, alt: 'почка не увеличена', third: PHRASE },
  ]);
});

test('a second window takes the microphone over, and the first is told after its last phrase', async () => {
  const { viewer, program } = withModels(firstModel());
  const [one, other] = [viewer(), viewer()];
  // Answers for both windows at once, first one and then other.
  const mayOpen = (type: string) =>
    [one, other].map(({ window }) => program.report.micAllowed(window, 'media', { mediaTypes: [type] }));
  await one.speech.start('1');
  expect([mayOpen('audio'), mayOpen('video')]).toEqual([
    [true, false],
    [false, false],
  ]);
  one.speech.audio(spokenPhrase(0.5, 0.1));
  await other.speech.start('2');
  // The start of the other window finishes the open phrase first, so its text comes before the
  // notice.
  expect(one.events).toEqual([expect.objectContaining({ text: PHRASE }), 'replaced']);
  // Sound and a stop from the replaced window come too late: they add no event to it and do not
  // take the microphone from the other.
  one.speech.audio(spokenPhrase());
  await one.speech.stop();
  expect(mayOpen('audio')).toEqual([false, true]);

  // What a closed window was saying must not reach the next one.
  other.speech.audio(spokenPhrase(0.5, 0.1));
  // The sound is sent without waiting for an answer, so this awaited call lets it arrive before
  // the window is destroyed.
  await other.speech.state();
  other.window.destroy();
  await one.speech.start('1');
  await one.speech.stop();
  // The first window still has its two events from before, so the unfinished phrase went nowhere.
  expect([one.events.length, other.events]).toEqual([2, []]);
});

// The stop answers 1 when the sound is kept for the relay and true when it is not, as with a
// spoken name.
test.each([
  [['печень', 'не', 'увеличена'], 1],
  [['пациентка', 'Иванова', 'Мария'], true],
])('for the relay the sound of %j is kept only without personal data', async (words, kept) => {
  vi.stubEnv('OSTV_RELAY_URL', 'http://127.0.0.1:9/');
  expect(await withModels(firstModel(words)).viewer().dictate()).toBe(kept);
});

test.each(['tokens.txt', 'model.int8.onnx', 'silero_vad.onnx'])(
  'a damaged %s is an error until it is mended',
  async (file) => {
    const { viewer, models } = withModels({ ...firstModel(), [file]: 'a b c d' });
    const { speech, dictate, events } = viewer();
    expect(await speech.start('')).toEqual({ error: 'engine', detail: expect.stringMatching(/\w/) });
    // The files are mended under the running program, and the same window can then dictate, so the
    // failure is not remembered.
    writeModel(join(models, 'ru-1'), firstModel());
    await dictate();
    expect(events).toHaveLength(1);
  },
);

test('the first model works alone beside a damaged second one', async () => {
  const { dictate, events } = withModels(firstModel(), { ...secondModel(), 'tokens.txt': 'a b c d' }).viewer();
  await dictate();
  expect(events).toEqual([{ text: PHRASE, alt: PHRASE, third: '' }]);
});

test('a published model is downloaded once', async () => {
  const { speech, dictate } = withModels().viewer();
  expect([await speech.start(''), await speech.get()]).toEqual([{ error: 'no-model' }, { error: 'unpublished' }]);
  const { received, size } = await publishModel(firstModel());
  const progress = vi.fn();
  speech.onProgress(progress);
  // Of two requests at the same time the first does the download, and the second gets null.
  expect(await Promise.all([speech.get(), speech.get()])).toEqual([{ ok: true }, null]);
  expect(progress).toHaveBeenLastCalledWith({ done: size, total: size, unpack: true });
  await speech.get();
  // The list must match in length too, so the later get has sent no second request.
  expect(received).toMatchObject([{ path: '/speech/quillora-speech-ru-1.zip' }]);
  await dictate();
  // The smaller memory holds for one reading, so it is set just before the call that should be
  // refused.
  vi.mocked(totalmem).mockReturnValueOnce(7.5e9);
  expect(await speech.get(true)).toEqual({ error: 'unsupported' });
});

test.each([
  ['bad archive checksum', firstModel(), { digestOf: 'another file' }],
  ['bad archive size', firstModel(), { extra: '!' }],
  ['bad archive', { 'tokens.txt': '' }, {}],
])('"%s" leaves nothing behind', async (error, files, damage) => {
  const { viewer, models } = withModels();
  await publishModel(files, damage);
  expect(await viewer().speech.get()).toEqual({ error });
  // Reading the folder would throw if it were missing, so it exists and holds neither an archive
  // nor unpacked files.
  expect(readdirSync(models)).toEqual([]);
});

test('a stalled download ends', async () => {
  // The answer is begun and never ended, so the 200 ms limit without new data has to break it off.
  const { url } = await localServer((_request, response) => response.write('the first bytes'));
  const target = join(testFolder(), 'model.zip');
  await expect(downloadChecked({ url, sha256: '' }, target, { stallMs: 200 })).rejects.toThrow('download stalled');
  expect(existsSync(`${target}.part`)).toBe(false);
});
