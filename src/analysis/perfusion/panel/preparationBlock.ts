/** The block for the brain mask, the phases of baseline and first pass, and the head's motion. */

import { clamp } from '../../../base/numbers.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { unambiguous } from '../../../i18n/language.ts';
import { el } from '../../../kit/dom.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { Charts } from '../../../viewer/charts/charts.ts';
import { app } from '../../../viewer/display/app.ts';
import { runReported } from '../../../viewer/launcher/programs.ts';
import { button, buttonRow, choice, folding, legend, note, slider } from '../controls.ts';
import { rowOf, rows, times, wholePhases } from '../core/sliceTable.ts';
import { groupOf } from '../group.ts';
import { build } from '../mapSeries.ts';
import { type Survey, survey, withTable } from '../signal.ts';
import { setDirty } from '../state.ts';
import { defaults, settingsOf, storeDefaults } from '../storedSettings.ts';
import { viewportsOf } from '../viewports.ts';
import { followMouse } from './drag.ts';
import { motionRow } from './motionRow.ts';
import { draggedTo, LIMITS, type Limit, limitsOf, setLimit } from './phaseLimits.ts';
import { CURVE_MARGIN, drawMask, drawTiming, PEAK_COLOUR, phaseX } from './pictures.ts';

/** Pixels. */
const HANDLE_REACH = 8;
/**
 * The number is what goes into `settings.kernel`. It works as a radius: 1 gives 3 × 3 and 2 gives
 * 5 × 5.
 */
const KERNELS: [number, string][] = [
  [0, unambiguous('Нет', 'Выкл.')],
  [1, '3 × 3'],
  [2, '5 × 5'],
];

/**
 * Controls and curve handles write into the group's own settings object, and `#changed` then runs
 * `update`, which surveys the series again, draws the result and puts the values back into the
 * controls. The block keeps no copy of the settings, only the last survey in `#found`.
 */
export class PreparationBlock {
  readonly root = el('section', { className: 'perf-stack perf-mask' });
  readonly #group;
  readonly #settings;
  readonly #table;
  readonly #curve = el('canvas', {
    className: 'perf-picture',
    title: 'Границы серой и зелёной полос можно тянуть мышью',
  });
  readonly #mask = el('canvas');
  readonly #motion;
  readonly #controls;
  /** None before the first update. */
  #found: Survey | undefined;
  /**
   * The run in progress, which callers of `update` share; null when idle.
   */
  #updating: Promise<void> | null = null;
  /**
   * Set by `update` and cleared at the start of a round, so a change made during a survey leaves
   * it set and brings another round.
   */
  #outdated = false;

  /** `updated` is called when the block has caught up with the settings. */
  constructor(
    readonly source: SeriesRecord,
    readonly updated: () => void,
  ) {
    this.#group = groupOf(source);
    this.#settings = settingsOf(this.#group);
    this.#table = rows(this.#group);
    this.#motion = motionRow(source, () => this.update());
    this.#controls = this.#makeControls();
    this.root.append(
      this.#curve,
      legend(['#a0a0a0', 'исходный уровень'], ['#3cc85a', 'первый проход'], [PEAK_COLOUR, 'пик']),
      el(
        'div',
        { className: 'perf-brain' },
        this.#mask,
        note('Зелёным — пиксели, которые входят в расчёт. Шум вне мозга должен остаться тёмным.'),
      ),
      this.#motion.root,
      folding(...Object.values(this.#controls).map(({ root }) => root), this.#defaultsButtons()),
    );
    this.#bindHandles();
  }

  /**
   * The sliders count phases from 1. Their ranges leave room for the three limits to stand in
   * order: with 40 phases the baseline starts at 1 to 38 and ends at 2 to 39, and the first pass
   * ends at 3 to 40. Needs `#group` and `#settings`, so the constructor calls it after setting
   * them.
   */
  #makeControls() {
    const phases = wholePhases(this.#group).length;
    const set = (name: 'threshold' | 'kernel' | 'vessels') => (value: number) => {
      this.#settings[name] = value;
      this.#changed();
    };
    // Slider phase 1 is phase 0 in the settings and the timing.
    const limit = (name: Limit) => (value: number) => this.#setLimit(name, value - 1);
    return {
      threshold: slider('Порог маски мозга', [1, 50], set('threshold')),
      baseFrom: slider('Исходный уровень: с фазы', [1, phases - 2], limit('baseFrom')),
      baseTo: slider('по фазу', [2, phases - 1], limit('baseTo')),
      end: slider('Конец первого прохода: фаза', [3, phases], limit('end')),
      kernel: choice('Сглаживание по площади', KERNELS, set('kernel')),
      vessels: slider('Убрать сосуды: rCBV выше', [0, 10, 0.5], set('vessels')),
    };
  }

  #defaultsButtons(): HTMLElement {
    const store = () =>
      showStatus(
        storeDefaults(this.#group)
          ? 'Настройки расчёта запомнены как умолчание'
          : 'Не удалось запомнить настройки расчёта',
      );
    const restore = () => {
      // Writes into the existing object, because the group and this block hold the same one. The
      // arguments are read before the assignment starts, so the present arteries outlive the
      // defaults.
      Object.assign(this.#settings, defaults(), { aif: this.#settings.aif });
      return Promise.all([this.update(), build(this.source, true)]);
    };
    return buttonRow(
      button(
        'Запомнить как умолчание',
        store,
        'Запомнить порог, сглаживание, сосуды, утечку и порог SVD как настройки по умолчанию',
      ),
      button('Вернуть умолчание', restore, 'Вернуть настройки по умолчанию'),
    );
  }

  /**
   * Takes a phase counted from 0. Before the first survey there is no timing to set a limit
   * against, so the call does nothing.
   */
  #setLimit(limit: Limit, phase: number): void {
    if (!this.#found) return;
    setLimit(this.#settings, this.#found.tm, limit, phase);
    this.#changed();
  }

  /**
   * Charts are refreshed only after the survey has caught up, so they don't redraw from the old
   * timing. Nothing waits for the result here; `runReported` gets the whole run.
   */
  #changed(): void {
    setDirty(true);
    void runReported(() => this.update().then(Charts.refresh));
  }

  #bindHandles(): void {
    const canvas = this.#curve;
    const phases = wholePhases(this.#group).length;
    const xOf = ({ clientX }: MouseEvent) => clientX - canvas.getBoundingClientRect().left;
    // Gives the nearest limit closer than `HANDLE_REACH`. With handles at 100 and 106 and the
    // mouse at 104 the distances are 4 and 2, so the second one is taken.
    const limitAt = (event: MouseEvent) => {
      if (!this.#found) return undefined;
      const limits = limitsOf(this.#found.tm);
      const away = (limit: Limit) => Math.abs(phaseX(limits[limit], phases, canvas.clientWidth) - xOf(event));
      return LIMITS.filter((limit) => away(limit) < HANDLE_REACH).sort((a, b) => away(a) - away(b))[0];
    };
    canvas.addEventListener('mousemove', (event) => {
      // The cursor stays as it is while a button is held, even if the mouse runs ahead of the
      // handle.
      if (!event.buttons) canvas.style.cursor = limitAt(event) ? 'ew-resize' : '';
    });
    canvas.addEventListener('mousedown', (press) => {
      const limit = limitAt(press);
      // Any button but the main one has a number above 0 and starts no drag.
      if (!limit || press.button) return;
      // As it is at the press: a baseline that reaches the arrival pushes it on, and the handle would never stop.
      const { tm } = this.#found!;
      followMouse(press, (event) => {
        // The position between the two margins as a share. In a series of 41 phases the middle
        // gives 0.5 × 40, phase 20. Clamping holds a drag beyond the canvas at the first or last
        // phase.
        const share = (xOf(event) - CURVE_MARGIN) / (canvas.clientWidth - 2 * CURVE_MARGIN);
        this.#setLimit(limit, draggedTo(tm, limit, Math.round(clamp(share, 0, 1) * (phases - 1))));
      });
    });
  }

  /** One runs at a time; changes that come meanwhile make it go round once more. */
  update(): Promise<void> {
    // Must be set before the check below: a run in progress sees it in its loop, and a new run
    // needs it to enter the loop at all. Three changes during one survey cost one more round, not
    // three.
    this.#outdated = true;
    this.#updating ??= this.#catchUp();
    return this.#updating;
  }

  async #catchUp(): Promise<void> {
    try {
      while (this.#outdated) {
        // Cleared before the wait, not after it; otherwise a change that arrives during the survey
        // would be lost.
        this.#outdated = false;
        this.#found = await withTable(this.#group, (table) => survey(this.#group, table));
        this.draw();
      }
    } finally {
      // Also after a failed survey, or later updates would keep getting the same rejected promise.
      this.#updating = null;
    }
    // Reached only when no change is pending and no survey failed. `#updating` is already null, so
    // an `update` called from `updated` starts a new run.
    this.#showValues(this.#found!);
    this.updated();
  }

  #showValues({ tm }: Survey): void {
    const { threshold, kernel, vessels } = this.#settings;
    this.#controls.threshold.show(threshold, `${threshold} %`);
    // The limits come from the timing that the survey found, not from the settings, and are
    // counted from 1 again for the sliders.
    for (const limit of LIMITS) this.#controls[limit].show(limitsOf(tm)[limit] + 1);
    this.#controls.kernel.show(kernel);
    this.#controls.vessels.show(vessels, vessels ? `${vessels} × медианы` : 'выкл.');
  }

  /**
   * Draws the last survey again without calculating; does nothing before the first one.
   */
  draw(): void {
    if (!this.#found) return;
    drawTiming(this.#curve, this.#found.tm, times(this.#group));
    this.#motion.draw();
    this.drawMask();
  }

  /** Of the slice that is shown. */
  drawMask(): void {
    // A canvas that is not laid out has no width, and then nothing is drawn.
    if (!this.#found || !this.#mask.clientWidth) return;
    // The first viewport with the series or one of its maps decides the slice; without one the
    // active viewport does. The same row number then indexes `s0s`, the mask and the table.
    const k = rowOf(this.#table, (viewportsOf(this.source)[0] ?? app.active)?.image);
    drawMask(this.#mask, this.#found.s0s[k]!, this.#found.mask[k]!, this.#table[k]![0]!.cols);
  }
}
