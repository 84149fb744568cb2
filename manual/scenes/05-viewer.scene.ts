/*
 * Starts the viewer on a brain MRI, brings it to the standard size and pictures the window once.
 */
import { test } from 'vitest';
import { startViewer } from '../../test/program/viewerPage.ts';
import { picture, standardSize } from './picture.ts';
import { brainMri } from './studies.ts';

test('the viewer window', async () => {
  const viewer = await startViewer(brainMri());
  await standardSize(viewer.page);
  await picture(viewer.page, '05-window');
});
