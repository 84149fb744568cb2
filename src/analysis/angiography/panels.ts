/** The bodies of the angiography steps. */
import './angiography.css';
import { T } from '../../i18n/language.ts';
import { el } from '../../kit/dom.ts';
import { runReported } from '../../viewer/launcher/programs.ts';
import type { StepBody } from '../../viewer/launcher/steps/tool.ts';
import { paintGrey } from '../derivedMaps/greyPicture.ts';
import { saveButton } from '../derivedMaps/saveButton.ts';
import { type PhaseMip, topBrightness } from './calculations.ts';
import { describePhase, setCine, showCompared, showSingle } from './phaseViews.ts';
import { saveAngioMaps } from './saving.ts';
import { state, toolPhases } from './state.ts';
import { phaseSeconds } from './temporal.ts';

const note = (text: string) => el('p', { className: 'step-note' }, text);

/**
 * Either all phases get seconds or all get numbers, since `phaseSeconds` gives no partial answer.
 * Without an open series the list is empty, and so are the strip and the selectors built from it.
 */
function timeTexts(): string[] {
  const phases = toolPhases() ?? [];
  const times = phaseSeconds(phases);
  return phases.map((_, i) => T(times ? `${Math.round(times[i]!)} с` : `фаза ${i + 1}`));
}

/**
 * Keyed by the projection, so each one is painted once. The same canvas element then moves into
 * every newly built strip, and goes when its projection does.
 */
const thumbnails = new WeakMap<PhaseMip, HTMLCanvasElement>();

/** All share one grey scale, so that the contrast is seen to come and go. */
function thumbnail(mips: PhaseMip[], index: number): HTMLCanvasElement {
  const mip = mips[index]!;
  if (!thumbnails.has(mip)) {
    thumbnails.set(mip, el('canvas'));
    // The scale ends at the brightest phase of all, not of this one, and is at least 1 so that an
    // empty picture doesn't give a zero range.
    paintGrey(thumbnails.get(mip)!, mip, Math.max(1, topBrightness(mips)));
  }
  return thumbnails.get(mip)!;
}

/**
 * The cine stops first, or its next tick would move on from the phase just chosen.
 */
function choose(index: number): void {
  setCine(false);
  void runReported(() => showSingle(index));
}

/**
 * `properties` come after the defaults, so a `className` given there replaces `button` and doesn't
 * add to it. Content may be `false`, which lets callers write a condition in place of an optional
 * part.
 */
function button(keep: string, properties: Partial<HTMLButtonElement>, ...content: (Node | string | false)[]) {
  const made = el('button', { type: 'button', className: 'button', ...properties }, ...content);
  made.dataset.keep = keep;
  return made;
}

function phaseButton(time: string, index: number): HTMLElement {
  const title = describePhase(`Фаза ${index + 1}`, index);
  // The name is made from the index, so it stays the same when the strip is built anew. Until the
  // projections are ready an empty canvas holds the place of the thumbnail.
  return button(
    `phase${index}`,
    { className: 'angio-phase', title, onclick: () => choose(index) },
    state.mips ? thumbnail(state.mips, index) : el('canvas'),
    el('span', {}, `${index + 1} · ${time}`),
    index === state.peak && el('b', {}, 'пик'),
  );
}

/**
 * The current phase is left out of the key, because `markCurrent` updates it on the existing
 * buttons. The peak and the cine are in it, because they change what `fill` builds.
 */
export function phasesBody(): StepBody {
  // Marked in place: the cine would take a new button from under the mouse between press and release.
  const markCurrent = (body: ParentNode) =>
    body.querySelectorAll('.angio-phase').forEach((one, i) => {
      // The position in the strip serves as the phase index, so the buttons must stay in phase
      // order.
      one.ariaPressed = String(i === state.phase);
    });
  // Reaches the buttons already on the page, even if `fill` is not called this time. Before the
  // first fill it finds none and does nothing.
  markCurrent(document);
  return {
    key: JSON.stringify([state.peak, !!state.cine]),
    fill(body) {
      // The handlers below keep these values: the cine button switches to the opposite of what was
      // true when it was built, so it has to be rebuilt after each change.
      const { peak, cine } = state;
      const toggleCine = { title: 'Фазы по кругу в окне', ariaPressed: String(!!cine), onclick: () => setCine(!cine) };
      const toPeak = {
        title: 'Фаза, где артерии ярче всего в первый раз — подсказка, выбор за врачом',
        disabled: peak === undefined,
        onclick: () => choose(peak!),
      };
      const controls = [button('cine', toggleCine, 'Кино фаз'), button('peak', toPeak, 'К пику артерий')];
      body.append(
        el('div', { className: 'angio-strip' }, ...timeTexts().map(phaseButton)),
        el('div', { className: 'angio-controls' }, ...controls),
      );
      // New buttons carry no mark yet, and the call above ran before they existed.
      markCurrent(body);
    },
  };
}

function phaseSelector(side: 'left' | 'right', name: string): HTMLElement {
  const optionText = (time: string, i: number) =>
    [T(`Фаза ${i + 1}`), time, i === state.peak && T('пик')].filter(Boolean).join(' · ');
  const select = el(
    'select',
    { className: 'field' },
    ...timeTexts().map((time, i) => el('option', {}, optionText(time, i))),
  );
  // Options stand in phase order, so their index is the phase index in both directions, here and
  // in `onchange`.
  select.selectedIndex = state[side];
  select.dataset.keep = side;
  select.onchange = () => void runReported(() => showCompared(side, select.selectedIndex));
  return el('label', { className: 'angio-side' }, name, select);
}

/**
 * Both sides are in the key because the wheel over a viewport changes them too, and the selectors
 * must then show the new phase.
 */
export const compareBody = (): StepBody => ({
  key: JSON.stringify([state.left, state.right, state.peak]),
  fill: (body) =>
    body.append(
      phaseSelector('left', 'Слева'),
      phaseSelector('right', 'Справа'),
      note('Колесо над окном — фазы этого окна. Масштаб и сдвиг связаны, яркость обеих фаз одна'),
    ),
});

export const mapsBody = (): StepBody => ({
  key: '',
  // The button works on the shared state object, so it needs no copy of the maps. `saveAngioMaps`
  // itself checks that they exist.
  fill: (body) =>
    body.append(
      note(
        'Слева — MIP по всем фазам: каждая точка самая яркая за всё время. Справа — время прихода контраста: цвет показывает, через сколько секунд от первой фазы сигнал в сосуде достиг половины своего пика.',
      ),
      saveButton(
        state,
        saveAngioMaps,
        'Записать обе карты в исследование как обычные серии: они появятся в основном окне и в базе',
      ),
    ),
});
