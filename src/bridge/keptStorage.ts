/**
 * The window storage holds much that the doctor made: layouts, dictionaries, presets, marks. The browser writes it to
 * the disk up to a minute late, so the main process keeps a copy that is never so old. A number that grows with every
 * change tells which of the two is newer.
 */
import type { PageLink } from '../platform/pageLink.ts';
import type { StoredChanges } from './contract.ts';

const REVISION_KEY = 'kvt_revision';
/** Changes that come together go together. */
const TOGETHER_MS = 200;

type Keep = (revision: number, changes: StoredChanges, whole: boolean) => void;

const revisionOf = (storage: Storage) => Number(storage.getItem(REVISION_KEY)) || 0;

function allOf(storage: Storage): StoredChanges {
  const keys = Array.from({ length: storage.length }, (_, place) => storage.key(place)!);
  return Object.fromEntries(keys.filter((key) => key !== REVISION_KEY).map((key) => [key, storage.getItem(key)]));
}

/** What the browser lost with a crash or a power cut comes back before the page looks for it. */
function takeNewer(storage: Storage, link: PageLink, keep: Keep): void {
  const answer = link.ask(`storage ${revisionOf(storage)}`);
  if (answer === 'send') keep(revisionOf(storage), allOf(storage), true);
  if (!answer.startsWith('[')) return;
  const [revision, entries] = JSON.parse(answer) as [number, Record<string, string>];
  // What is the same stays untouched: another window may be loading, too, and sees the storage all the time.
  const present = allOf(storage);
  for (const key of Object.keys(present)) if (!(key in entries)) storage.removeItem(key);
  for (const [key, text] of Object.entries(entries)) if (present[key] !== text) storage.setItem(key, text);
  storage.setItem(REVISION_KEY, String(revision));
}

/** Hears every change that a script of this page makes. */
function watch(storage: Storage, keep: Keep): void {
  const { setItem, removeItem, clear } = Storage.prototype;
  const changed = new Set<string>();
  let timer: ReturnType<typeof setTimeout> | undefined;

  function send(): void {
    clearTimeout(timer);
    timer = undefined;
    if (!changed.size) return;
    const revision = revisionOf(storage) + 1;
    const changes = Object.fromEntries([...changed].map((key) => [key, storage.getItem(key)]));
    changed.clear();
    keep(revision, changes, false);
    setItem.call(storage, REVISION_KEY, String(revision));
  }
  function note(source: Storage, ...keys: string[]): void {
    if (source !== storage) return;
    for (const key of keys) changed.add(key);
    timer ??= setTimeout(send, TOGETHER_MS);
  }

  Storage.prototype.setItem = function (key, text) {
    const isNew = this.getItem(key) !== String(text);
    setItem.call(this, key, text);
    if (isNew) note(this, String(key));
  };
  Storage.prototype.removeItem = function (key) {
    removeItem.call(this, key);
    note(this, String(key));
  };
  Storage.prototype.clear = function () {
    const keys = Object.keys(allOf(this));
    clear.call(this);
    note(this, ...keys);
  };
  addEventListener('pagehide', send);
}

export function keepStorage(link: PageLink, keep: Keep): void {
  try {
    takeNewer(localStorage, link, keep);
    watch(localStorage, keep);
  } catch (error) {
    // A page without storage, or a question without an answer.
    console.warn(error);
  }
}
