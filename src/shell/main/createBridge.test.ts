/*
 * Runs the main process's bridge against fake windows and pages, so that a case covers the whole
 * way: a page's call is packed, sent over a channel, checked against the contract, handled and
 * answered. setUp makes a program with little more than what the bridge reads; openFakePage gives
 * the ordinary page side, openRawPage one that can send anything. Messages take turns of the event
 * loop, so a case with no promise to await calls settled before it looks at the result.
 */
import { describe, expect, it, vi } from 'vitest';
import { openFakePage } from '../../../test/fakePage.ts';
import { FakePlatform, type FakePlatformOptions } from '../../../test/fakePlatform.ts';
import { type Message, pack, unpacker } from '../../bridge/wire.ts';
import type { PageLink } from '../../platform/pageLink.ts';
import type { WindowRole } from '../../platform/types.ts';
import { createBridge } from './createBridge.ts';
import { createAllowedFiles } from './files/allowedFiles.ts';
import type { Program } from './program.ts';

function setUp(options: FakePlatformOptions = {}) {
  const platform = new FakePlatform(options);
  const log: string[] = [];
  // record writes into the same array that lines shows, so a case reads the log as plain strings.
  // Only the window with id 2, the second to be opened, counts as dictating.
  const program = {
    platform,
    state: { locked: false, quitting: false, awaited: [] },
    language: { chosen: true, code: 'en' },
    storage: { answer: () => '' },
    log: { record: (kind: string, text: string) => log.push(`${kind}: ${text}`), lines: log },
    report: { isDictating: (window: { id: number }) => window.id === 2 },
  } as unknown as { -readonly [K in keyof Program]: Program[K] };
  // The bridge keeps the program and reads its state and language at each request, so a case may
  // change them afterwards.
  program.bridge = createBridge(program);
  const open = (role: WindowRole) =>
    platform.createWindow({
      role,
      page: `/${role}.html`,
      title: '',
      width: 800,
      height: 600,
      background: '#000',
      show: true,
      bridge: true,
      scripts: true,
    });
  return { platform, program, bridge: program.bridge, log, open };
}

/** A page that speaks the form of the bridge without keeping to its rules. */
function openRawPage(link: PageLink) {
  const channel = link.connect();
  const got: unknown[] = [];
  channel.onMessage(unpacker((frame) => got.push(frame)));
  return {
    got,
    // send passes messages on untouched, even broken JSON; sendFrame packs properly, so that only
    // the content of the frame is wrong.
    send: (...messages: Message[]) => messages.forEach(channel.send),
    sendFrame: (frame: unknown) => pack(frame).forEach(channel.send),
  };
}

/** Each message takes a turn of the event loop to each side; on a busy computer time alone proves nothing. */
async function settled(): Promise<void> {
  for (let turn = 0; turn < 20; turn++) await new Promise((resolve) => setImmediate(resolve));
}

describe('requests', () => {
  it('reach their handler with the window and every argument, and bring the answer back', async () => {
    const { bridge, open } = setUp();
    const viewer = open('viewer');
    // Plain JSON would turn NaN and the infinity below into null, and typed arrays into ordinary
    // objects; here all of them must arrive unchanged.
    const handler = vi.fn(async () => ({ labels: new Uint8Array([1, 2, 3]), ms: Number.NaN }));
    bridge.handle('vurare.segment', handler);
    const samples = new Float32Array([0.5, Number.NEGATIVE_INFINITY]);
    const answer = await openFakePage(viewer).api.vurare.segment(samples, [1, 2]);
    expect(handler).toHaveBeenCalledWith({ window: viewer }, samples, [1, 2]);
    expect(answer).toEqual({ labels: new Uint8Array([1, 2, 3]), ms: Number.NaN });
  });

  // Each row lists the requests that must reach a handler, in the order in which they are asked
  // below. Locking takes viewer.monitorReport away from the viewer and leaves it the other three.
  it.each<[WindowRole, boolean, string[]]>([
    ['database', false, ['db.list', 'db.importDrop', 'update.status']],
    ['viewer', false, ['db.list', 'viewer.clean', 'viewer.monitorReport', 'update.status']],
    ['viewer', true, ['db.list', 'viewer.clean', 'update.status']],
    ['start', true, ['gate.status', 'update.status']],
    ['help', false, []],
  ])('of the %s window (locked: %s) are answered only where the contract says so', async (role, locked, answered) => {
    const { bridge, program, open } = setUp();
    program.state.locked = locked;
    const asked: string[] = [];
    const names = [
      'gate.status',
      'db.list',
      'db.importDrop',
      'viewer.clean',
      'viewer.monitorReport',
      'update.status',
    ] as const;
    // push returns the new length, which becomes the answer. db.list is the first to get through
    // in each row that has it, so its answer there is 1.
    for (const name of names) bridge.handle(name, () => asked.push(name) as never);
    const { api } = openFakePage(open(role));
    // A refusal of any of these six requests has to resolve: a rejection would end the case before
    // the later ones are asked.
    await api.gate.status();
    expect(await api.db.list()).toEqual(answered.includes('db.list') ? 1 : []);
    await api.db.importDrop([]);
    await api.viewer.clean(true);
    await api.viewer.monitorReport(1, '1.2', 'show');
    await api.update.status();
    expect(asked).toEqual(answered);
  });

  it('of a refused sender still read the interface size, and cannot change it', async () => {
    const { bridge, open } = setUp();
    let size = 1.25;
    bridge.handle('settings.zoom', (_source, next) => {
      if (typeof next === 'number') size = next;
      return size;
    });
    // The help window's 0.8 does not reach the handler, which is called without arguments, leaves
    // size alone and answers 1.25. The viewer's 0.8 is taken over.
    expect(await openFakePage(open('help')).api.settings.zoom(0.8)).toBe(1.25);
    expect(await openFakePage(open('viewer')).api.settings.zoom(0.8)).toBe(0.8);
  });

  it('without a handler give their refused answer, or fail where the contract says so', async () => {
    const { api } = openFakePage(setUp().open('viewer'));
    // With no handler registered the contract entry alone decides: one request resolves with a
    // value, the other fails.
    expect(await api.pacs.sources()).toEqual({});
    await expect(api.report.testKey()).rejects.toThrow('no such request');
  });

  it('that fail tell the page why and the support log without the path', async () => {
    const { program, log, open } = setUp();
    program.files = createAllowedFiles(program);
    // The path is allowed but leads to no file, so the failure comes from reading and not from the
    // check of the list.
    program.files.allow(['/disk/Иванов Иван/1.dcm']);
    const { api } = openFakePage(open('viewer'));
    await expect(api.readFile('/disk/Иванов Иван/1.dcm')).rejects.toThrow('файл или папка не найдены');
    // The log gets the error's code and system call only, because the message of a file error
    // would repeat the path.
    expect(log).toEqual(['request: readFile: ENOENT open']);
    program.bridge.handle('db.list', () => {
      throw new Error('no index in "/disk/Иванов Иван" yet');
    });
    await expect(api.db.list()).rejects.toThrow('no index in "/disk/Иванов Иван" yet');
    // An error without a code keeps its text; the quotes stay and show where the path stood.
    expect(log[1]).toBe('request: db.list: Error: no index in "…" yet');
  });

  it('with arguments that are no plain data fail in the page', async () => {
    const { api } = openFakePage(setUp().open('viewer'));
    await expect(api.report.copy({ draw: () => 1 } as never)).rejects.toThrow('function');
    await expect(api.report.copy(new Map() as never)).rejects.toThrow('Map');
  });

  it('that are malformed or unknown change nothing, and later ones are answered', async () => {
    const { bridge, open } = setUp();
    const handler = vi.fn((..._args: unknown[]) => []);
    bridge.handle('db.list', handler);
    const page = openRawPage(open('viewer').openPage());
    // Broken JSON, values that are no message, a block count that is no whole number, and bytes
    // that nothing announced: none of it may bring request 1 to the handler.
    page.send('{', 'null', '[]', '{"value":["request",1,"db.list",[]],"blocks":-0.5}', new Uint8Array(9));
    // A request without a whole number as its id cannot be answered, so these frames do not even
    // get a failure.
    for (const frame of [null, 'x', {}, ['request'], ['request', 'x', 'db.list', []], ['notice'], ['answer', 1, 2]])
      page.sendFrame(frame);
    // A block that never comes leaves its request behind.
    page.send('{"value":["request",2,"db.list",[{"$":"Uint8Array","block":0}]],"blocks":1}');
    // Among these are names that every object inherits, a group of requests, an event, a notice
    // and a number. Each must be refused like a name that does not exist.
    for (const name of ['constructor', '__proto__', 'toString', 'db', 'onMenu', 'speech.audio', 'pathFor', 7])
      page.sendFrame(['request', 3, name, []]);
    page.sendFrame(['request', 4, 'db.list', 'no list']);
    await settled();
    expect(handler).not.toHaveBeenCalled();
    // The eight refusals of request 3 read the same and become one entry of the set. Requests 1
    // and 2 get no answer at all.
    expect(new Set(page.got.map(String))).toEqual(new Set(['failure,3,no such request', 'failure,4,no such request']));

    page.send('{"value":["request",5,"db.list",[{"__proto__":{"admin":true},"a":1}]],"blocks":0}');
    await settled();
    expect(page.got.at(-1)).toEqual(['answer', 5, []]);
    const [, argument] = handler.mock.calls[0]!;
    // Object.assign would make an own __proto__ key the prototype of the new object, and
    // toHaveProperty also looks there, so this fails if the key came through.
    expect(Object.assign({}, argument)).not.toHaveProperty('admin');
  });
});

it('what was to come over the channel for long answers comes all the same when that ends', async () => {
  const { bridge, open } = setUp();
  const viewer = open('viewer');
  const pixels = new Int16Array([1, -2]);
  // The first call of the handler never settles, so the first question can only be answered by a
  // later call, made after the channel was lost.
  const unanswered = new Promise<null>(() => {});
  const handler = vi.fn().mockReturnValueOnce(unanswered).mockReturnValue({ pixels });
  bridge.handle('imagePixels', handler);
  const { api } = openFakePage(viewer);
  const ask = () => api.imagePixels('/1.dcm', {} as never, true);
  const first = ask();
  await settled();
  // The answer to the second is on its way.
  const second = ask();
  // Waiting for the call and not for its answer lets the channel end between the two.
  await vi.waitFor(() => expect(handler).toHaveBeenCalledTimes(2));
  viewer.loseLongAnswers();
  expect(await Promise.all([first, second, ask()])).toEqual([{ pixels }, { pixels }, { pixels }]);
});

it('takes microphone samples only from the page that dictates', async () => {
  const { bridge, open } = setUp();
  const listener = vi.fn();
  bridge.hear('speech.audio', listener);
  const [first, second] = [open('viewer'), open('viewer')];
  // Each page sends its window's id as the sample, so the 2 below proves whose sound was heard.
  for (const window of [first, second]) openFakePage(window).api.speech.audio(new Float32Array([window.id]));
  await settled();
  expect(listener.mock.calls).toEqual([[{ window: second }, new Float32Array([2])]]);
});

describe('events', () => {
  it('wait for the page, and reach it once each and in order', async () => {
    const { bridge, open } = setUp({ loadsByItself: false });
    const viewer = open('viewer');
    // No page is connected yet; the event waits in the window's queue.
    bridge.send(viewer, 'onMenu', 'one');
    const { api } = openFakePage(viewer);
    const heard: string[] = [];
    api.onMenu((command) => heard.push(command));
    bridge.send(viewer, 'onMenu', 'two');
    await settled();
    // The page is connected by now but still loading, which holds both events back.
    expect(heard).toEqual([]);
    // Whoever acts on the loaded page sends behind what already waits.
    const stop = viewer.on('loaded', () => bridge.send(viewer, 'onMenu', 'three'));
    // Loading ends the wait: "one" and "two" go out, "three" joins behind them from the listener
    // above, and "four" finds the page ready.
    viewer.finishLoading();
    bridge.send(viewer, 'onMenu', 'four');
    await settled();
    expect(heard).toEqual(['one', 'two', 'three', 'four']);

    stop();
    viewer.reload();
    bridge.send(viewer, 'onMenu', 'after reload');
    const reloaded: string[] = [];
    openFakePage(viewer).api.onMenu((command) => reloaded.push(command));
    viewer.finishLoading();
    await settled();
    // The old page stays at its four events, and the new one hears only what was sent after the
    // reload.
    expect([heard.length, reloaded]).toEqual([4, ['after reload']]);
  });

  it('go to every own window and the start window when broadcast', async () => {
    const { bridge, open } = setUp();
    const heard: string[] = [];
    for (const role of ['help', 'start', 'viewer', 'database'] as const)
      openFakePage(open(role)).api.db.onChanged(() => heard.push(role));
    // A window that is gone must neither receive the broadcast nor break it for the others.
    open('viewer').destroy();
    await settled();
    bridge.broadcast('db.onChanged');
    await settled();
    expect(heard.sort()).toEqual(['database', 'start', 'viewer']);
  });

  it('stop for the one listener that was taken back, and go on past a failing one', async () => {
    const { bridge, open } = setUp();
    const viewer = open('viewer');
    const { api } = openFakePage(viewer);
    const reported = vi.spyOn(console, 'error').mockImplementation(() => {});
    const [removed, kept] = [vi.fn(), vi.fn()];
    // The failing listener is registered first, so the kept one is reached only if the page
    // catches the error and goes on.
    api.vurare.onProgress(() => {
      throw new Error('broken listener');
    });
    const remove = api.vurare.onProgress(removed);
    api.vurare.onProgress(kept);
    remove();
    bridge.send(viewer, 'vurare.onProgress', { done: 1, total: 2 });
    await settled();
    expect(removed).not.toHaveBeenCalled();
    expect(kept).toHaveBeenCalledWith({ done: 1, total: 2 });
    expect(reported).toHaveBeenCalledOnce();
    reported.mockRestore();
  });
});

describe('the page script', () => {
  it('puts the page into the chosen language, and leaves it alone before the first choice', () => {
    const { program, open } = setUp();
    // The page has "ru" stored, and the script replaces it with the program's "en" before anything
    // reads it.
    expect(openFakePage(open('viewer'), new Map([['osr_lang', 'ru']])).storage.get('osr_lang')).toBe('en');
    program.language = { ...program.language, chosen: false };
    expect(openFakePage(open('viewer'), new Map([['osr_lang', 'ka']])).storage.get('osr_lang')).toBe('ka');
  });

  it('sends flags in their fixed form', async () => {
    const { bridge, open } = setUp();
    const got: unknown[] = [];
    // The length that push returns is at least 1, so the comparison gives the boolean that this
    // request answers with.
    bridge.handle('usage.set', (_source, on) => got.push(on) > 0);
    bridge.handle('speech.get', (_source, second) => {
      got.push(second);
      return null;
    });
    bridge.handle('report.aiState', (_source, fresh) => {
      got.push(fresh);
      return { net: false };
    });
    const { api } = openFakePage(open('viewer'));
    await api.usage.set('yes' as never);
    await api.speech.get();
    await api.report.aiState('x' as never);
    // "yes" is not true itself and arrives as false, a missing flag is false too, while "x" counts
    // as true for report.aiState.
    expect(got).toEqual([false, false, true]);
  });

  it('marks the page in native full screen on macOS', async () => {
    const { open } = setUp({ system: 'darwin' });
    const viewer = open('viewer');
    const { rootAttributes } = openFakePage(viewer);
    await settled();
    viewer.setFullScreen(true);
    await settled();
    expect([...rootAttributes]).toEqual(['data-native-fullscreen']);
    viewer.setFullScreen(false);
    await settled();
    expect(rootAttributes.size).toBe(0);
  });
});
