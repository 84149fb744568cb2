import type { Protocol } from 'devtools-protocol/types/protocol.js';
import type { PopupOptions } from '../types.ts';
import { readColour } from './colour.ts';
import type { DevtoolsConnection } from './devtools.ts';

/** Lets a window that a page opened appear: without a bridge, and unable to leave its first document. */
export async function showPopup(
  connection: DevtoolsConnection,
  { sessionId, targetInfo: { targetId } }: Protocol.Target.AttachedToTargetEvent,
  { url }: Protocol.Page.WindowOpenEvent,
  { title, background, minWidth, minHeight }: PopupOptions,
): Promise<void> {
  const page = connection.session(sessionId);
  let started = false;
  page.on('Fetch.requestPaused', ({ requestId, request }) => {
    const first = !started && request.url === url;
    started = true;
    const answer = first
      ? page.send('Fetch.continueRequest', { requestId })
      : page.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    answer.catch(() => {});
  });
  const sent = [
    page.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] }),
    page.send('Emulation.setDefaultBackgroundColorOverride', { color: readColour(background) }),
    page.send('Runtime.runIfWaitingForDebugger'),
    page.send('Runtime.evaluate', { expression: `document.title ||= ${JSON.stringify(title)}` }),
  ];
  const { windowId, bounds } = await connection.browser.send('Browser.getWindowForTarget', { targetId });
  const { width = 0, height = 0 } = bounds;
  if (width < minWidth || height < minHeight)
    await connection.browser.send('Browser.setWindowBounds', {
      windowId,
      bounds: { width: Math.max(width, minWidth), height: Math.max(height, minHeight) },
    });
  await Promise.all(sent);
}
