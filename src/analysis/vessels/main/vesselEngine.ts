/** Answers the vessel analysis: the CT model, which serves one window at a time, and the store of results. */

import * as v from 'valibot';
import { VESSEL_MODELS } from '../../../base/records/vessels.ts';
import type { ProgramWindow } from '../../../platform/types.ts';
import type { Program } from '../../../shell/main/program.ts';
import { createModelHelper, failureOf, isShapeOf } from '../../modelPacks/main/modelHelper.ts';
import { answerResultRequests } from './resultsStore.ts';
import { vesselPack } from './vesselPack.ts';

const MODEL = v.picklist(VESSEL_MODELS);
const CLASSES = v.pipe(v.array(v.string()), v.nonEmpty());

export function answerVesselRequests(program: Program): void {
  const { bridge, platform } = program;
  // Before the add-on's files are merged in, an idle helper is stopped; one in use is left to its
  // search. The callback runs only during a download, when `helper` below has long been set.
  const pack = vesselPack(platform, () => inUse() || helper.stop());
  const helper = createModelHelper({
    command: pack.command,
    sendsReady: false,
    closedText: 'Помощник поиска сосудов закрылся',
  });
  /** The window whose request was accepted last. */
  let owner: ProgramWindow | undefined;
  /** Its search has had the coarse pass; nobody may take the helper before the fine one. */
  let betweenPasses = false;
  let downloads = new AbortController();
  // Between the two passes the helper is idle but still taken, so `helper.busy` alone would let
  // another window in.
  const inUse = (): boolean => helper.busy || betweenPasses;

  function stopSearchOf(window: ProgramWindow): void {
    if (window !== owner) return;
    owner = undefined;
    betweenPasses = false;
    helper.stop();
  }

  bridge.handle('vesselsModel.status', () => pack.status());

  bridge.handle('vesselsModel.download', ({ window }, what) =>
    (what === 'heart' ? pack.downloadHeart : pack.download)({
      signal: downloads.signal,
      onProgress: (progress) => bridge.send(window, 'vesselsModel.onProgress', progress),
    }).catch(failureOf),
  );

  bridge.handle('vesselsModel.segment', async ({ window }, samples, shape, model, keep) => {
    const sound = samples instanceof Int16Array && isShapeOf(shape, samples.length) && shape.length === 3;
    // The page's input is checked in full before ownership changes, so a bad request can't disturb
    // a running search.
    if (!sound || !v.is(MODEL, model) || !v.is(CLASSES, keep) || (model === 'chambers' && !pack.status().heart))
      return { error: 'bad input' };
    // The owner itself is let through, otherwise its fine pass would be refused by its own
    // reservation.
    if (inUse() && owner !== window) return { error: 'busy' };
    // Set before the wait, so that a request from another window arriving meanwhile meets an
    // owner.
    owner = window;
    // Cleared before the fine pass runs, so a failure there leaves no reservation behind; while it
    // runs, `helper.busy` keeps others out.
    if (model === '1.5mm') betweenPasses = false;
    try {
      const reply = await helper.request({ shape, model, keep }, samples, (step, of) =>
        bridge.send(window, 'vesselsModel.onProgress', { step, of }),
      );
      // Reached only when the coarse pass succeeded. The reservation lasts until the fine pass, a
      // release, a cancel or the loss of the page.
      if (model === '3mm') betweenPasses = true;
      return reply;
    } catch (error) {
      return failureOf(error);
    }
  });

  // Gives up the reservation only; a request that is running goes on.
  bridge.handle('vesselsModel.release', ({ window }) => {
    if (window === owner) betweenPasses = false;
    return true;
  });

  bridge.handle('vesselsModel.cancel', ({ window }) => {
    downloads.abort();
    // An aborted controller stays aborted, so later downloads need a new one.
    downloads = new AbortController();
    stopSearchOf(window);
    return true;
  });

  // A page that is gone can neither use its answer nor give the helper free.
  platform.on('windowCreated', (window) => {
    // A page that loads again has also lost track of its search, so `loaded` counts like closing.
    for (const event of ['closed', 'gone', 'loaded'] as const) window.on(event, () => stopSearchOf(window));
  });
  platform.on('beforeQuit', helper.stop);

  answerResultRequests(program);
}
