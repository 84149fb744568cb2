/** The controls of the active window's image: brightness, colour, plane and thick slab. */
import { app } from '../../display/app.ts';
import { CLUT_NAMES, type ColourTable } from '../../display/pixels/colourTables.ts';
import { ctUserPresets, userPresets } from '../../display/presets/ownPresets.ts';
import { drawAll, onRefreshUi, refreshUi } from '../../display/redraw.ts';
import { byId } from '../../kit/dom.ts';
import { use } from '../../kit/registry.ts';
import { volumeGeometry } from '../../volumes/volumeGeometry.ts';
import { fillPresetList, presetList } from '../presets/presetList.ts';

/**
 * Both are called through the registry with `?.`, so choosing them in the list does nothing until
 * they are provided.
 */
declare module '../../kit/registry.ts' {
  interface PageModules {
    /** Keep the active window's brightness, or forget what was kept. */
    saveUserPreset(): void;
    clearUserPresets(): void;
  }
}

const clutList = () => byId<HTMLSelectElement>('clut');
const invertBox = () => byId<HTMLInputElement>('invert');

function choosePreset(): void {
  const { active } = app;
  const { value } = presetList();
  // Two entries in the preset list are commands, not presets, and work through the registry; any
  // other value is applied to the active viewport.
  if (value === 'save') use('saveUserPreset')?.();
  else if (value === 'clear-u') use('clearUserPresets')?.();
  else if (active) {
    active.applyPreset(value);
    active.draw();
    refreshUi();
  }
}

function chooseClut(): void {
  // The colour table belongs to the whole window, so every viewport is redrawn. Inversion belongs
  // to one viewport's view, so `invert` redraws just that one.
  app.clut = clutList().value as ColourTable;
  drawAll();
}

function invert(): void {
  const { active } = app;
  if (!active) return;
  active.view.invert = invertBox().checked;
  active.draw();
}

/** Windows in Hounsfield units suit CT alone, and kept presets of other images don't suit it. */
function refreshPresets(): void {
  // The first image speaks for the whole series. With no series in the active viewport the answer
  // is false, so the list is the one for other images.
  const isCt = app.active?.series?.images[0]?.modality === 'CT';
  const own = isCt ? ctUserPresets() : userPresets();
  use('updateXrayPresets')?.(app.active?.image ?? null);
  for (const option of presetList().options) {
    const { value } = option;
    // Values that begin with `ct:` or `c:` show for CT alone, those with `u:` for everything else.
    // The entry for clearing shows only while there are kept presets of the matching sort.
    if (/^(ct|c):/.test(value)) option.hidden = !isCt;
    if (value.startsWith('u:')) option.hidden = isCt;
    if (value === 'clear-u') option.hidden = !own.length;
  }
  // Setting `value` or `checked` from a script fires no `change` event, so this refresh doesn't
  // run the handlers that call for it.
  presetList().value = app.active?.preset ?? 'file';
  clutList().value = app.clut;
  invertBox().checked = !!app.active?.view.invert;
}

/** A native axial series shows both its own plane and the axial one. */
function refreshPlanes(): void {
  const { active } = app;
  const geometry = active?.series ? volumeGeometry(active.series) : null;
  const isNative = !active || active.orientation === 'native';
  // A native view is marked by the plane its geometry gives, or as `native` when there is no
  // geometry. A reformatted view is marked by its chosen orientation alone.
  const shown = isNative ? (geometry?.plane ?? 'native') : active.orientation;
  for (const button of document.querySelectorAll<HTMLButtonElement>('[data-orient]')) {
    const plane = button.dataset.orient!;
    // Without a volume geometry only the native button works; without a series none does.
    button.disabled = !active?.series || (plane !== 'native' && !geometry);
    const marked = !!active?.series && (plane === shown || (plane === 'native' && isNative));
    button.classList.toggle('active', marked);
    button.ariaPressed = String(marked);
  }
}

export function startImageControls(): void {
  fillPresetList();
  // Options have to exist before a refresh selects one, since a select that is given an unknown
  // value shows nothing.
  clutList().append(...Object.entries(CLUT_NAMES).map(([id, name]) => new Option(name, id)));
  presetList().addEventListener('change', choosePreset);
  clutList().addEventListener('change', chooseClut);
  invertBox().addEventListener('change', invert);
  onRefreshUi(refreshPresets);
  onRefreshUi(refreshPlanes);
}
