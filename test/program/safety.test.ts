/*
 * Loads hostile markup into a viewer page and then has the page try WebRTC, checking that neither
 * an inline handler runs nor a network route is found.
 */
import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { expect, onTestFinished, test } from 'vitest';
import { startViewer } from './viewerPage.ts';

test('markup that gets into a viewer runs nothing, and a call finds no way out', async () => {
  const viewer = await startViewer({ series: [{ rows: 8 }] });
  const ran = await viewer.run(async () => {
    const box = document.createElement('div');
    box.innerHTML = '<img src="nothing.png" onerror="document.body.dataset.ran = 1">';
    // The inline handler, set while the markup was parsed, would come before this listener, so an
    // allowed one has already run when the wait ends.
    await new Promise((failed) => box.firstChild!.addEventListener('error', failed));
    return 'ran' in document.body.dataset;
  });
  expect(ran).toBe(false);

  const server = createSocket('udp4').bind(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  const asked = once(server, 'message').then(() => 'a packet went out');
  const gathered = viewer.run(async (_, port) => {
    const call = new RTCPeerConnection({ iceServers: [{ urls: `stun:127.0.0.1:${port}` }] });
    const ways: string[] = [];
    call.createDataChannel('out');
    // A null candidate ends the gathering. The race then passes only with an empty list, since a
    // packet yields a string.
    await new Promise<void>((done) => {
      call.onicecandidate = ({ candidate }) => (candidate ? ways.push(candidate.candidate) : done());
      void call.setLocalDescription();
    });
    return ways;
  }, server.address().port);
  expect(await Promise.race([asked, gathered])).toEqual([]);
});
