/*
 * Drives one real platform shell and checks what its windows promise to the program: channels,
 * navigation, popups, closing, crashes, bounds, zoom and permissions. The shell is opened once and
 * shared by the tests, which mostly open windows of their own and destroy them at the end. Page
 * code is passed as strings to evaluate, and its result comes back to be compared here. Effects
 * arrive later than the call that causes them, so the tests poll with vi.waitFor or listen with
 * next; where nothing must happen, they wait a fixed time and then look.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { next, openRealPlatform } from './realPlatform.ts';

let shell: Awaited<ReturnType<typeof openRealPlatform>>;
beforeAll(async () => {
  // The flags are what later tests rest on: a script heap of about 200 MB that fills quickly, an
  // invented microphone, and two screens side by side, of which the second begins at x = 1600.
  shell = await openRealPlatform(
    '--js-flags=--max-old-space-size=200 --use-fake-device-for-media-stream --screen-info={1600x900}{1920x1080}',
  );
  // The other tests need one window that stays.
  await shell.open({ role: 'database' });
});
afterAll(() => shell.close());

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

test('a bridged page has a channel of its own, again after a reload; other pages have none', async () => {
  const window = await shell.open();
  // Looked up anew at each call, and from the end of the list, because a reload adds another
  // channel for the same window.
  const channel = () => shell.channels.findLast((channel) => channel.window === window)!;
  await vi.waitFor(() => expect(channel()).toBeDefined());
  const first = channel();
  const heard: unknown[] = [];
  // Bytes are spread into a plain array so that toEqual can compare them with the literal [1, 0,
  // 255].
  first.onMessage((message) => heard.push(typeof message === 'string' ? message : [...message]));
  await window.evaluate('api.send("привет"); api.send(new Uint8Array([1, 0, 255]))');
  await vi.waitFor(() => expect(heard).toEqual(['привет', [1, 0, 255]]));
  expect(await window.evaluate('api.link.ask("язык")')).toBe('язык?');

  // The close listener is set before the reload, so the end of the first channel can't be missed.
  const closed = new Promise<void>((resolve) => first.onClose(resolve));
  window.reload();
  await Promise.all([closed, next(window, 'loaded')]);
  // Until the reloaded page has its channel, the lookup still finds the first one.
  await vi.waitFor(() => expect(channel()).not.toBe(first));
  window.destroy();

  const plain = await shell.open({ bridge: false });
  expect(await plain.evaluate('typeof api')).toBe('undefined');
  plain.destroy();
});

test('long answers have a channel of their own, which the page receives in a thread', async () => {
  const window = await shell.open();
  // The page's resolve is handed over as the second callback, so evaluate returns only once it has
  // been called. Without that wait, the channel might not be in the list yet.
  await window.evaluate(`new Promise((resolve) => {
    api.heard = [];
    const hear = (message) => api.heard.push(typeof message === 'string' ? message : [...message]);
    api.link.receiveInThread(hear, resolve);
  })`);
  const channel = shell.channels.findLast((channel) => channel.forLongAnswers)!;
  // The lookup goes by forLongAnswers alone, so the window is checked apart.
  expect(channel.window).toBe(window);
  channel.send('точки');
  channel.send(new Uint8Array([1, 0, 255]));
  await vi.waitFor(async () => expect(await window.evaluate('api.heard')).toEqual(['точки', [1, 0, 255]]));
  window.destroy();
});

test('nothing that a page replaces sees its window’s secret', async () => {
  const window = await shell.open();
  // The prototypes are altered in a page that already has its api, and only then are ask, send and
  // receiveInThread called. An empty list means that none of them went through a replaced
  // function.
  const seen = await window.evaluate(`(() => {
    const seen = [];
    const listen = (owner, name) => {
      const original = owner[name];
      owner[name] = function (...values) { seen.push(name); return original.apply(this, values); };
    };
    for (const name of ['open', 'send', 'setRequestHeader']) listen(XMLHttpRequest.prototype, name);
    listen(WebSocket.prototype, 'send');
    listen(Worker.prototype, 'postMessage');
    listen(Function.prototype, 'call');
    listen(Array.prototype, 'push');
    api.link.ask('x');
    api.send('y');
    api.link.receiveInThread(() => {}, () => {});
    return seen.filter((name) => name !== 'push');
  })()`);
  expect(seen).toEqual([]);
  window.destroy();
});

test('a page stays where it is, unless its window lets it go', async () => {
  const allowed = 'http://quillora.localhost/legal/privacy.html';
  const mayNavigate = vi.fn((address: string) => address === allowed);
  const window = await shell.open({ mayNavigate });
  const page = await window.evaluate('location.href');
  const blob = 'URL.createObjectURL(new Blob(["x"], { type: "text/html" }))';
  // Each entry is source text for the page, hence the quotes inside the quotes; the blob's address
  // is made in the page when the assignment runs.
  for (const address of [
    '"https://example.com/"',
    '"http://example.com/"',
    '"/legal/act.html"',
    '"about:blank"',
    blob,
  ]) {
    // Calls of the round before would otherwise satisfy the wait below at once.
    mayNavigate.mockClear();
    await window.evaluate(`void (location.href = ${address})`);
    await vi.waitFor(() => expect(mayNavigate).toHaveBeenCalled());
    // A refusal has no event to wait for, so a navigation gets 150 ms in which it would show.
    await wait(150);
    // The address stands in the pair only so that a failure names it.
    expect([address, await window.evaluate('location.href')]).toEqual([address, page]);
  }
  // Listening begins before the address is set, or a quick load could pass unheard.
  const loaded = next(window, 'loaded');
  await window.evaluate(`void (location.href = "${allowed}")`);
  await loaded;
  expect(await window.evaluate('location.href')).toBe(allowed);
  window.destroy();
});

test('a page opens the windows that have a name, and those cannot leave', async () => {
  const popups = { charts: { title: 'Графики', background: '#26272a', minWidth: 380, minHeight: 420 } };
  const window = await shell.open({ popups });
  // The page asks for 200 × 200, less than the minimum given for «charts», so the window must come
  // out as 380 × 420.
  await window.evaluate('void (globalThis.charts = open("", "charts", "popup,width=200,height=200"))');
  await vi.waitFor(async () =>
    expect(await window.evaluate('[charts.document.title, charts.outerWidth, charts.outerHeight]')).toEqual([
      'Графики',
      380,
      420,
    ]),
  );
  // The text added here is the witness: a new document would no longer have «12» in its body.
  await window.evaluate('charts.document.body.append("12"); charts.location = "/legal/act.html"; 0');
  await wait(200);
  expect(await window.evaluate('[typeof charts.api, charts.document.body.textContent]')).toEqual(['undefined', '12']);
  await window.evaluate('void (globalThis.other = open("", "other", "popup"))');
  // A refused name may give the page null or a window that is closed again; both count.
  await vi.waitFor(async () => expect(await window.evaluate('!other || other.closed')).toBe(true));
  window.destroy();
});

test('the close rule keeps a window open; its page does its last work when it closes', async () => {
  const window = await shell.open();
  const events: string[] = [];
  for (const event of ['closing', 'closed'] as const) window.on(event, () => events.push(event));
  const channel = shell.channels.findLast((channel) => channel.window === window)!;
  channel.onMessage((message) => events.push(String(message)));
  // Sent while the page is being left, so it arrives only if the channel outlives the close
  // request long enough.
  await window.evaluate('addEventListener("pagehide", () => api.send("saved"))');

  let mayClose = false;
  const rule = vi.fn(() => mayClose);
  window.addCloseRule(rule);
  window.close();
  await vi.waitFor(() => expect(rule).toHaveBeenCalledOnce());
  // The rule has just returned false. The pause gives a close that ignored it time to happen.
  await wait(200);
  expect(window.destroyed).toBe(false);

  mayClose = true;
  window.close();
  // Sorted, because the order between the page's message and the window's events isn't part of the
  // promise.
  await vi.waitFor(() => expect(events.toSorted()).toEqual(['closed', 'closing', 'saved']));
  expect(shell.platform.windows()).not.toContain(window);
});

test('a page that hangs cannot hold its window', async () => {
  const window = await shell.open();
  // Not awaited, as the loop never ends. The catch keeps a rejection, once the window is gone,
  // from failing the run as unhandled.
  window.evaluate('for (;;);').catch(() => {});
  await wait(100);
  window.close();
  await next(window, 'closed');
  // A further window still opens, so the hung page took nothing else down with it.
  await shell.open().then((other) => other.destroy());
});

test('tells a page without memory from one that crashed', async () => {
  const hungry = await shell.open();
  const gone = next(hungry, 'gone');
  // A number with a fraction takes 8 bytes, so each array needs about 8 MB and some 25 of them
  // fill the heap of 200 MB.
  hungry.evaluate('for (const all = []; ; ) all.push(new Array(1e6).fill(all.length + 0.5))').catch(() => {});
  expect(await gone).toEqual(['memory']);
  expect(hungry.crashed).toBe(true);
  hungry.destroy();
  await wait(3000);

  const broken = await shell.open();
  const crashed = next(broken, 'gone');
  // The cast reaches a member that the window's type doesn't offer. The command ends the page's
  // process, so its answer isn't awaited.
  const devtools = await (broken as unknown as { devtools: Promise<{ send(command: string): Promise<void> }> })
    .devtools;
  devtools.send('Page.crash').catch(() => {});
  expect(await crashed).toEqual(['crashed']);
  // A crash leaves the window in place: a reload brings the page back and resets the flag.
  broken.reload();
  await next(broken, 'loaded');
  expect(broken.crashed).toBe(false);
  broken.destroy();
});

test('a hidden window draws its page at full size, and shows where it is told', async () => {
  const window = await shell.open({ show: false, width: 800, height: 600 });
  expect(window.visible).toBe(false);
  // Browsers usually hold animation frames back in hidden pages, so this promise settles only if
  // the window goes on drawing.
  expect(await window.evaluate('new Promise((done) => requestAnimationFrame(() => done(innerWidth)))')).toBe(800);
  // x = 1700 lies on the second screen, 100 in from its left edge at 1600.
  const bounds = { x: 1700, y: 40, width: 1000, height: 640 };
  window.setBounds(bounds);
  window.show();
  await vi.waitFor(async () => expect(await window.evaluate('[screenX, innerWidth]')).toEqual([1700, 1000]));
  expect(window.bounds).toEqual(bounds);
  expect(shell.platform.displayOf(window.bounds).bounds).toEqual({ x: 1600, y: 0, width: 1920, height: 1080 });
  window.destroy();
});

test('a maximised window comes back at once as it was, with an empty page until that has drawn anew', async () => {
  const window = await shell.open({ width: 800, height: 600 });
  const display = { x: 0, y: 0, width: 1600, height: 900 };
  window.setBounds(display);
  await vi.waitFor(async () => expect(await window.evaluate('innerWidth')).toBe(1600));
  // Keeps each width the page is told of, so that one in between can be found afterwards.
  await window.evaluate(`globalThis.widths = []; addEventListener('resize', () => widths.push(innerWidth));`);
  const opacity = () => window.evaluate('getComputedStyle(document.body).opacity');

  window.hide();
  window.setOpacity(0.5);
  // While hidden, the body is at 0 although the window was given 0.5; that value shows only after
  // the page is visible again.
  await vi.waitFor(async () =>
    expect([await window.evaluate('document.hidden'), await opacity()]).toEqual([true, '0']),
  );
  // As the one that takes over from another: out of a row of the list into all its room.
  window.setBounds({ x: 300, y: 400, width: 500, height: 130 });
  window.show();
  window.setBounds(display);
  await vi.waitFor(async () =>
    expect([await window.evaluate('document.hidden'), await opacity()]).toEqual([false, '0.5']),
  );
  window.setBounds({ x: 0, y: 0, width: 1000, height: 640 });
  // The page hears of its size a frame after it has it.
  await vi.waitFor(async () => expect(await window.evaluate('widths.at(-1)')).toBe(1000));
  // The width of 500 from the short stop in the list must never have reached the page; apart from
  // 1600, only the last resize to 1000 may be there.
  expect(await window.evaluate('widths.filter((width) => width !== 1600)')).toEqual([1000]);
  window.destroy();
});

test('the size of pages is real zoom, for all windows at once', async () => {
  const [first, second] = [await shell.open(), await shell.open()];
  const look = () => Promise.all([first, second].map((window) => window.evaluate('[devicePixelRatio, innerWidth]')));
  // Set on one window, expected in both: 900 / 1.25 = 720. The second window then sets both back
  // to 900.
  first.setZoom(1.25);
  await vi.waitFor(async () =>
    expect(await look()).toEqual([
      [1.25, 720],
      [1.25, 720],
    ]),
  );
  second.setZoom(1);
  await vi.waitFor(async () =>
    expect(await look()).toEqual([
      [1, 900],
      [1, 900],
    ]),
  );
  first.destroy();
  second.destroy();
});

test('a page has the microphone while the rule says so', async () => {
  const window = await shell.open();
  // Refusal and success both come back as a string, the error's name or the track's state. The
  // track stays global so that its end can be seen later.
  const record =
    'navigator.mediaDevices.getUserMedia({ audio: true }).then((s) => { globalThis.track = s.getTracks()[0]; return track.readyState; }, (e) => e.name)';
  expect(await window.evaluate(record)).toBe('NotAllowedError');
  let dictating = true;
  shell.platform.setPermissionRule((asking, permission, details) => {
    expect([permission, details]).toEqual(['media', { mediaTypes: ['audio'] }]);
    return dictating && asking === window;
  });
  expect(await window.evaluate(record)).toBe('live');
  // Only the rule's answer changes here; the page does nothing, and yet its running track must
  // end.
  dictating = false;
  await vi.waitFor(async () => expect(await window.evaluate('track.readyState')).toBe('ended'));
  window.destroy();
});
