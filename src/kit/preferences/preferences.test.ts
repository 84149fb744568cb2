// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { afterPrefs, changePref, followPref, pref, prefScale, savePref } from './preferences.ts';

/**
 * A window's own writes raise no storage event in it, so a change from another window is acted out
 * by hand.
 */
const changedElsewhere = (key: string | null) => dispatchEvent(new StorageEvent('storage', { key }));

test('a stored value that is none of the options counts as the default, sizes between them count', () => {
  for (const stored of ['dot', 'star', '']) {
    savePref('osr_cursor', stored);
    // An empty entry counts as absent, so the scale falls back to 1. Otherwise 1.4 is taken as it
    // is, without a look at the options.
    savePref('osr_textsize', stored && '1.4');
    expect([pref('osr_cursor'), prefScale('osr_textsize')]).toEqual([
      stored === 'dot' ? 'dot' : 'small',
      stored ? 1.4 : 1,
    ]);
  }
});

test('followers obey their own preference, and nobody wakes for what is none', () => {
  const called: string[] = [];
  afterPrefs(() => called.push('after'));
  followPref(['osr_aid_grid', 'osr_aid_loc'], () => called.push('aids'));
  followPref('osr_theme', () => called.push('theme'));
  const during = (work: () => void) => {
    called.length = 0;
    work();
    return called.join(' ');
  };
  expect(during(() => changePref('osr_theme', 'light'))).toBe('theme after');
  expect(during(() => changedElsewhere('osr_aid_loc'))).toBe('aids after');
  expect(during(() => changedElsewhere('osr_mouse'))).toBe('after');
  // The key is no preference, so applyPref returns before even the afterPrefs callbacks.
  expect(during(() => changedElsewhere('kvt_work_1.2.840'))).toBe('');
  // A null key becomes "*", which calls the followers in the order they joined and then "after",
  // though that one was registered first.
  expect(during(() => changedElsewhere(null))).toBe('aids theme after');
});
