/** The controls above the full-window view. */
import type { ColourTable } from '../../../dicom/painting/colourTables.ts';
import { T } from '../../../i18n/language.ts';
import { keepRows } from '../../../kit/barRows/barRows.ts';
import { el } from '../../../kit/dom.ts';
import { use } from '../../../kit/registry.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { changeAppearance, render, renderStep, setSpin } from '../frames.ts';
import { close } from '../lifecycle.ts';
import { START_CAMERA, VIEWS } from '../scene/camera.ts';
import { middleOf, type RenderMode, startWindows, widthOf, windowAround } from '../scene/levels.ts';
import { CT_PRESETS, VR_PRESETS } from '../scene/presets.ts';
import { isCt } from '../scene/sampledVolume.ts';
import { type MouseAction, view } from '../state.ts';
import { button, type Choices, choice, follow, group, labelled, setText, shownWhile, slider } from './controls.ts';
import { editControls, stlControls } from './editControls.ts';
import { ACTION_NAMES, setLeft } from './mouseActions.ts';
import { phaseControls } from './phases.ts';

const MODES: Choices = [
  ['mip', 'MIP'],
  ['minip', 'MinIP'],
  ['vr', 'Объёмный рендеринг (VR)'],
];
const COLOURS: Choices = [
  ['gray', 'Серый'],
  ['rainbow', 'Радуга'],
  ['hot', 'Огонь'],
];
const BRIGHTNESS_HINT = 'Яркость (то же — правая кнопка мыши по горизонтали и вертикали)';
/**
 * Holds for the contrast slider only; windows set in other ways don't pass through it.
 */
const NARROWEST_BY_SLIDER = 0.02;

/**
 * Taken once for the whole bar, so view.st must be changed in place and never replaced. view.cam
 * is replaced on a reset and is therefore read through view each time.
 */
const { st } = view;
const inVr = () => st.mode === 'vr';

function backButton(): HTMLElement {
  const back = button('', close, { action: 'back' });
  // The bar is built once for the life of the page, while Vessels can be turned on and off later,
  // so the wording can't be fixed at building.
  follow(() => {
    const vessels = use('Vessels')?.on;
    setText(back, T(vessels ? '← К срезам Angio' : '← Вернуться в 2D'));
    back.title = T(vessels ? 'Вернуться к срезам и контурам Angio (Esc)' : 'Закрыть 3D и вернуться к снимкам (Esc)');
  });
  return back;
}

function modeControls(): HTMLElement {
  const mode = choice(
    'mode',
    MODES,
    () => st.mode,
    (value) => changeAppearance({ mode: value as RenderMode }),
  );
  const presets: Choices = Object.entries({ ...VR_PRESETS, ...CT_PRESETS }).map(([key, { name }]) => [key, name]);
  const preset = choice(
    'preset',
    presets,
    () => st.preset,
    (value) => changeAppearance({ preset: value }),
  );
  // The `in` binds tighter than `===`: an option shows when being a CT preset agrees with the
  // series being a CT. A CT gets the CT presets alone, any other series the rest.
  for (const option of preset.options) shownWhile(() => option.value in CT_PRESETS === isCt(view.series), option);
  const colour = choice(
    'colour',
    COLOURS,
    () => st.clut,
    (value) => changeAppearance({ clut: value as ColourTable }),
  );
  return group(
    labelled('Режим', mode),
    shownWhile(inVr, labelled('Пресет', preset)),
    shownWhile(() => !inVr(), labelled('Цвет', colour, 'Цветовая шкала проекции')),
  );
}

/**
 * Needs a loaded volume. Another series may arrive during the wait and bring windows of its own,
 * so the result is dropped unless the same series is still shown.
 */
async function resetWindows(): Promise<void> {
  const { vol, series } = view;
  const win = await startWindows(vol!, isCt(series));
  if (series === view.series) changeAppearance({ win });
}

function levelControls(): HTMLElement {
  const middle = () => middleOf(st.win[st.mode]);
  const width = () => widthOf(st.win[st.mode]);
  // Only the window of the current mode is replaced, so MIP, MinIP and VR each keep their own when
  // the mode changes.
  const setWindow = (newMiddle: number, newWidth: number) => {
    st.win[st.mode] = windowAround(newMiddle, newWidth);
    renderStep();
  };
  // The slider runs against the middle of the window, because a lower middle makes the picture
  // brighter: brightness 0.7 means a middle of 0.3. The width stays as it is.
  const brightness = slider(
    'brightness',
    [0, 1, 0.002],
    () => 1 - middle(),
    (value) => setWindow(1 - value, width()),
  );
  // Contrast is the reverse of the width: 0.9 gives a window 0.1 wide around the same middle. The
  // right end, 0.98, meets the narrowest width of 0.02, and the Math.max keeps a width of zero out
  // whatever the slider sends.
  const contrast = slider(
    'contrast',
    [0, 0.98, 0.002],
    () => 1 - width(),
    (value) => setWindow(middle(), Math.max(NARROWEST_BY_SLIDER, 1 - value)),
  );
  return group(
    // The bare word is translated as the name of the window/level tool, so the label comes from its hint.
    labelled(T(BRIGHTNESS_HINT).split(' (')[0]!, brightness, BRIGHTNESS_HINT),
    labelled('Контраст', contrast),
    button('Авто', resetWindows, { action: 'auto', hint: 'Яркость и контраст по самому объёму' }),
  );
}

function surfaceControls(): HTMLElement {
  const opacity = slider(
    'opacity',
    [0.1, 4, 0.05],
    () => st.opacity,
    (value) => {
      st.opacity = value;
      renderStep();
    },
  );
  const gloss = button('Блеск', () => changeAppearance({ gloss: !st.gloss }), {
    action: 'gloss',
    hint: 'Свет с бликом: поверхности выглядят объёмнее. Выключите, если блики мешают',
    on: () => st.gloss,
  });
  return shownWhile(inVr, group(labelled('Непрозрачность', opacity), gloss));
}

/**
 * Whenever the left button does something other than turning, the message says how to turn now,
 * since that moves to the right button.
 */
function chooseLeft(action: MouseAction): void {
  setLeft(action);
  showStatus(
    action === 'turn'
      ? '3D: левая кнопка — «Поворот», яркость — правой кнопкой'
      : `3D: левая кнопка — «${T(ACTION_NAMES[action])}», поворот — правой кнопкой или «Поворот»`,
  );
}

const segments = (buttons: HTMLElement[]) => el('div', { className: 'v3d-segments' }, ...buttons);

function leftButtonControls(): HTMLElement {
  const buttons = (Object.keys(ACTION_NAMES) as MouseAction[]).map((action) =>
    button(ACTION_NAMES[action], () => chooseLeft(action), {
      action,
      // With the scissors on, no button looks pressed, even though leftMode still names an action.
      on: () => view.leftMode === action && !view.scissors,
    }),
  );
  const title = T('Что делает левая кнопка мыши. Пока она не «Поворот», вращает правая кнопка');
  return Object.assign(group(T('Левая кнопка:'), segments(buttons)), { title });
}

function cameraControls(): HTMLElement {
  // Writes only the two angles into the camera, so everything else in it, such as what the mouse
  // has changed, survives a change of side.
  const lookFrom = (yaw: number, pitch: number) => {
    Object.assign(view.cam, { yaw, pitch });
    render();
  };
  // The camera changes at once, but the windows follow when startWindows is done, and
  // changeAppearance is then what applies them. Mode, preset, opacity and gloss stay as chosen.
  const reset = () => {
    view.cam = { ...START_CAMERA };
    return resetWindows();
  };
  const views = Object.entries(VIEWS).map(([action, { name, yaw, pitch }]) =>
    button(name, () => lookFrom(yaw, pitch), { action }),
  );
  const spin = { action: 'spin', hint: 'Объём медленно поворачивается сам', on: () => st.spin };
  return group(
    segments(views),
    button('⟳ Автоповорот', () => setSpin(!st.spin), spin),
    button('Сброс', reset, { action: 'reset' }),
  );
}

export function buildBar(): HTMLElement {
  // These five are built ahead of the bar because keepRows needs the same elements again.
  const [levels, surface, camera, edits, stl] = [
    levelControls(),
    surfaceControls(),
    cameraControls(),
    editControls(),
    stlControls(),
  ];
  const bar = el(
    'div',
    { className: 'v3d-bar', role: 'toolbar', ariaLabel: '3D' },
    group(backButton()),
    modeControls(),
    levels,
    surface,
    leftButtonControls(),
    camera,
    edits,
    stl,
    phaseControls(),
  );
  // The list has an order of its own, different from the one in the bar. The back button, the
  // mode, the left button and the phases are not handed over.
  keepRows(bar, 2, [stl, surface, levels, edits, camera]);
  return bar;
}
