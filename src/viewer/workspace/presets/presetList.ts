/** The list of brightness presets, which the brightness menu and the right panel share. */

import { byId } from '../../../kit/dom.ts';
import { CT_WINDOWS, type CtWindow } from '../../display/presets/ctWindows.ts';

/**
 * The keys are the values of the options, and so the preset names that a viewport bears.
 */
const AUTOMATIC = { file: 'Из файла', auto: 'Авто', contrast: 'Контрастнее', full: 'Весь диапазон' };

/**
 * The record type demands an entry for each CtWindow, and the order of the entries is their order
 * in the list.
 */
const CT_NAMES: Record<CtWindow, (window: string) => string> = {
  brain: (window) => `Мозг ${window}`,
  stroke: (window) => `Инсульт ${window}`,
  soft: (window) => `Мягкие ткани ${window}`,
  lung: (window) => `Лёгкие ${window}`,
  bone: (window) => `Кости ${window}`,
  liver: (window) => `Печень ${window}`,
  angio: (window) => `Сосуды ${window}`,
  subdural: (window) => `Субдуральное ${window}`,
  temporal: (window) => `Височная кость ${window}`,
  mediast: (window) => `Средостение ${window}`,
};

export const presetList = () => byId<HTMLSelectElement>('preset');

/** The entries that every doctor has. */
export function fillPresetList(): void {
  const windows = (Object.keys(CT_NAMES) as CtWindow[]).map((key) => {
    // The level comes before the width, both in the table and in the text of the entry.
    const [level, width] = CT_WINDOWS[key];
    return new Option(CT_NAMES[key](`${level}/${width}`), `ct:${key}`);
  });
  // Appends without clearing first, so a second call would double the entries. The automatic ones
  // come before the CT windows.
  presetList().append(...Object.entries(AUTOMATIC).map(([id, name]) => new Option(name, id)), ...windows);
}
