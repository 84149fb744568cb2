/**
 * Reading, changing and following preferences. They live in the window storage that every window of the program
 * shares, under the keys of sections.ts:
 *
 *   if (pref('osr_cursor') === 'dot') …           read when it is used
 *   changePref('osr_cursor', 'dot')                written, and obeyed by every window at once
 *   followPref('osr_cursor', redrawCursor)         called now and after each change, whoever made it
 */
import { provide } from '../registry.ts';
import { CHOICES, type ChoiceKey, type ValueOf } from './sections.ts';

declare module '../registry.ts' {
  interface PageModules {
    SettingsApply: typeof applyPref;
  }
}

/** The stored text of any key. Empty counts as absent. */
export function loadPref(key: string, fallback: string): string {
  try {
    return localStorage.getItem(key) || fallback;
  } catch {
    return fallback;
  }
}

/** A storage that refuses the write loses the choice and nothing else. */
export function savePref(key: string, value: string): void {
  try {
    localStorage.setItem(key, value);
  } catch {}
}

/** These have a place of their own; see choices.ts. */
type Elsewhere = 'ui-zoom' | 'rpanel' | 'osr_lang';
export type PrefKey = Exclude<ChoiceKey, Elsewhere>;

/** The value in force: the stored one, or the default where that is none of the options. */
export function pref<K extends PrefKey>(key: K): ValueOf<K> {
  const { def, opts } = CHOICES.find((choice) => choice.key === key)!;
  const stored = loadPref(key, def);
  return (opts.some(([value]) => value === stored) ? stored : def) as ValueOf<K>;
}

/** A size factor. Sizes between the options, stored by hand or by an older version, count too. */
export function prefScale(key: 'kvt_tb_scale' | 'osr_textsize'): number {
  const scale = Number(loadPref(key, '1'));
  return scale > 0 && scale < Infinity ? scale : 1;
}

export function changePref<K extends PrefKey>(key: K, value: ValueOf<K>): void {
  savePref(key, value);
  applyPref(key);
}

type FollowedKey = PrefKey | 'kvt_rpanel' | 'osr_keys';

/** Storage keys that windows obey at once. The storage also holds what is no preference, such as studies' states. */
const KEYS = new Set<string>([...CHOICES.map(({ key }) => key), 'kvt_rpanel', 'osr_keys']);

const followers: { keys: readonly string[]; apply(): void }[] = [];
const afterwards: (() => void)[] = [];

/** Obeys a changed preference in this window; "*" means every one. */
export function applyPref(key: string): void {
  if (key !== '*' && !KEYS.has(key)) return;
  for (const { keys, apply } of followers) if (key === '*' || keys.includes(key)) apply();
  for (const apply of afterwards) apply();
}

let listening = false;
function listen(): void {
  if (listening) return;
  listening = true;
  provide('SettingsApply', applyPref);
  // Tells of other windows' changes only. A cleared storage has no key.
  addEventListener('storage', ({ key }) => applyPref(key ?? '*'));
}

/** Calls `apply` now and whenever one of the preferences changes, in this window or in another. */
export function followPref(keys: FollowedKey | readonly FollowedKey[], apply: () => void): void {
  listen();
  followers.push({ keys: [keys].flat(), apply });
  apply();
}

/** Calls `apply` after a change of any preference, when everybody who follows that one has been called. */
export function afterPrefs(apply: () => void): void {
  listen();
  afterwards.push(apply);
}
