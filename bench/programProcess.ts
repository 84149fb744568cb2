/**
 * The whole program as a child process that a benchmark can speak to: it tells when the database window shows
 * its first picture, and evaluates expressions in a viewer.
 */
import { setTimeout } from 'node:timers/promises';
import { openPlatform } from '../src/platform/browser/openPlatform.ts';
import type { ProgramWindow } from '../src/platform/types.ts';
import type { Answer, Order } from './runningProgram.ts';
import { PAINTED } from './runningProgram.ts';

// In the order of the program's own start.
const platform = openPlatform();
const [{ createProgram }, { startUp }] = await Promise.all([
  import('../src/main/createProgram.ts'),
  import('../src/shell/main/lifecycle/startUp.ts'),
]);
const program = createProgram(platform);
const answer = (message: Answer) => process.send?.(message);

async function loaded(window: ProgramWindow): Promise<void> {
  if (window.loading) await new Promise<void>((resolve) => window.on('loaded', resolve));
}

process.on('message', async ({ id, files, expression, saveAs }: Order) => {
  try {
    program.files.allow(files);
    if (saveAs) platform.dialogs.saveFile = async () => saveAs;
    const viewer = program.windows.viewerTarget() ?? program.windows.createViewer();
    await loaded(viewer);
    answer({ id, value: await viewer.evaluate(expression) });
  } catch (error) {
    answer({ id, error: String(error) });
  }
});
// A benchmark that ended without a word leaves no program behind.
process.on('disconnect', () => program.platform.exit(0));

await startUp(program);
while (!program.windows.database) await setTimeout(1);
await loaded(program.windows.database);
await program.windows.database.evaluate(PAINTED);
answer({ id: 0 });
