/*
 * Connects pages with the main process's handlers. A frame from a page's channel is looked up in
 * the contract, checked against the window's role and the locked state, and passed to the handler
 * of that name; the result goes back under the request's id. Events take the other way through
 * post, which queues them in the window's line until its page has loaded. A name can have one
 * handler, and a request that is not admitted or finds none gets what its contract entry sets for
 * that case.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import {
  contract,
  FULL_SCREEN,
  type Notice,
  ReadOnly,
  Refusal,
  type Request,
  type Sender,
} from '../../bridge/contract.ts';
import type { Bridge, RequestSource } from '../../bridge/main/bridge.ts';
import { type Message, pack, type ToPage, unpacker } from '../../bridge/wire.ts';
import type { PageChannel, Platform, ProgramWindow } from '../../platform/types.ts';
import { failureText } from './files/failureText.ts';
import type { Program } from './program.ts';

type Handler = (source: RequestSource, ...args: unknown[]) => unknown;
type Member = Request<unknown[], unknown> | Notice<unknown[]>;

/** What the main process keeps for each bridged window. */
interface Line {
  channel: PageChannel | null;
  forLongAnswers: PageChannel | null;
  /** Events that wait for the window's page. */
  waiting: ToPage[];
}

const isOwn = (window: ProgramWindow) => window.role === 'database' || window.role === 'viewer';

export function createBridge(program: Program): Bridge {
  const { platform } = program;
  const handlers = new Map<string, Handler>();
  const lines = new Map<ProgramWindow, Line>();

  function lineOf(window: ProgramWindow): Line {
    const known = lines.get(window);
    if (known) return known;
    const line: Line = { channel: null, forLongAnswers: null, waiting: [] };
    lines.set(window, line);
    window.on('loaded', () => deliver(window, line));
    window.on('closed', () => lines.delete(window));
    if (platform.system === 'darwin' && isOwn(window)) {
      const tell = () => post(window, ['event', FULL_SCREEN, [window.fullScreen]]);
      window.on('fullScreen', tell);
      // A page that loads while the window is already in full screen sees no change, so it is told
      // the state after each load.
      window.on('loaded', tell);
    }
    return line;
  }

  function post(window: ProgramWindow, event: ToPage): void {
    if (window.destroyed) return;
    const line = lineOf(window);
    // Events for a ready page pass through the queue as well, so that a new one cannot overtake
    // those that wait.
    line.waiting.push(event);
    deliver(window, line);
  }

  function deliver(window: ProgramWindow, line: Line): void {
    if (window.loading || !line.channel) return;
    // splice empties the queue before the first send, so no event goes out twice.
    for (const event of line.waiting.splice(0)) sendTo(line.channel, event);
  }

  function connect(channel: PageChannel): void {
    const { window } = channel;
    const line = lineOf(window);
    const place = channel.forLongAnswers ? 'forLongAnswers' : 'channel';
    line[place] = channel;
    channel.onClose(() => {
      // A reloaded page may connect before the old channel reports its end; the comparison keeps
      // that late end from removing the new channel.
      if (line[place] === channel) line[place] = null;
    });
    // The channel for long answers only carries data to the page; requests are heard on the
    // ordinary one.
    if (channel.forLongAnswers) return;
    channel.onMessage(
      unpacker((frame) => {
        if (!Array.isArray(frame)) return;
        const [kind, ...rest] = frame;
        if (kind === 'request') void answer(channel, rest);
        else if (kind === 'notice') hearNotice(window, rest);
      }),
    );
    deliver(window, line);
  }

  function admits(member: Member, window: ProgramWindow): boolean {
    if (window.destroyed || (member.whenOpen && program.state.locked)) return false;
    const { role } = window;
    // Functions instead of values, so that isDictating is asked only for members that depend on
    // it.
    const answered: Record<Sender, () => boolean> = {
      own: () => isOwn(window),
      'own or start': () => isOwn(window) || role === 'start',
      start: () => role === 'start',
      database: () => role === 'database',
      viewer: () => role === 'viewer',
      dictating: () => isOwn(window) && program.report.isDictating(window),
    };
    return answered[member.from]();
  }

  async function answer(channel: PageChannel, [id, name, args, apart]: unknown[]): Promise<void> {
    // Without a usable id the page could not match even a failure to its request.
    if (!Number.isSafeInteger(id)) return;
    const reply = (frame: ToPage) => {
      // After a reload another channel stands in the line, and the old page's answer is dropped.
      // Unlike lineOf, lines.get makes no new line for a window that has closed.
      const line = lines.get(channel.window);
      if (line?.channel !== channel) return;
      const messages = pack(frame);
      // The page must have asked for the separate channel, and the packed answer must reach the
      // member's longFrom; a member without one has the limit 0, which any size meets. If that
      // channel is gone, the ordinary one serves.
      const isLong = apart === true && sizeOf(messages) >= (memberOf(name, 'request')?.longFrom ?? 0);
      const way = (isLong && line.forLongAnswers) || channel;
      for (const message of messages) way.send(message);
    };
    try {
      // Awaited inside the try, so that a handler's rejection also becomes a failure frame.
      reply(['answer', id as number, await ask(channel.window, name, args)]);
    } catch (error) {
      if (!(error instanceof RefusedRequest)) program.log.record('request', `${name}: ${withoutPaths(error)}`);
      reply(['failure', id as number, failureText(error)]);
    }
  }

  async function ask(window: ProgramWindow, name: unknown, args: unknown): Promise<unknown> {
    const member = memberOf(name, 'request');
    if (!member || !Array.isArray(args)) throw new RefusedRequest('no such request');
    const handler = handlers.get(name as string);
    const admitted = admits(member, window);
    if (handler && admitted) return handler({ window }, ...args);

    const { refused } = member;
    if (refused instanceof Refusal) throw new RefusedRequest(refused.message);
    // The handler runs without the page's arguments, so a refused window can read the value but
    // not set it.
    if (refused instanceof ReadOnly) return handler ? handler({ window }) : refused.otherwise;
    return refused;
  }

  function hearNotice(window: ProgramWindow, [name, args]: unknown[]): void {
    const member = memberOf(name, 'notice');
    const listener = handlers.get(name as string);
    if (!member || !listener || !Array.isArray(args) || !admits(member, window)) return;
    try {
      listener({ window }, ...args);
    } catch (error) {
      program.log.record('request', `${name}: ${withoutPaths(error)}`);
    }
  }

  /** What a page must know before its own scripts run. */
  function answerAtOnce(question: string): string {
    // "storage 3" splits into the subject "storage" and the revision 3.
    const [subject, revision] = question.split(' ');
    if (subject === 'storage') return program.storage.answer(Number(revision));
    return subject === 'language' && program.language.chosen ? program.language.code : '';
  }

  function register(name: string, handler: Handler): void {
    if (handlers.has(name)) throw new Error(`${name} has a handler already`);
    handlers.set(name, handler);
  }

  platform.setBridge({
    get script() {
      return pageScript(platform);
    },
    connect,
    answer: answerAtOnce,
  });

  return {
    handle: (name, handler) => register(name, handler as Handler),
    hear: (name, listener) => register(name, listener as Handler),
    send: (window, name, ...values) => post(window, ['event', name, values]),
    broadcast(name, ...values) {
      const windows = platform.windows();
      for (const window of [...windows.filter(isOwn), ...windows.filter(({ role }) => role === 'start')])
        post(window, ['event', name, values]);
    },
  };
}

const sizeOf = (messages: Message[]): number => messages.reduce((size, { length }) => size + length, 0);

/** A request that was not let through, as opposed to one that went wrong. */
class RefusedRequest extends Error {}

function memberOf<K extends Member['kind']>(name: unknown, kind: K): Extract<Member, { kind: K }> | null {
  // hasOwn keeps inherited names such as "constructor" from passing for members of the contract.
  if (typeof name !== 'string' || !Object.hasOwn(contract, name)) return null;
  const member: { kind: string } = contract[name as keyof typeof contract];
  // A notice's name sent as a request counts as unknown, and the other way round.
  return member.kind === kind ? (member as Extract<Member, { kind: K }>) : null;
}

function sendTo(channel: PageChannel, frame: ToPage): void {
  for (const message of pack(frame)) channel.send(message);
}

/** The script that every bridged page runs first: built beside the main process's own code. */
function pageScript({ system, paths }: Platform): string {
  const body = readFileSync(join(paths.resources, 'main/bridgePage.js'), 'utf8');
  return `const system = ${JSON.stringify(system)};\n${body}`;
}

/** An error's text for the support log. Folder names often hold a patient's name, so paths stay out. */
function withoutPaths(error: unknown): string {
  const { code, syscall } = (error ?? {}) as NodeJS.ErrnoException;
  if (code && syscall) return `${code} ${syscall}`;
  const text = error instanceof Error ? `${error.name}: ${error.message}` : String(error);
  // A path ends at a quote or a line break, not at a space, since folder names contain spaces: 'in
  // "/a/b c" yet' becomes 'in "…" yet', while an unquoted path takes the rest of its line along. A
  // slash within a word, as in "and/or", starts no path.
  return text.replace(/(^|[\s'"(«=])(?:file:\/\/|[a-z]:[\\/]|\\\\|\/)[^\n'"»]*/gi, '$1…');
}
