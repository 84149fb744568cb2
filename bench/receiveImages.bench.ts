/*
 * Times how fast the program's DICOM receiver takes in 1000 images, against DCMTK's `storescp`
 * followed by flushed writes. The same `storescu` command sends the same folder to both, through
 * `sendTo`. The receiver runs inside this process and is started and stopped in each round, while
 * `storescp` runs as a child process until `end`.
 */
import { execFile, spawn } from 'node:child_process';
import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { freePort } from '../test/network/freePort.ts';
import { openMainProcess, writeManyImages } from './manyImages.ts';
import { type Measurement, timed } from './measurement.ts';
import { workFolder } from './runningProgram.ts';

const FILES = 1000;
/** Without it DCMTK waits for a delayed acknowledgement after every image. */
const env = { ...process.env, TCP_NODELAY: '1' };

export default {
  name: `Receiving ${FILES} images of 0.5 MB / with storescp, and writing and flushing one after another`,
  aim: 2,
  rounds: 5,
  async prepare() {
    const folder = await workFolder();
    const [images, inbox, stored, flushed] = ['images', 'inbox', 'stored', 'flushed'].map((name) =>
      join(folder.path, name),
    ) as [string, string, string, string];
    await writeManyImages(images, FILES);
    await mkdir(stored);
    const plainPort = await freePort();
    const storescp = spawn('storescp', ['--bit-preserving', '--max-pdu', '65536', '-od', stored, `${plainPort}`], {
      env,
    });
    process.env.OSTV_DICOM_HOST = '127.0.0.1';
    const program = await openMainProcess(folder.path, join(folder.path, 'base'));
    // Keeps the receiver's other settings and changes only what the benchmark needs, with a port
    // of its own beside that of `storescp`.
    const settings = { ...(await program.receiver.settings()), enabled: true, port: await freePort(), folder: inbox };
    const megabytes: number[] = [];

    // Empties the target first, so that the count afterwards covers this round alone. Only the
    // sending is timed.
    async function sendTo(port: number, target: string): Promise<number> {
      await rm(target, { recursive: true, force: true });
      await mkdir(target, { recursive: true });
      const time = await timed(() => promisify(execFile)('storescu', ['+sd', '127.0.0.1', `${port}`, images], { env }));
      const { length } = await readdir(target, { recursive: true });
      // The listing also counts subfolders, so it may be longer than the number of images.
      if (length < FILES) throw new Error(`Only ${length} images arrived`);
      return time;
    }

    return {
      async program() {
        await program.receiver.start(settings);
        let peak = 0;
        // Samples the memory every 50 ms, so a shorter peak can be missed. The figure covers this
        // whole process, the benchmark included.
        const watch = setInterval(() => {
          peak = Math.max(peak, process.memoryUsage.rss());
        }, 50);
        // Images are looked for in a folder named after their study, 1.2.3, as `writeManyImages`
        // sets it.
        const time = await sendTo(settings.port, join(inbox, '1.2.3'));
        clearInterval(watch);
        megabytes.push(Math.round(peak / 2 ** 20));
        // Indexing must not run into the other side's time.
        await program.receiver.stop();
        return time;
      },
      /**
       * A sender waits for its answer before the next image, and is to get it once the image outlasts a power cut. DCMTK
       * promises no such thing, so this is added in the plainest way.
       */
      async plain() {
        const received = await sendTo(plainPort, stored);
        await rm(flushed, { recursive: true, force: true });
        await mkdir(flushed);
        const names = await readdir(stored);
        // One image is read ahead and written under every name, so that reading does not count in
        // the flushing time.
        const image = await readFile(join(stored, names[0]!));
        // If receiving takes 4 s and flushing 3 s, this side gives 7 s, and the aim of 2 allows
        // the program 14 s.
        return (
          received +
          (await timed(async () => {
            for (const name of names) await writeFile(join(flushed, name), image, { flush: true });
          }))
        );
      },
      async end() {
        // The memory is only printed and has no part in the ratio.
        console.log(`Peak memory of the main process in each round: ${megabytes.join(', ')} MB`);
        storescp.kill();
        await folder.remove();
      },
    };
  },
} satisfies Measurement;
