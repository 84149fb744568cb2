/** What is written and drawn over the images. */

import { T } from '../../../i18n/language.ts';
import { addCommands } from '../../../kit/commands/commands.ts';
import { openMenu } from '../../../kit/menu/dropdown.ts';
import type { MenuEntry } from '../../../kit/menu/menuItems.ts';
import { changePref, loadPref, type PrefKey, pref } from '../../../kit/preferences/preferences.ts';
import { CHOICES, type ValueOf } from '../../../kit/preferences/sections.ts';
import { openSettings } from '../../../kit/settings/settings.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { AIDS, app } from '../../display/app.ts';

type Level = ValueOf<'osr_ann'>;

/** Longer than in the preferences, where the heading says what they are. */
const ANNOTATIONS: [Level, string][] = [
  ['full', 'Все надписи'],
  ['standard', 'Стандарт: пациент, серия, срез'],
  ['anon', 'Все, без данных пациента'],
  ['basic', 'Базовые: срез и яркость'],
  ['graphic', 'Только стороны'],
  ['none', 'Нет надписей'],
];

/**
 * The key must be in CHOICES, or the callers fail on undefined.
 */
const choice = (key: PrefKey) => CHOICES.find((one) => one.key === key)!;

/** The options of a preference, as they stand in the preferences dialog. */
const optionsOf = (kind: string, key: PrefKey): MenuEntry[] =>
  choice(key).opts.map(([value, name]) => ({ id: `${kind}:${value}`, name, html: '', checked: pref(key) === value }));

/**
 * Rebuilt at each opening, so the ticks show the present values. The ids tell pickText() what to
 * change: `size:`, `small:` and `aid:` stand before a value, while an annotation level stands
 * bare.
 */
function entries(): MenuEntry[] {
  return [
    { header: 'Надписи на снимке' },
    ...ANNOTATIONS.map(([id, name]) => ({ id, name, checked: app.annotations === id })),
    '-',
    { header: 'Размер надписей' },
    ...optionsOf('size', 'osr_textsize'),
    '-',
    { header: 'В маленьких окнах' },
    ...optionsOf('small', 'osr_ann_small'),
    '-',
    { header: 'Помощники на снимке' },
    ...Object.values(AIDS).map((key) => ({ id: `aid:${key}`, name: choice(key).title, checked: pref(key) === '1' })),
    '-',
    { id: 'settings', name: 'Настройки надписей…' },
  ];
}

/**
 * `size:x` splits into the kind `size` and the value `x`. A bare `full` becomes the kind, with an
 * empty value, and reaches the last branch, which takes the whole id as the level. So no level may
 * be called `settings`, `aid`, `small` or `size`.
 */
function pickText(id: string): void {
  const [kind, value = ''] = id.split(':');
  if (kind === 'settings') void openSettings('view');
  else if (kind === 'aid') {
    const key = value as (typeof AIDS)[keyof typeof AIDS];
    // The value is itself the key of the preference. Anything but '1' counts as off, so a click
    // turns it on.
    changePref(key, pref(key) === '1' ? '0' : '1');
  } else if (kind === 'small') changePref('osr_ann_small', value as ValueOf<'osr_ann_small'>);
  else if (kind === 'size') {
    changePref('osr_textsize', value as ValueOf<'osr_textsize'>);
    // Found because the menu's ids were made from these same options.
    const name = choice('osr_textsize').opts.find(([size]) => size === value)![1];
    showStatus(`Размер надписей: ${T(name).toLowerCase()}`);
  } else changePref('osr_ann', id as Level);
}

function cycleAnnotations(): void {
  const now = ANNOTATIONS.findIndex(([id]) => id === loadPref('osr_ann', 'full'));
  // Follows the order of ANNOTATIONS: from `none`, index 5, (5 + 1) % 6 gives 0, which is `full`.
  // A level that isn't in the list has index -1 and leads to `full` as well.
  const [next, name] = ANNOTATIONS[(now + 1) % ANNOTATIONS.length]!;
  changePref('osr_ann', next);
  showStatus(`Надписи на снимке: ${T(name).toLowerCase()}`);
}

export function startTextsMenu(): void {
  addCommands({
    texts: {
      name: 'Надписи на снимке…',
      label: 'Надписи',
      icon: 'ann',
      key: '⇧A',
      menu: true,
      run: (button) => openMenu(button!, entries(), pickText),
    },
    annotations: { name: 'Надписи на снимке по кругу', run: cycleAnnotations },
  });
}
