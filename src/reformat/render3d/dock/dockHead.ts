/** The title row of the docked view. */
import { T } from '../../../i18n/language.ts';
import { el } from '../../../kit/dom.ts';
import { use } from '../../../kit/registry.ts';
import { app } from '../../../viewer/display/app.ts';
import { toggleMaximize } from '../../../viewer/display/grid/enlarging.ts';
import { hasEdit, undoAllEdits } from '../edits/edits.ts';
import { button, type Choices, choice, follow, setText, shownWhile } from '../panel/controls.ts';
import { LUNG_DISPLAYS, type LungDisplay } from '../scene/lungTexture.ts';
import { isCt } from '../scene/sampledVolume.ts';
import { view } from '../state.ts';
import { chooseLungs } from './lungs.ts';

const { bones, both, right, left, bonesAndLungs } = LUNG_DISPLAYS;
/**
 * The values are strings because the options of a select hold strings; anatomyChoice turns them
 * back with Number.
 */
const ANATOMY: Choices = [
  [`${bones}`, 'Кости'],
  [`${both}`, 'Оба лёгких'],
  [`${right}`, 'Правое лёгкое'],
  [`${left}`, 'Левое лёгкое'],
  [`${bonesAndLungs}`, 'Кости и лёгкие'],
];

/** Lungs and marks are offered on these only. */
export const docksAxialCt = (): boolean => !!view.dock && isCt(view.series) && view.srcVol?.plane === 'axial';

/**
 * One element for the whole module, so that syncDockSize can update it from anywhere without
 * looking it up.
 */
const sizeButton = el('button', { type: 'button', className: 'v3d-size', onclick: toggleDockSize }, '⤢');

export function toggleDockSize(): void {
  if (view.dock) toggleMaximize(view.dock.host);
}

/**
 * Reads the size from app.maxVp and keeps no flag of its own, so a view enlarged or restored by
 * other means is shown correctly at the next call.
 */
export function syncDockSize(): void {
  const expanded = !!view.dock && app.maxVp === view.dock.host;
  sizeButton.title = sizeButton.ariaLabel = T(expanded ? 'Вернуть четыре окна' : 'Развернуть 3D');
  sizeButton.ariaPressed = String(expanded);
}

/**
 * While the lungs are being sought, the list shows the requested side from findingLungs and is
 * disabled; afterwards it shows what is really displayed. That may differ from the request: a
 * single lung becomes both when the two could not be separated.
 */
function anatomyChoice(): HTMLElement {
  const list = choice(
    'anatomy',
    ANATOMY,
    () => `${view.dock?.findingLungs ?? view.st.lungSide}`,
    (value) => void chooseLungs(Number(value) as LungDisplay),
  );
  list.ariaLabel = T('Что показать в 3D');
  list.title = T('Лёгкие выделяются по плотности. Сверьте границы со срезами.');
  const single = [...list.options].filter(({ value }) => value === `${right}` || value === `${left}`);
  follow(() => {
    list.toggleAttribute('disabled', !!view.dock?.findingLungs);
    // Compared with false on purpose: before the first search there is no lung record, and
    // undefined must leave the single lungs selectable.
    for (const option of single) option.toggleAttribute('disabled', view.dock?.lung?.separate === false);
  });
  // The module is required here because findLungs calls it without checking that it is there.
  return shownWhile(() => docksAxialCt() && !!use('lungMask'), list);
}

/** The full-window view keeps its edits for the docked one, which has no buttons that would show them. */
function editedNote(): HTMLElement {
  const text = el('span');
  // One text for all edits: removed bones take precedence when parts were cut out as well.
  follow(() => setText(text, T(hasEdit('bone') ? 'Кости убраны в 3D раньше' : 'Часть объёма вырезана в 3D раньше')));
  const restore = button('Вернуть', undoAllEdits, { action: 'restore' });
  const note = el('div', { className: 'v3d-note v3d-edited' }, text, restore);
  return shownWhile(() => !!view.dock && view.ops.length > 0, note);
}

export function dockHead(): HTMLElement[] {
  const planeName = el('span', { className: 'v3d-plane' });
  // Runs again at each refresh of the controls. Without a plane the name becomes empty and the
  // colour falls back to that of the style sheet.
  follow(() => {
    const plane = view.dock?.plane;
    setText(planeName, T(plane?.label ?? ''));
    planeName.style.color = plane?.colour ?? '';
    syncDockSize();
  });
  const head = el('div', { className: 'vp-head v3d-head' }, el('b', {}, '3D'), anatomyChoice(), planeName, sizeButton);
  const note = el('div', { className: 'overlay v3d-note' }, T('Приблизительная маска лёгких'));
  // Three separate elements, each with its own condition. The note on the approximate mask depends
  // on the side displayed, not on whether a search has succeeded.
  return [shownWhile(() => !!view.dock, head), shownWhile(() => view.st.lungSide !== bones, note), editedNote()];
}
