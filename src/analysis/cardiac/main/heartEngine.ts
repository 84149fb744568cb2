/** Answers the cardiac windows: the heart model and the store of their results. */
import { join } from 'node:path';
import type { ProgramWindow } from '../../../platform/types.ts';
import type { Program } from '../../../shell/main/program.ts';
import { createModelHelper, failureOf, isShapeOf } from '../../modelPacks/main/modelHelper.ts';
import { platformWord } from '../../modelPacks/main/packFolder.ts';
import { heartPack } from './heartPack.ts';
import { answerResultRequests } from './resultsStore.ts';

const HELPER = { sendsReady: true, closedText: 'Помощник кардиоанализа закрылся' };

/**
 * Registers the handlers once for the whole program. All windows share the two helpers and the
 * `asking` list, which is why cancelling has to look at who else is waiting.
 */
export function answerHeartRequests(program: Program): void {
  const { bridge, platform } = program;
  const pack = heartPack(platform);
  /** The built-in segmenter serves only while there is no trained model to be had. */
  const usesBuiltIn = () => !pack.installed() && !pack.downloadable();
  const model = createModelHelper({ ...HELPER, command: pack.command });
  const builtIn = createModelHelper({
    ...HELPER,
    // The built-in segmenter runs in a separate process from the program's own executable, with
    // its script in the resources folder.
    command() {
      const folder = join(platform.paths.resources, 'main');
      return { executable: process.execPath, script: join(folder, 'heartSegmenter.child.js'), folder };
    },
  });

  // `installed` means that segmentation can be asked for, not that a pack is on disk. With no pack
  // and none to download both flags are true; with one that can be downloaded but is not there
  // yet, both are false.
  bridge.handle('vurare.status', () => ({
    installed: pack.installed() || usesBuiltIn(),
    builtIn: usesBuiltIn(),
    platform: platformWord(platform.system),
  }));

  bridge.handle('vurare.download', ({ window }) =>
    pack.download({ onProgress: (progress) => bridge.send(window, 'vurare.onProgress', progress) }).catch(failureOf),
  );

  /** The windows that wait for an answer, each as often as it asked. */
  let asking: ProgramWindow[] = [];
  // Stops both helpers, because `usesBuiltIn` may give another answer now than when a waiting
  // request began.
  function stop(): void {
    model.stop();
    builtIn.stop();
  }

  bridge.handle('vurare.segment', async ({ window }, samples, shape) => {
    // Checked before the window joins `asking`, so a rejected call leaves no entry behind.
    if (!(samples instanceof Float32Array) || !isShapeOf(shape, samples.length)) return { error: 'bad input' };
    asking.push(window);
    // The helper is chosen anew for each request, so a pack installed meanwhile is used from the
    // next one on. Catching the failure here also makes sure that the removal below runs.
    const answer = await (usesBuiltIn() ? builtIn : model).request({ shape }, samples).catch(failureOf);
    // Removes one entry only: a window with two open requests stays in the list until the second
    // is answered.
    asking = asking.toSpliced(asking.indexOf(window), 1);
    return answer;
  });

  bridge.handle('vurare.cancel', ({ window }) => {
    // Stopping ends every open request, so it is allowed only if they all come from this window.
    // For [A, A] a cancel from A stops them; for [A, B] it returns false. The length check is
    // needed because `every` is true for an empty list.
    const isAlone = asking.length > 0 && asking.every((one) => one === window);
    if (isAlone) stop();
    return isAlone;
  });

  platform.on('beforeQuit', stop);
  answerResultRequests(program);
}
