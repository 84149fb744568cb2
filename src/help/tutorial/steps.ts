/** The steps of the tutorial. Each is done by doing it, so each knows what to compare with its beginning. */
import type { ReformattedImage } from '../../base/records/volumes.ts';
import { byId } from '../../kit/dom.ts';
import { pref } from '../../kit/preferences/preferences.ts';
import { app } from '../../viewer/display/app.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { formsVolume } from '../../viewer/studies/blocks/askBlock.ts';

/** A step while it is shown. Everything is asked again at every poll. */
export interface RunningStep {
  /**
   * A function, because the wording of some steps changes with what the doctor has done so far.
   */
  text(): string;
  /** What to light up. */
  target?(): Element | null;
  /** Absent where the doctor just reads on. */
  done?(): boolean;
}

export interface Step {
  id: string;
  title: string;
  slab?: true;
  /** `left` is aborted when the step goes. */
  begin(left: AbortSignal): RunningStep;
}

/**
 * Looked up at each call, so a step follows the doctor into another window. There must be at least
 * one.
 */
const viewport = (): Viewport => app.active ?? app.viewports[0]!;
/**
 * Counts over all lists in app.measures, not just those of the active window.
 */
const measurements = () => [...app.measures.values()].reduce((count, list) => count + list.length, 0);
/**
 * Null for an element that is missing or not rendered, so that callers can fall back to another
 * one.
 */
const ifShown = (element: Element | null) => (element?.checkVisibility() ? element : null);
/** The entry while its menu is open, else the button that opens it. */
const inMenu = (id: string, button: string) =>
  ifShown(document.querySelector(`#menu [data-id="${id}"]`)) ?? byId(button);

/**
 * Keyed by the mouse setting. The text is looked up at each poll, so it follows a change of the
 * setting during the step.
 */
const BRIGHTNESS = {
  wl: 'Зажмите левую кнопку мыши на снимке и потяните в стороны и вверх-вниз.',
  scroll: 'Зажмите среднюю кнопку (колесо) на снимке и потяните в стороны и вверх-вниз.',
  right: 'Зажмите правую кнопку мыши на снимке и потяните в стороны и вверх-вниз.',
};

const NO_VOLUME = 'Выберите серию с единым объёмом. Этот шаг можно пропустить.';
const slabMode = () => viewport().slab.mode;
const showsSlab = () => !!(viewport().image as ReformattedImage | null)?.slab;
/**
 * False while no image is there or slabDragMm is set, so a step is not done halfway through a
 * drag.
 */
const isBuilt = () => !!viewport().image && viewport().slabDragMm === null;
/**
 * Asks for the chosen mode and for the image itself, since the mode alone does not tell that the
 * picture already shows the slab.
 */
const isMipOn = () => slabMode() === 'mip' && showsSlab() && isBuilt();
const isThin = () => slabMode() === 'none' && !showsSlab() && isBuilt();
const sliceBar = () => ifShown(viewport().parts.scroll);
const mipEntry = () => inMenu('slab:mip', 'btn-3d');

/** On a series that forms no volume the step only says so. */
const needingVolume = ({ text, target, done }: Required<RunningStep>): RunningStep => ({
  // Checked at each poll and not once at the beginning, so choosing a fitting series brings the
  // real step back.
  text: () => (formsVolume(viewport()) ? text() : NO_VOLUME),
  target: () => (formsVolume(viewport()) ? target() : null),
  // Never done without a volume; the doctor has to change the series or skip.
  done: () => formsVolume(viewport()) && done(),
});

/**
 * The middle case is a slab of another mode: there the text sends the doctor to the menu, and
 * mipTarget does not point at the bar.
 */
function mipText(): string {
  if (isMipOn()) return 'MIP уже включён. На следующем шаге можно изменить толщину.';
  if (slabMode() !== 'none' && slabMode() !== 'mip') return 'В меню «MPR и 3D» выберите «MIP — самое яркое».';
  return 'Потяните верхний или нижний треугольник на полосе справа от снимка. Можно также выбрать «MIP — самое яркое» в меню «MPR и 3D».';
}

function mipTarget(): Element {
  const entry = mipEntry();
  // True when the menu entry is not showing and the mode is none or mip. An open menu takes
  // precedence, so its entry is lit up.
  const byBar = entry.id === 'btn-3d' && ['none', 'mip'].includes(slabMode());
  // Falls back to the menu button when the bar is not visible.
  return (byBar && sliceBar()) || entry;
}

/**
 * Done when the thickness differs from the one at the beginning, within the same window and
 * series.
 */
function beginThickness(): RunningStep {
  const now = () => (isMipOn() ? { of: viewport(), series: viewport().series, mm: viewport().slab.mm } : null);
  // Null when MIP is off at the start. The first thickness seen later then becomes the one to
  // compare with.
  let first = now();
  return needingVolume({
    text: () =>
      slabMode() === 'mip'
        ? 'Потяните один из треугольников на полосе дальше от середины или обратно к ней. В заголовке окна изменится толщина MIP.'
        : 'Включите MIP через «MPR и 3D», затем потяните треугольник на полосе справа от снимка.',
    target: () => (slabMode() === 'mip' ? sliceBar() : mipEntry()),
    done() {
      const slab = now();
      if (!slab) return false;
      // Another window or series brings its own thickness, which must not pass for a change by the
      // doctor, so the comparison starts afresh. Going from 10 to 15 mm in the same window and
      // series is done.
      if (first?.of !== slab.of || first.series !== slab.series) first = slab;
      return slab.mm !== first.mm;
    },
  });
}

/**
 * Needs both a press of the button and a visible effect, so neither zooming by hand nor opening
 * the menu is enough.
 */
function beginReset(left: AbortSignal): RunningStep {
  const { zoom, wc } = viewport().view;
  let pressed = false;
  const notePress = () => {
    pressed = true;
  };
  // The signal takes the listener off when the step goes; otherwise each repeat would leave one
  // more on the button.
  byId('btn-reset').addEventListener('click', notePress, { signal: left });
  return {
    text: () => 'Нажмите «Сброс» вверху справа: масштаб и яркость окна вернутся.',
    // Before the press the button is lit up, afterwards the menu entry if it is showing.
    target: () => (pressed ? inMenu('view', 'btn-reset') : byId('btn-reset')),
    // A zoom of 1 at the beginning may leave the reset nothing to change, so there the press alone
    // counts.
    done: () => pressed && (Math.abs(viewport().view.zoom - zoom) > 0.001 || viewport().view.wc !== wc || zoom === 1),
  };
}

/**
 * Shown in this order, and some steps build on earlier ones: reset on a changed zoom, delete on a
 * drawn line, thickness on a MIP.
 */
export const STEPS: readonly Step[] = [
  {
    id: 'mouse',
    title: 'Мышь',
    begin: () => ({ text: () => 'Выберите, как вам привычнее. Поменять можно в любой момент: Настройки → Мышь.' }),
  },
  {
    id: 'scroll',
    title: 'Листание',
    begin() {
      const { index } = viewport();
      return {
        text: () => 'Наведите курсор на снимок и покрутите колесо мыши — срезы листаются.',
        // Three slices in either direction, so a slight touch of the wheel does not pass.
        done: () => Math.abs(viewport().index - index) >= 3,
      };
    },
  },
  {
    id: 'wl',
    title: 'Яркость и контраст',
    begin() {
      const { ww, wc } = viewport().view;
      return {
        text: () => BRIGHTNESS[pref('osr_mouse')],
        // Either value may move, by more than a twentieth of the first width: from a width of 400,
        // by more than 20.
        done: () => Math.max(Math.abs(viewport().view.ww - ww), Math.abs(viewport().view.wc - wc)) > 0.05 * ww,
      };
    },
  },
  {
    id: 'zoom',
    title: 'Масштаб',
    begin() {
      const { zoom } = viewport().view;
      return {
        text: () =>
          pref('osr_mouse') === 'right'
            ? 'Зажмите обе кнопки мыши сразу и потяните вверх или вниз.'
            : 'Зажмите правую кнопку мыши на снимке и потяните вверх или вниз.',
        // Relative to the zoom at the beginning: from 2 it takes more than 2.3 or less than 1.7.
        done: () => Math.abs(viewport().view.zoom - zoom) > 0.15 * zoom,
      };
    },
  },
  { id: 'reset', title: 'Вернуть как было', begin: beginReset },
  {
    id: 'series',
    title: 'Другая серия',
    begin() {
      // Remembers the series of each window. A window added later is not in the map, so any series
      // in it counts as another one.
      const shown = new Map(app.viewports.map((one) => [one, one.series?.uid]));
      return {
        text: () =>
          'Слева — серии исследования. Перетащите любую мышью в окно со снимком: она откроется там, куда вы её отпустили.',
        target: () => byId('series'),
        done: () => app.viewports.some((one) => one.series && one.series.uid !== shown.get(one)),
      };
    },
  },
  {
    id: 'measure',
    title: 'Измерение',
    begin() {
      const count = measurements();
      return {
        text: () => 'Нажмите «Измерить» вверху и проведите линию по снимку. Длина появится рядом с линией.',
        target: () => inMenu('length', 'btn-roi'),
        done: () => measurements() > count,
      };
    },
  },
  {
    id: 'delete',
    title: 'Убрать измерение',
    begin() {
      const count = measurements();
      return {
        text: () => 'Щёлкните по линии — она выделится. Нажмите Delete, и измерение исчезнет.',
        // With no measurement at the beginning there is nothing to remove, and the step is done at
        // once.
        done: () => count === 0 || measurements() < count,
      };
    },
  },
  {
    id: 'layout',
    title: 'Несколько окон',
    begin() {
      const { layout } = app;
      return {
        text: () => 'Нажмите «Окна» вверху и выберите другую сетку, например 2 × 2.',
        target: () => byId('btn-layout'),
        done: () => app.layout !== layout,
      };
    },
  },
  {
    id: 'expand',
    title: 'Развернуть окно',
    begin() {
      // Null stands for no enlarged window, whether the field is null or undefined. The step asks
      // for the opposite of this state, so it works from either one.
      const enlarged = app.maxVp ?? null;
      return {
        text: () =>
          enlarged
            ? 'Нажмите значок в заголовке развернутого окна, чтобы вернуть все окна.'
            : 'Нажмите значок разворота в заголовке окна со снимком. Если окно одно, сначала выберите сетку из нескольких окон.',
        target: () => ifShown(viewport().parts.enlarge),
        done: () => (app.maxVp ?? null) !== enlarged,
      };
    },
  },
  {
    id: 'mip',
    title: 'MIP на снимке',
    slab: true,
    begin: () => needingVolume({ text: mipText, target: mipTarget, done: isMipOn }),
  },
  { id: 'mip-thickness', title: 'Толщина MIP', slab: true, begin: beginThickness },
  {
    id: 'thin',
    title: 'Обычный срез',
    slab: true,
    // May be done from the start, in which case the text says so and sends the doctor on.
    begin: () => ({
      text: () =>
        isThin() ? 'Обычный срез уже включён. Нажмите «Дальше».' : 'В меню «MPR и 3D» выберите «Обычный срез».',
      target: () => inMenu('slab:none', 'btn-3d'),
      done: isThin,
    }),
  },
  {
    id: 'end',
    title: 'Готово',
    // Has neither target nor done, as there is nothing left to do but read.
    begin: () => ({
      text: () => 'Это основа. Остальное — в справке (F1). Пройти обучение заново: Настройки → Обучение.',
    }),
  },
];
