import { followPref, loadPref, savePref } from '../preferences/preferences.ts';
import { ACTIONS, type HotkeyAction, type HotkeyScope } from './actions.ts';
import { combinationName, combinationOf, type KeyPress, needsPrimary } from './combination.ts';

const KEY = 'osr_keys';
const isMac = navigator.platform.startsWith('Mac');
const actions = ACTIONS.filter((entry): entry is HotkeyAction => 'id' in entry);
const actionOf = (id: string) => actions.find((action) => action.id === id);

export const isDoneOnce = (id: string): boolean => !!actionOf(id)?.primary;

/** What the doctor changed: a combination for an action's id, empty where it was left without a key. */
let changes = new Map<string, string>();

/** What the storage held when it was last looked at. */
let seen = '';

function store(): void {
  savePref(KEY, JSON.stringify(Object.fromEntries(changes)));
  seen = loadPref(KEY, '{}');
}

function parse(text: string): Map<string, string> {
  try {
    const stored: unknown = JSON.parse(text);
    if (!stored || typeof stored !== 'object' || Array.isArray(stored)) return new Map();
    return new Map(Object.entries(stored).filter(([, combination]) => typeof combination === 'string'));
  } catch {
    return new Map();
  }
}

/** The key of `copyLayout` is younger than the choices of some doctors: whoever gave it away before keeps it. */
const givenAway = (combination: string) =>
  [...changes].some(([id, chosen]) => chosen === combination && !actionOf(id)?.scope);

/**
 * The keys of this window's actions. Always call `match` through this object: whoever counts the use of keys puts a
 * function of its own in its place.
 */
export const hotkeys = {
  ACTIONS,

  /** The key that an action has now, as a combination; empty for none. */
  get(id: string): string {
    const chosen = changes.get(id);
    if (chosen !== undefined) return chosen;
    const def = actionOf(id)?.def ?? '';
    return id === 'copyLayout' && givenAway(def) ? '' : def;
  },

  /** The key that an action has now, as hints and menus show it. */
  label: (id: string): string => combinationName(hotkeys.get(id), isMac),

  name: (combination: string): string => combinationName(combination, isMac),

  /** The combination that a press would give to an action; empty when the action can't have it. */
  combo(event: KeyPress, id: string): string {
    const combination = combinationOf(event, isMac);
    return needsPrimary(combination) && !actionOf(id)?.primary ? '' : combination;
  },

  /** The action that a key press means in a scope, or an empty text. */
  match(event: KeyPress, scope: HotkeyScope = ''): string {
    const combination = combinationOf(event, isMac);
    if (!combination) return '';
    return actions.find((action) => (action.scope ?? '') === scope && hotkeys.get(action.id) === combination)?.id ?? '';
  },

  /** Gives an action a key, or none. Answers with the name of the action that had the key before. */
  set(id: string, combination: string): string {
    const action = actionOf(id);
    if (!action) throw new Error(`No action "${id}" has a key`);
    let loser = '';
    for (const other of actions) {
      if (!combination || other === action || other.scope !== action.scope) continue;
      if (hotkeys.get(other.id) !== combination) continue;
      changes.set(other.id, '');
      loser = other.name;
    }
    changes.delete(id);
    if (combination !== action.def || hotkeys.get(id) !== combination) changes.set(id, combination);
    store();
    return loser;
  },

  reset(): void {
    changes.clear();
    store();
  },

  changed: (): boolean => changes.size > 0,

  /** Reads the doctor's keys again after another window, or the reset of all preferences, changed them. */
  reload(): void {
    const stored = loadPref(KEY, '{}');
    // A storage that refused a change must not take it back from this window.
    if (stored === seen) return;
    seen = stored;
    changes = parse(stored);
  },
};

export function startHotkeys(): void {
  followPref(KEY, hotkeys.reload);
}
