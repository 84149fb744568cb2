/** The doctor's own brightness presets: kept, listed, applied by number, forgotten. */

import { isCt } from '../../../dicom/header/imageTypes.ts';
import { percentiles } from '../../../dicom/painting/percentiles.ts';
import { quoted, T } from '../../../i18n/language.ts';
import { addCommands } from '../../../kit/commands/commands.ts';
import { askConfirmation } from '../../../kit/dialogs/confirm.ts';
import { hotkeys } from '../../../kit/hotkeys/hotkeys.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { app } from '../../display/app.ts';
import { viewerEvents } from '../../display/events.ts';
import { CT_WINDOWS, type CtWindow } from '../../display/presets/ctWindows.ts';
import {
  CT_PRESETS_KEY,
  ctUserPresets,
  MR_PRESETS_KEY,
  storeCtPresets,
  storeUserPresets,
  type UserPreset,
  userPresets,
} from '../../display/presets/storedPresets.ts';
import { refreshUi } from '../../display/redraw.ts';
import type { Viewport } from '../../display/viewport.ts';
import { askCtWindow } from './ctWindowDialog.ts';
import { presetList } from './presetList.ts';
import { canSaveXrayWindow, updateXrayPresets } from './xrayPresets.ts';

const SLOTS = [1, 2, 3, 4, 5] as const;
const NOT_KEPT = 'Не удалось сохранить: хранилище окна не приняло запись';

/**
 * The first image of the active series speaks for the whole series. Without an active series the
 * answer is false.
 */
const onCt = () => {
  const [first] = app.active?.series?.images ?? [];
  return !!first && isCt(first);
};
const levels = ({ wc, ww }: { wc: number; ww: number }) => `${Math.round(wc)}/${Math.round(ww)}`;
/**
 * Adds the hotkey of the slot after a dot, or leaves the text alone when the slot has no key.
 */
const withKey = (text: string, slot: number) => [text, hotkeys.label(`wlUser${slot}`)].filter(Boolean).join(' · ');
const keyName = (slot: number) => hotkeys.label(`wlUser${slot}`) || `№${slot}`;

function apply(viewport: Viewport, preset: string): void {
  viewport.applyPreset(preset);
  viewport.draw();
  refreshUi();
}

/** The free slot, else the one whose preset was kept longest ago. */
function slotFor(kept: readonly UserPreset[]): number {
  // When no slot is free, the list cannot be empty, so the reduce below has a first item to start
  // from. A preset without a time counts as 0 and is therefore replaced before those that have
  // one.
  const free = SLOTS.find((slot) => !kept.some(({ n }) => n === slot));
  return free ?? kept.reduce((oldest, one) => ((one.at ?? 0) < (oldest.at ?? 0) ? one : oldest)).n;
}

/**
 * Keeps the current brightness of the active viewport. On CT the doctor is asked for a name and a
 * slot; elsewhere the slot is chosen by slotFor, and the window is stored relative to the pixel
 * values of the image.
 */
export function saveUserPreset(): void {
  const { active } = app;
  if (!active?.image) return;
  if (onCt()) {
    void saveCtPreset(active);
    return;
  }
  if (!active.image.pixels || !canSaveXrayWindow(active.image, active.preset)) return;
  const [p1 = 0, p99 = 0] = percentiles(active.image.pixels, [0.01, 0.99]);
  // At least 1, so that an image of a single value does not lead to a division by zero.
  const range = Math.max(1, p99 - p1);
  const { wc, ww } = active.view;
  // Read now: another window may have kept one meanwhile.
  const kept = userPresets();
  const n = slotFor(kept);
  // The edges of the window as fractions of the span between the two percentiles. With p1 = 100,
  // p99 = 1100, a level of 600 and a width of 800, the edges 200 and 1000 become 0.1 and 0.9. An
  // edge outside the span gives a fraction below 0 or above 1.
  const own = { n, lo: (wc - ww / 2 - p1) / range, hi: (wc + ww / 2 - p1) / range, at: Date.now() };
  if (!storeUserPresets([...kept.filter((one) => one.n !== n), own])) {
    showStatus(T(NOT_KEPT));
    return;
  }
  fillUserPresets();
  // A "u:" preset is named by its place in the stored list, not by its slot, so the place is
  // looked up again after the list was changed.
  active.preset = `u:${userPresets().findIndex((one) => one.n === n)}`;
  refreshUi();
  showStatus(T(withKey(`Яркость сохранена как «Мой ${n}»`, n)));
}

/**
 * Works on the viewport it was called with, even if another one becomes active while the dialog is
 * open. A "c:" preset is named by its slot, unlike a "u:" one.
 */
async function saveCtPreset(viewport: Viewport): Promise<void> {
  const own = await askCtWindow(viewport.view);
  if (!own) {
    refreshUi();
    return;
  }
  // Whatever was kept in the chosen slot is dropped, so that a slot holds one window at most.
  if (!storeCtPresets([...ctUserPresets().filter(({ n }) => n !== own.n), own])) {
    showStatus(T(NOT_KEPT));
    return;
  }
  fillUserPresets();
  apply(viewport, `c:${own.n}`);
  showStatus(withKey(`${T('Окно сохранено:')} «${quoted(own.name)}» ${levels(own)}`, own.n));
}

export async function clearUserPresets(): Promise<void> {
  // Settled before the question, so that what is deleted is the kind the doctor was asked about,
  // even if another series becomes active meanwhile.
  const ct = onCt();
  const count = (ct ? ctUserPresets() : userPresets()).length;
  const question = ct ? `Удалить все свои окна КТ (${count})?` : `Удалить все свои пресеты яркости (${count})?`;
  // With nothing kept there is nothing to lose, so no question is asked.
  if (count && !(await askConfirmation(question, 'Удалить'))) {
    refreshUi();
    return;
  }
  const done = ct ? storeCtPresets([]) : storeUserPresets([]);
  const { active } = app;
  // The preset that the viewport names is to be gone from the list, so its brightness counts as
  // set by hand from here on.
  if (active && /^[cu]:/.test(active.preset)) active.preset = 'custom';
  fillUserPresets();
  refreshUi();
  showStatus(T(!done ? NOT_KEPT : ct ? 'Свои окна КТ удалены' : 'Свои пресеты удалены'));
}

/** Rebuilds the doctor's part of the list. */
function fillUserPresets(): void {
  const list = presetList();
  // Goes over a copy, because the options collection shrinks with each removal and entries would
  // be skipped. The pattern wants the colon right after the letter, so the built-in "ct:" entries
  // stay.
  for (const option of [...list.options]) if (/^([uc]:|save$|clear-u$)/.test(option.value)) option.remove();
  const ct = ctUserPresets().map((own) => {
    const option = new Option(`${own.name} ${levels(own)}`, `c:${own.n}`);
    option.className = 'no-i18n';
    return option;
  });
  list.append(
    ...userPresets().map(({ n }, place) => new Option(`Мой ${n}`, `u:${place}`)),
    ...ct,
    new Option('Сохранить текущую…', 'save'),
    new Option('Удалить мои', 'clear-u'),
  );
  // Removing the chosen entry makes the browser select another one, so the value is set again from
  // the active viewport.
  list.value = app.active?.preset ?? 'file';
}

/**
 * Applies a built-in CT window and reads its name for the message from the list entry, so that
 * both show the same text.
 */
function ctWindow(key: CtWindow): void {
  const { active } = app;
  if (!active?.series) return;
  if (!onCt()) {
    showStatus(T('Окна КТ работают только на КТ-сериях'));
    return;
  }
  apply(active, `ct:${key}`);
  const name = presetList().querySelector(`option[value="ct:${key}"]`)?.textContent ?? '';
  showStatus(T(`Окно КТ: ${name}`));
}

/**
 * The same slot number means an own CT window on CT and a stored brightness on other series. An
 * empty slot leads to a hint on how to fill it.
 */
function userPresetByNumber(slot: number): void {
  const { active } = app;
  if (onCt()) {
    const own = ctUserPresets().find(({ n }) => n === slot);
    if (!own) {
      const where = 'сохраните его в списке яркости («Сохранить текущую…»)';
      showStatus(T(`На ${keyName(slot)} нет окна КТ: ${where}`));
      return;
    }
    // There is an active viewport here, since onCt is true only when its series has an image.
    apply(active!, `c:${slot}`);
    showStatus(`${T('Окно КТ:')} ${quoted(own.name)} ${levels(own)}`);
    return;
  }
  // From the slot to the place in the list: with slots 2 and 5 kept in this order, slot 5 becomes
  // "u:1".
  const place = userPresets().findIndex(({ n }) => n === slot);
  if (place < 0 || !active?.series) {
    const how = 'настройте яркость и выберите «Сохранить текущую…» в списке яркости';
    showStatus(T(`«Мой ${slot}» не сохранён: ${how}`));
    return;
  }
  apply(active, `u:${place}`);
}

export function startOwnPresets(): void {
  viewerEvents.on('imageChanged', (viewport) => viewport === app.active && updateXrayPresets(viewport.image));
  fillUserPresets();
  // The browser fires this event in the other windows of the same origin, not in the one that
  // wrote. The key is null when the whole storage was cleared, and then the list is rebuilt too.
  addEventListener('storage', ({ key }) => {
    if (key && key !== MR_PRESETS_KEY && key !== CT_PRESETS_KEY) return;
    // The places in the list may mean other presets now; the brightness itself stays.
    for (const viewport of app.viewports) if (/^u:/.test(viewport.preset)) viewport.preset = 'custom';
    fillUserPresets();
    refreshUi();
  });
  for (const slot of SLOTS)
    addCommands({ [`wlUser${slot}`]: { name: `Мой пресет яркости ${slot}`, run: () => userPresetByNumber(slot) } });
  for (const key of Object.keys(CT_WINDOWS) as CtWindow[])
    addCommands({ [`ct_${key}`]: { name: 'Окно КТ', run: () => ctWindow(key) } });
}
