/** The body of both modes: the choice of series, the results and what to know about them. */
import './subtraction.css';
import type { SeriesRecord } from '../../base/records/series.ts';
import { T } from '../../i18n/language.ts';
import { byId, el } from '../../kit/dom.ts';
import { iconPath } from '../../kit/look/icons.ts';
import { isMenuOpen, openMenu } from '../../kit/menu/dropdown.ts';
import { menuKeys } from '../../kit/menu/menuKeys.ts';
import { app } from '../../viewer/display/app.ts';
import { setActive } from '../../viewer/display/grid/activeViewport.ts';
import { runAnalysis } from '../../viewer/launcher/offers.ts';
import type { StepBody } from '../../viewer/launcher/steps/tool.ts';
import { dynamicsOf } from './candidates.ts';
import { choiceChanged } from './computing.ts';
import { arrange, setCurrent } from './layout.ts';
import { label, maskText } from './names.ts';
import { applyWindow } from './previews.ts';
import { reportOf } from './report.ts';
import {
  checkOf,
  choice,
  contrastCandidates,
  modeSeries,
  type Result,
  selection,
  setDynamic,
  setMask,
  state,
  thisGeneration,
  toolStudy,
  uidsOf,
} from './state.ts';

/**
 * The false and undefined let a caller write `condition && node` among the children.
 */
type Child = Node | string | false | undefined;

const note = (text: string) => el('p', { className: 'step-note' }, text);

/**
 * For labels, whose parts are already translated or come from the records; the class marks them as
 * not to be translated again.
 */
const recordedText = (text: string) => el('span', { className: 'no-i18n' }, text);

const caption = (text: string, aside = '') =>
  el('div', { className: 'sub-caption' }, el('b', {}, text), el('span', {}, aside));

/** `keep` names the control, which gets the focus back when the body is built anew. */
function control<K extends 'button' | 'input'>(
  tag: K,
  keep: string,
  properties: Partial<HTMLElementTagNameMap[K]>,
  ...content: Child[]
) {
  const made = el(tag, properties, ...content);
  // The key must stay the same from one build to the next, or the control cannot be found again.
  made.dataset.keep = keep;
  return made;
}

/**
 * The caller's properties come last and replace the defaults: a `className` given here must repeat
 * "button" to keep it.
 */
const button = (keep: string, properties: Partial<HTMLButtonElement>, ...content: Child[]) =>
  control('button', keep, { type: 'button', className: 'button', ...properties }, ...content);

/**
 * What a drop-down needs: its caption, the text on the button, the series on offer, the marked
 * one, and what to do with a pick.
 */
interface Chooser {
  name: string;
  value: string;
  options: readonly SeriesRecord[];
  chosen: SeriesRecord | null | undefined;
  choose(series: SeriesRecord): void;
}

/**
 * The menu works with indices into `options`: an entry's id is its position, and `pick` turns it
 * back into the series.
 */
function openChoices(opener: HTMLElement, { options, chosen, choose }: Chooser): void {
  // Taken when the menu opens. A pick made after the state has moved on is ignored, as its options
  // may no longer hold.
  const isLive = thisGeneration();
  const img = iconPath('viewer');
  const entries = options.map((series, id) => ({
    id,
    name: label(series),
    literal: true,
    img,
    checked: series === chosen,
  }));
  const pick = (id: string) => {
    if (!isLive() || state.saving) return;
    // The body may have been rebuilt while the menu was open, so the button is looked up by its
    // key instead of using `opener`. This precedes choiceChanged, which can lead to another
    // rebuild.
    document.querySelector<HTMLElement>(`[data-keep="${opener.dataset.keep}"]`)?.focus();
    choose(options[Number(id)]!);
    choiceChanged();
  };
  openMenu(opener, entries, pick, { compareSeries: true });
  if (isMenuOpen()) menuKeys(byId('menu'), opener);
}

function chooser(keep: string, given: Chooser): HTMLElement {
  // While a save runs the choice is locked; `pick` checks again for a menu that was opened before
  // the save began.
  const properties = { className: 'field drop-btn sub-chooser', ariaHasPopup: 'menu', disabled: !!state.saving };
  const opener = button(keep, properties, recordedText(given.value));
  opener.onclick = () => openChoices(opener, given);
  return el('div', { className: 'sub-group' }, caption(given.name), opener);
}

/**
 * A multiphase set is offered through its first phase, which also serves as the mark of the chosen
 * one.
 */
function dynamicChooser(): HTMLElement {
  const { dynamic } = state;
  return chooser('dynamic', {
    name: 'Многофазная серия',
    value: dynamic
      ? `${label(dynamic[0]!)} · ${T(`Фаз в наборе: ${dynamic.length}`)}`
      : T('Выберите многофазную серию'),
    options: dynamicsOf(toolStudy()).map((phases) => phases[0]!),
    chosen: dynamic?.[0],
    // The option is just the first phase; its `phases` lead back to the whole set.
    choose: ({ phases }) => setDynamic(phases!),
  });
}

function maskChooser(): HTMLElement {
  // The mask is read anew at each build, so the button shows the choice as it stands.
  const { mask } = choice();
  const value = mask ? label(mask) : T('Выберите маску');
  return chooser('mask', { name: 'Маска (до контраста)', value, options: modeSeries(), chosen: mask, choose: setMask });
}

/**
 * A series that checkOf refuses for this mask stays in the list, disabled and with the reason
 * beside it.
 */
function contrastRow(mask: SeriesRecord, series: SeriesRecord): HTMLElement {
  const { picked } = choice();
  const { problem } = checkOf(mask, series);
  const onchange = () => {
    // `delete` tells whether the series was there: if so it is now unpicked, if not it gets added.
    // One handler serves both directions.
    if (!picked.delete(series.uid)) picked.add(series.uid);
    choiceChanged();
  };
  // A refused series can still be among the picked ones, for instance after the mask changed; its
  // box is shown empty all the same.
  const checked = !problem && picked.has(series.uid);
  const box = control('input', series.uid, {
    type: 'checkbox',
    checked,
    disabled: !!(problem || state.saving),
    onchange,
  });
  const row = el(
    'label',
    { className: 'sub-row' },
    box,
    recordedText(label(series)),
    problem && el('small', {}, problem),
  );
  row.classList.toggle('refused', !!problem);
  row.classList.toggle('current', series === state.current?.contrast);
  return row;
}

function contrastList(mask: SeriesRecord): HTMLElement {
  const listed = contrastCandidates();
  const picking = (text: string, series: SeriesRecord[]) => {
    const onclick = () => {
      // Replaces the whole set rather than adding to it, so an empty list clears the choice.
      choice().picked = uidsOf(series);
      choiceChanged();
    };
    // The text serves as the key too, so the two buttons need different texts.
    return button(text, { onclick, disabled: !!state.saving }, text);
  };
  // With the last phase of the set as mask nothing follows it, which the note explains. Separate
  // series in the manual mode have no such order.
  const maskIsLast = state.mode === 'dyn' && mask === state.dynamic?.at(-1);
  return el(
    'div',
    { className: 'sub-group' },
    maskIsLast && note('После маски нет фаз. При необходимости отметьте предыдущие фазы вручную.'),
    caption('После контраста', `Выбрано: ${selection().length}`),
    el('div', { className: 'sub-picking' }, picking('Все', listed), picking('Снять', [])),
    ...listed.map((series) => contrastRow(mask, series)),
  );
}

/**
 * The steps depend on one another: the multiphase mode asks for a set first, then both modes ask
 * for the mask, and the contrast list waits until there is one to check against.
 */
function choices(): Child[] {
  const { mask } = choice();
  // A function, so the lists are built just in the branches that show them.
  const ofMask = () => [maskChooser(), mask ? contrastList(mask) : note('Выберите маску по исходным данным.')];
  if (state.mode === 'man') return ofMask();
  if (!dynamicsOf(toolStudy()).length)
    return [
      note('В этом исследовании нет многофазных серий. Для отдельных серий до и после контраста есть режим «Вручную».'),
    ];
  return [dynamicChooser(), ...(state.dynamic ? ofMask() : [note('Выберите многофазную серию')])];
}

function resultButton(result: Result, index: number): HTMLElement {
  // Compared by identity: a result computed anew is not pressed until it becomes the current one.
  const ariaPressed = String(result === state.current);
  // The key goes by position, so the focus can return to the same place in the list after new
  // results replace the old.
  return button(
    `result${index}`,
    { className: 'button sub-result', ariaPressed, onclick: () => setCurrent(result) },
    el('b', {}, `Результат ${index + 1}`),
    recordedText(label(result.contrast)),
    recordedText(maskText(label(result.mask))),
  );
}

function showCurve(): void {
  const right = app.viewports[2];
  // The third viewport may hold another series by now, or none; the curve is started from a
  // preview alone.
  if (!right?.series?.subPreview) return;
  // Made active before the analysis starts, so that the result, not the mask or the contrast
  // series, is the active viewport.
  setActive(right);
  runAnalysis('tic');
}

/**
 * Results already there stay listed during a computation. The curve button appears when the first
 * preview has phases.
 */
function resultList(): HTMLElement {
  const { results, busy } = state;
  const count = [T(`Результатов: ${results.length}`), busy && T('Расчёт…')].filter(Boolean).join(' · ');
  return el(
    'div',
    { className: 'sub-group' },
    caption('Результаты', count),
    ...results.map(resultButton),
    results[0]?.preview.phases && button('curve', { onclick: showCurve }, 'График накопления'),
  );
}

function reportBox(): HTMLElement {
  // Without results there is nothing to report on, and the box stays empty.
  const lines = state.results.length ? reportOf(state.results, state.mode === 'dyn').lines : [];
  return el('div', { className: 'sub-report' }, ...lines.map(note));
}

function negativeSwitch(): HTMLElement {
  const onchange = () => {
    // Kept even without results, for those still to come.
    state.wide = !state.wide;
    if (!state.results.length) return;
    // Precedes arrange, whose redraw then shows the new window.
    applyWindow();
    arrange();
  };
  const box = control('input', 'wide', { type: 'checkbox', checked: state.wide, onchange });
  return el('label', { className: 'sub-row' }, box, 'Показать и отрицательные значения');
}

export function subtractionBody(): StepBody {
  const { generation, busy, saving, current } = state;
  // Made of what the body depends on, as plain values: the save counts as running or not, and the
  // current result by the uid of its preview.
  return {
    key: JSON.stringify([generation, busy, !!saving, current?.preview.uid]),
    fill(body) {
      // Until there is a study, a note takes the place of all controls, as the choices are drawn
      // from it.
      const parts = toolStudy()
        ? [...choices(), resultList(), reportBox(), negativeSwitch()]
        : [note('Подготовка субтракции…')];
      body.append(el('div', { className: 'sub-panel' }, ...parts));
    },
  };
}
