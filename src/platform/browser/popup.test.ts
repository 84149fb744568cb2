/*
 * Moves a popup through the loss of its display, with a fake browser whose single `bounds` object
 * stands for the window: the set command merges into it, and each command returns it. `display` is
 * read anew at every placement, so assigning it again is enough to change the screen.
 */
import type { Protocol } from 'devtools-protocol/types/protocol.js';
import { expect, test } from 'vitest';
import type { DevtoolsConnection } from './devtools.ts';
import { fitInto } from './newPlace.ts';
import { Popups } from './popup.ts';

test('a window of a page opens on the second display, no smaller than it may be, and comes over when that is gone', async () => {
  // The browser opens it on the display of the page.
  let bounds: Protocol.Browser.Bounds = { left: 900, top: 0, width: 380, height: 800, windowState: 'normal' };
  const browser = {
    async send(command: string, change: { bounds: Protocol.Browser.Bounds }) {
      if (command === 'Browser.setWindowBounds') bounds = { ...bounds, ...change.bounds };
      return { windowId: 1, bounds };
    },
  };
  const connection = { browser, session: () => ({ on() {}, send: async () => ({}) }) } as unknown as DevtoolsConnection;
  let display = { x: 1280, y: 0, width: 1920, height: 1080 };
  const popups = new Popups((place) => fitInto(display, place));
  const target = { sessionId: 's', targetInfo: { targetId: 't' } } as Protocol.Target.AttachedToTargetEvent;
  const windowFeatures = ['left=2000', 'top=100', 'width=380', 'height=900', 'resizable'];
  const asked = { url: 'about:blank', windowName: 'w', windowFeatures, userGesture: true };
  await popups.show(connection, target, asked, { title: 'W', background: '#000000', minWidth: 400, minHeight: 450 });
  // The width of 380 is raised to the minimum of 400; the other numbers fit the display as asked.
  expect(bounds).toMatchObject({ left: 2000, top: 100, width: 400, height: 900 });

  display = { x: 0, y: 0, width: 1280, height: 800 };
  await popups.displayRemoved();
  // The width of 400 leaves 1280 - 400 = 880 for the left side, and the height of 900 shrinks to
  // the display's 800.
  expect(bounds).toMatchObject({ left: 880, top: 0, width: 400, height: 800 });
});
