/** The further ways to show a radiograph that its own file names. */

import type { ImageRecord, XrayDisplayOption } from '../../../base/records/images.ts';
import { xrayDisplay } from '../../../dicom/header/xrayDisplay.ts';
import { T } from '../../../i18n/language.ts';
import { app } from '../../display/app.ts';
import { isXrayPreset } from '../../display/presets/applyPreset.ts';
import { presetList } from './presetList.ts';

/** The image whose options are in the list. */
let listed: ImageRecord | null = null;

/** A table or a curve of the file has no width and level that could be kept. */
export function canSaveXrayWindow(image: ImageRecord | null, preset: string): boolean {
  const option = image && xrayDisplay(image, preset);
  return !option || !('lut' in option || option.fn === 'SIGMOID');
}

function entry(option: XrayDisplayOption): HTMLOptionElement {
  const kind = T('lut' in option ? 'Таблица VOI DICOM' : 'Окно DICOM');
  const label = `${kind} ${Number(option.id.split(':')[1]) + 1}`;
  const made = new Option(option.name ? `${label} · ${option.name}` : label, option.id);
  made.className = 'no-i18n';
  return made;
}

export function updateXrayPresets(image: ImageRecord | null): void {
  const list = presetList();
  const source = image?.xrayDisplayOptions?.length ? image : null;
  if (source !== listed) {
    listed = source;
    for (const option of [...list.options]) if (isXrayPreset(option.value)) option.remove();
    const before = list.querySelector('option[value="auto"]');
    // The first is what the file's own preset shows.
    for (const option of source?.xrayDisplayOptions?.slice(1) ?? []) list.insertBefore(entry(option), before);
  }
  const preset = app.active?.preset ?? 'file';
  const save = list.querySelector<HTMLOptionElement>('option[value="save"]');
  if (save) save.hidden = !canSaveXrayWindow(image, preset);
  // Even the same value makes the browser lay the whole page out, for each slice of a scroll.
  if (list.value !== preset) list.value = preset;
}
