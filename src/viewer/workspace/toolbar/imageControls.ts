/** The controls of the active viewport's image: brightness, colour, plane and thick slab. */

import { isCt } from '../../../dicom/header/imageTypes.ts';
import { CLUT_NAMES, type ColourTable } from '../../../dicom/painting/colourTables.ts';
import { addCommands } from '../../../kit/commands/commands.ts';
import { byId } from '../../../kit/dom.ts';
import { volumeGeometry } from '../../../volumes/volumeGeometry.ts';
import { app } from '../../display/app.ts';
import { ctUserPresets, userPresets } from '../../display/presets/storedPresets.ts';
import { drawAll, onRefreshUi, refreshUi } from '../../display/redraw.ts';
import { clearUserPresets, saveUserPreset } from '../presets/ownPresets.ts';
import { fillPresetList, presetList } from '../presets/presetList.ts';
import { updateXrayPresets } from '../presets/xrayPresets.ts';

/**
 * Ties the toolbar's preset list, colour table, invert box and plane buttons to the active
 * viewport. A choice changes the viewport or the shared state and redraws; the refresh handlers
 * then write the state back into the controls. The state therefore lives in the viewport and the
 * app, and the controls only mirror it.
 */
const clutList = () => byId<HTMLSelectElement>('clut');
const invertBox = () => byId<HTMLInputElement>('invert');

function choosePreset(): void {
  const { active } = app;
  const { value } = presetList();
  // Two entries of the list are actions, not presets, and must be caught before applyPreset gets
  // their value.
  if (value === 'save') saveUserPreset();
  else if (value === 'clear-u') void clearUserPresets();
  else if (active) {
    active.applyPreset(value);
    active.draw();
    refreshUi();
  }
  // A choice that was an action leaves the list on the viewport's own preset.
  presetList().value = active?.preset ?? 'file';
}

function chooseClut(): void {
  // The colour table belongs to the app and not to one viewport, hence the redraw of all.
  app.clut = clutList().value as ColourTable;
  drawAll();
}

function invert(): void {
  const { active } = app;
  if (!active) return;
  // Flips the viewport's own state and doesn't read the box, so the command and the box can share
  // this function; the refresh then sets the tick.
  active.view.invert = !active.view.invert;
  active.draw();
  refreshUi();
}

/** Windows in Hounsfield units suit CT alone, and kept presets of other images don't suit it. */
function refreshPresets(): void {
  // The first image speaks for the whole series; without a series it counts as not CT.
  const [first] = app.active?.series?.images ?? [];
  const ct = !!first && isCt(first);
  const own = ct ? ctUserPresets() : userPresets();
  updateXrayPresets(app.active?.image ?? null);
  for (const option of presetList().options) {
    const { value } = option;
    // For a CT the entries with ct: and c: show and those with u: hide; for other images it is the
    // reverse.
    if (/^(ct|c):/.test(value)) option.hidden = !ct;
    if (value.startsWith('u:')) option.hidden = ct;
    if (value === 'clear-u') option.hidden = !own.length;
  }
  presetList().value = app.active?.preset ?? 'file';
  clutList().value = app.clut;
  invertBox().checked = !!app.active?.view.invert;
}

/** A native axial series shows both its own plane and the axial one. */
function refreshPlanes(): void {
  const { active } = app;
  const geometry = active?.series ? volumeGeometry(active.series) : null;
  const isNative = !active || active.orientation === 'native';
  // In the native orientation the plane comes from the geometry, if the series has one; otherwise
  // only the native button is marked.
  const shown = isNative ? (geometry?.plane ?? 'native') : active.orientation;
  for (const button of document.querySelectorAll<HTMLButtonElement>('[data-orient]')) {
    const plane = button.dataset.orient!;
    // The native button needs just a series; the other planes also need a volume geometry.
    button.disabled = !active?.series || (plane !== 'native' && !geometry);
    const marked = !!active?.series && (plane === shown || (plane === 'native' && isNative));
    button.classList.toggle('active', marked);
    button.ariaPressed = String(marked);
  }
}

export function startImageControls(): void {
  // Both lists are filled before the first refresh, because a select given a value it has no
  // option for shows nothing.
  fillPresetList();
  clutList().append(...Object.entries(CLUT_NAMES).map(([id, name]) => new Option(name, id)));
  presetList().addEventListener('change', choosePreset);
  clutList().addEventListener('change', chooseClut);
  invertBox().addEventListener('change', invert);
  addCommands({ invert: { name: 'Инверсия', enabled: () => !!app.active?.series, run: invert } });
  onRefreshUi(refreshPresets);
  onRefreshUi(refreshPlanes);
}
