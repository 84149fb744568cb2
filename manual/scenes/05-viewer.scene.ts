import { test } from 'vitest';
import { startViewer } from '../../test/program/viewerPage.ts';
import { picture, standardSize } from './picture.ts';

test('the viewer window', async () => {
  const viewer = await startViewer({ series: [{ description: 'T2 AX', slices: 12 }] });
  await standardSize(viewer.page);
  await picture(viewer.page, '05-window');
});
