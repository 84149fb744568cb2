/**
 * Runs in every bridged page before the page's own scripts: brings the page into the program's language and
 * publishes `api`, made from the contract. Nothing else of the main process can be reached from the page.
 */
import type { PageLink } from '../platform/pageLink.ts';
import { type Api, contract, FULL_SCREEN, type MemberName } from './contract.ts';
import { keepStorage } from './keptStorage.ts';
import { pack, type ToMain, type ToPage, unpacker } from './wire.ts';

// Both stand in the function whose body this script becomes.
declare const link: PageLink;
declare const system: string;

type Listener = (...values: unknown[]) => void;

interface PendingRequest {
  resolve(value: unknown): void;
  reject(error: Error): void;
  /** Set while the answer may be lost with the channel for long answers. */
  askAgain?(): void;
}

const LANGUAGE_KEY = 'osr_lang';

/** The page's own write may have been lost before a restart; the main process knows the chosen language. */
function copyLanguage(): void {
  try {
    const language = link.ask('language');
    if (language && localStorage.getItem(LANGUAGE_KEY) !== language) localStorage.setItem(LANGUAGE_KEY, language);
  } catch {
    // A page without storage, or a question without an answer: the page keeps the language it has.
  }
}

function connect() {
  const channel = link.connect();
  const pending = new Map<number, PendingRequest>();
  const listeners = new Map<string, Set<{ call: Listener }>>();
  let lastId = 0;

  const send = (frame: ToMain) => {
    for (const message of pack(frame)) channel.send(message);
  };

  function settle(id: number, how: (request: PendingRequest) => void) {
    const request = pending.get(id);
    pending.delete(id);
    if (request) how(request);
  }

  function raise(name: string, values: unknown[]): void {
    for (const { call } of [...(listeners.get(name) ?? [])]) {
      try {
        call(...values);
      } catch (error) {
        // One listener's fault must not keep the event from the others.
        reportError(error);
      }
    }
  }

  const receive = () =>
    unpacker((value) => {
      const frame = value as ToPage;
      if (frame[0] === 'answer') settle(frame[1], (request) => request.resolve(frame[2]));
      else if (frame[0] === 'failure') settle(frame[1], (request) => request.reject(new Error(frame[2])));
      else raise(frame[1], frame[2]);
    });
  channel.onMessage(receive());

  /** Whether long answers have a channel of their own; undefined before the first request for one. */
  let hasThread: boolean | undefined;

  function startThread(): void {
    hasThread = false;
    link.receiveInThread(receive(), (isOpen) => {
      hasThread = isOpen;
      if (isOpen) return;
      for (const request of pending.values()) {
        request.askAgain?.();
        request.askAgain = undefined;
      }
    });
  }

  return {
    request: (name: string, args: unknown[], isLong = false) =>
      new Promise<unknown>((resolve, reject) => {
        lastId += 1;
        const id = lastId;
        if (isLong && hasThread === undefined) startThread();
        const apart = isLong && !!hasThread;
        send(['request', id, name, args, apart]);
        const askAgain = apart ? () => send(['request', id, name, args, false]) : undefined;
        pending.set(id, { resolve, reject, askAgain });
      }),
    notice: (name: string, args: unknown[]) => send(['notice', name, args]),
    listen(name: string, call: Listener): () => void {
      const registration = { call };
      const list = listeners.get(name) ?? new Set();
      listeners.set(name, list.add(registration));
      return () => void list.delete(registration);
    },
  };
}

function buildApi({ request, notice, listen }: ReturnType<typeof connect>): Api {
  const locals: Partial<Record<MemberName, unknown>> = {
    'windowFrame.platform': system,
    pathFor: (file: unknown) => link.pathOf(file),
  };

  function memberOf(name: MemberName): unknown {
    const member = contract[name];
    switch (member.kind) {
      case 'request': {
        const shape = member.shape ?? ((args) => args);
        return (...args: unknown[]) => request(name, shape(args), member.longFrom !== undefined);
      }
      case 'notice':
        return (...args: unknown[]) => notice(name, args);
      case 'event': {
        const shape = 'shape' in member && member.shape ? member.shape : (values: unknown[]) => values;
        const register = (call: Listener) => listen(name, (...values) => call(...shape(values)));
        return 'removable' in member ? register : (call: Listener) => void register(call);
      }
      case 'local':
        return locals[name];
    }
  }

  const api: Record<string, unknown> = {};
  for (const name of Object.keys(contract) as MemberName[]) {
    const [first = '', second] = name.split('.');
    if (second === undefined) {
      api[first] = memberOf(name);
    } else {
      api[first] ??= {};
      (api[first] as Record<string, unknown>)[second] = memberOf(name);
    }
  }
  for (const member of Object.values(api)) Object.freeze(member);
  return Object.freeze(api) as Api;
}

const main = connect();
if (system === 'darwin')
  main.listen(FULL_SCREEN, (on) => {
    document.documentElement.toggleAttribute('data-native-fullscreen', on === true);
  });
keepStorage(link, (...change) => main.notice('storage.changed', change));
copyLanguage();
Object.defineProperty(globalThis, 'api', { value: buildApi(main), enumerable: true });
