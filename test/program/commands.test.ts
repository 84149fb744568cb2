import { expect, test } from 'vitest';
import { ACTIONS, isFindingAction } from '../../src/kit/hotkeys/actions.ts';
import { isViewingTool } from '../../src/viewer/measurements/shapes/toolNames.ts';
import { BY_ID } from '../../src/viewer/measurements/shapes/tools.ts';
import { startViewer } from './viewerPage.ts';

// A key without a command does nothing, and a button without one stays hidden: neither says so.
test('every key and every button of a viewer has a command', async () => {
  const viewer = await startViewer({ series: [{ slices: 2 }] });
  const keys = ACTIONS.flatMap((action) => ('id' in action && !action.scope ? action.id : []));
  const buttons = await viewer.page.$$eval('[data-command]', (all) =>
    all.map((one) => one.getAttribute('data-command')!),
  );
  const ids = [...keys, ...buttons].filter((id) => !isViewingTool(id) && !BY_ID.has(id) && !isFindingAction(id));
  expect(await viewer.run(({ commandOf }, all) => all.filter((id) => !commandOf(id)), ids)).toEqual([]);

  // Who asks for the report by its key writes at once, also while it is still being loaded.
  const { keyboard } = viewer.page;
  const before = await viewer.run(({ app }) => app.tools.left);
  await keyboard.down('Shift');
  await keyboard.press('KeyD');
  await keyboard.up('Shift');
  await keyboard.type('cyst');
  await viewer.until(({ Report }) => Report.text().toLowerCase().includes('cyst'));
  expect(await viewer.run(({ app }) => app.tools.left)).toBe(before);
});
