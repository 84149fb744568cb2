/** The long-axis landmark models: their download, and one child process at a time that runs them on a frame. */
import { type ChildProcessByStdio, spawn } from 'node:child_process';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import type { LandmarkAnswer } from '../../../../base/records/cardiac.ts';
import type { ProgramWindow } from '../../../../platform/types.ts';
import { downloadChecked, oneAtATime } from '../../../../services/main/download.ts';
import { makerAddresses, publishedFile } from '../../../../services/main/maker.ts';
import { holdsFiles, packFolder } from '../../../../services/main/modelFolder.ts';
import type { Program } from '../../../../shell/main/program.ts';
import { heartPack } from '../../main/heartPack.ts';
import { CELLS, isModelView, MODEL_FILES } from '../core/landmarkGrid.ts';

type Child = ChildProcessByStdio<Writable, Readable, null>;

const FILES = Object.values(MODEL_FILES);
const RUN_MS = 120_000;
/**
 * Allowed for each file, not for the whole download, since the loop makes a new signal every time.
 */
const TRANSFER_MS = 30 * 60_000;
/**
 * In characters. A sound answer is twelve numbers with their keys, so a child that prints this
 * much is stopped before its output fills the memory.
 */
const LONGEST_OUTPUT = 10_000;

const isList = (value: unknown, length: number, test: (item: unknown) => boolean) =>
  Array.isArray(value) && value.length === length && value.every(test);
const isCell = (value: unknown) => typeof value === 'number' && value >= 0 && value < CELLS;
const isShare = (value: unknown) => typeof value === 'number' && value >= 0 && value <= 1;

/**
 * Gives undefined for broken JSON, a reported error or a wrong shape. Output of `null` ends there
 * too, because taking fields from it throws inside the try.
 */
function parseAnswer(text: string): LandmarkAnswer | undefined {
  try {
    const { points, peaks, ranges, error } = JSON.parse(text);
    const placed = isList(points, 3, (point) => isList(point, 2, isCell));
    const sound = !error && placed && isList(peaks, 3, isShare) && isList(ranges, 3, isShare);
    return sound ? { points, peaks, ranges } : undefined;
  } catch {
    return undefined;
  }
}

/**
 * Settles once, by whichever comes first. After `fail` the kill leads to 'close', which still
 * clears the timer and the window listener; its own reject then has no effect.
 */
function ask(child: Child, input: string, window: ProgramWindow): Promise<LandmarkAnswer> {
  return new Promise((resolve, reject) => {
    function fail(reason: string): void {
      reject(new Error(reason));
      child.kill('SIGKILL');
    }
    const timer = setTimeout(fail, RUN_MS, 'Предпросмотр не завершился вовремя');
    const stopWatching = window.on('closed', () => fail('Окно предпросмотра закрыто'));
    let output = '';
    child.stdout.setEncoding('utf8').on('data', (chunk) => {
      output += chunk;
      if (output.length > LONGEST_OUTPUT) fail('Некорректный ответ модели');
    });
    child.on('error', () => fail('Не удалось запустить модель'));
    // Without a listener, a pipe that breaks while the frame is written would raise an uncaught
    // error in the main process.
    child.stdin.on('error', () => fail('Ошибка передачи снимка'));
    // 'close' comes after the output has ended, so the text is whole here; 'exit' could come
    // earlier.
    child.on('close', (code) => {
      clearTimeout(timer);
      stopWatching();
      // A child ended by a signal has the code null and passes this test, but output that was cut
      // short does not parse and is refused all the same.
      const answer = code ? undefined : parseAnswer(output);
      if (answer) resolve(answer);
      else reject(new Error('Не удалось получить ориентиры'));
    });
    child.stdin.end(input);
  });
}

export function answerLandmarkRequests({ bridge, platform }: Program): void {
  const pack = heartPack(platform);
  const folder = () => packFolder(platform, 'OSTV_LAX_MODELS', 'vurare', 'lax-1');
  const published = (name: string) => publishedFile(makerAddresses().heartModels, `lax-1/${name}`);
  const available = () => holdsFiles(folder().path, FILES) && pack.installed();
  // Files are fetched only into the program's own folder, and only if each has a published source
  // and the pack is there or can be had.
  const downloadable = () =>
    !available() && !folder().external && FILES.every(published) && (pack.installed() || pack.downloadable());
  let running: Child | undefined;

  const download = oneAtATime(async (): Promise<boolean> => {
    // With everything in place `downloadable` is false, so this returns true without asking for
    // the pack.
    if (!downloadable() || !(await pack.download())) return available();
    const { path } = folder();
    await mkdir(path, { recursive: true });
    // Files already there are skipped, so a download that broke off goes on with the missing ones.
    for (const name of FILES)
      if (!holdsFiles(path, [name]))
        await downloadChecked(published(name)!, join(path, name), { signal: AbortSignal.timeout(TRANSFER_MS) });
    return available();
  });

  bridge.handle('laxPreview.status', () => ({ available: available(), downloadable: downloadable() }));
  bridge.handle('laxPreview.download', () => download().catch(() => false));
  bridge.handle('laxPreview.run', async ({ window }, view, samples) => {
    const sound = samples instanceof Float32Array && samples.length === CELLS ** 2 && samples.every(Number.isFinite);
    if (!available() || !isModelView(view) || !sound) throw new Error('Предпросмотр недоступен');
    // Nothing is awaited between this check and the assignment below, so two requests cannot both
    // start a child.
    if (running) throw new Error('Предпросмотр уже выполняется');
    const { executable, folder: cwd } = pack.command();
    running = spawn(executable, [join(platform.paths.resources, 'main', 'landmarks.child.js')], {
      cwd,
      env: { ...process.env, OSTV_LAX_MODELS: folder().path, OSTV_LAX_RUNTIME: cwd },
      stdio: ['pipe', 'pipe', 'ignore'],
      windowsHide: true,
    });
    // Cleared when the process is gone, not when the promise settles. This listener is added
    // before the one in `ask`, so whoever receives the answer can start the next run at once.
    running.on('close', () => {
      running = undefined;
    });
    // The samples may be a view into a larger buffer, so the offset and the length have to be
    // given.
    const data = Buffer.from(samples.buffer, samples.byteOffset, samples.byteLength).toString('base64');
    return ask(running, JSON.stringify({ view, data }), window);
  });
  platform.on('beforeQuit', () => running?.kill());
}
