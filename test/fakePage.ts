import { fileURLToPath } from 'node:url';
import { buildSync } from 'esbuild';
import type { Api } from '../src/bridge/contract.ts';
import type { FakeWindow } from './fakePlatform.ts';

let script = '';

class FakeStorage {
  constructor(readonly entries: Map<string, string>) {}
  get length(): number {
    return this.entries.size;
  }
  key(place: number): string | null {
    return [...this.entries.keys()][place] ?? null;
  }
  getItem(key: string): string | null {
    return this.entries.get(key) ?? null;
  }
  setItem(key: string, value: string): void {
    this.entries.set(key, value);
  }
  removeItem(key: string): void {
    this.entries.delete(key);
  }
  clear(): void {
    this.entries.clear();
  }
}

export interface FakePage {
  api: Api;
  storage: Map<string, string>;
  localStorage: Pick<Storage, 'setItem' | 'removeItem'>;
  rootAttributes: Set<string>;
}

/** Runs the bridge's real page script in a window of the desktop in memory: `api` as its page would see it. */
export function openFakePage(window: FakeWindow, storage = new Map<string, string>()): FakePage {
  // Bundling is slow, so the text is kept and later pages of the same module run it again.
  script ||= buildSync({
    entryPoints: [fileURLToPath(new URL('../src/bridge/pageScript.ts', import.meta.url))],
    bundle: true,
    write: false,
    format: 'iife',
    target: 'es2023',
  }).outputFiles[0]!.text;

  const rootAttributes = new Set<string>();
  // The script changes it.
  const Storage = class extends FakeStorage {};
  const page = {
    link: window.openPage(),
    system: window.platform.system,
    globalThis: {} as { api: Api },
    reportError: (error: unknown) => console.error(error),
    Storage,
    localStorage: new Storage(storage),
    addEventListener: () => {},
    document: {
      documentElement: {
        toggleAttribute: (name: string, on: boolean) => (on ? rootAttributes.add(name) : rootAttributes.delete(name)),
      },
    },
  };
  new Function(...Object.keys(page), script)(...Object.values(page));
  return { api: page.globalThis.api, storage, rootAttributes, localStorage: page.localStorage };
}
