/** The controls of the landmark models: their download, the search, the phase plan and the draft brush. */
import { el } from '../../../../kit/dom.ts';
import { Progress } from '../../../../kit/progress/progress.ts';
import { viewName } from '../../series/longAxisCines.ts';
import type { LongAxisCine } from '../../series/preparedCine.ts';
import { button, type Choice, select, setPressed } from '../../shared/controls.ts';
import { CAVITIES } from '../state/cavities.ts';
import {
  isPlanTraced,
  maySuggest,
  PHASE_NAMES,
  phaseTargets,
  planFrame,
  savePhases,
  suggestPhases,
  tracePhases,
} from '../state/phasePlan.ts';
import type { PhasePlan } from '../state/preview.ts';
import {
  hasCompletePair,
  maySearch,
  previewLandmarks,
  savablePhase,
  savePair,
  shownDrafts,
  tracePair,
} from '../state/search.ts';
import type { LaxSession } from '../state/session.ts';
import { PHASES } from '../state/stored.ts';
import { LANDMARK_COLOURS } from './drawPane.ts';

export const BRUSH_NAMES = { lv: 'Править ЛЖ', la: 'Править ЛП' };

/**
 * Looks only at the drafts of the frames now on show, so a draft on another frame does not bring
 * up the brushes or hide the guidance.
 */
export const hasDraftCavity = (s: LaxSession): boolean => shownDrafts(s).some(({ marks }) => marks.lv || marks.la);

/**
 * Ties an element's visibility to a condition that is asked again at each 'shown'. Before the
 * first one the element keeps the state it was created with.
 */
function shownWhen<E extends HTMLElement>(s: LaxSession, shown: () => unknown, element: E): E {
  s.events.on('shown', () => element.toggleAttribute('hidden', !shown()));
  return element;
}

/**
 * A button that repaints right after `run` returns. If `run` is asynchronous, that repaint shows
 * its start and not its end, so the task has to repaint again when it finishes. Unless told
 * otherwise, the button is disabled while the session is busy.
 */
function action(s: LaxSession, text: string, run: () => unknown, enabled = () => !s.busy, className = 'button') {
  const element = button({ className }, text);
  element.onclick = () => {
    run();
    s.repaint();
  };
  s.events.on('shown', () => element.toggleAttribute('disabled', !enabled()));
  return element;
}

const PRIMARY = 'button primary';
const group = (...children: HTMLElement[]) => el('div', { className: 'lax-buttons' }, ...children);

function setupSection(s: LaxSession): HTMLElement {
  const status = el('p', { role: 'status' });
  const download = button({ className: 'button', onclick: fetchModels }, 'Скачать модели длинных осей');
  const section = el(
    'section',
    { className: 'cd-section', hidden: true },
    el('h3', {}, 'Автообводка длинных осей (бета)'),
    el('p', {}, 'Две модели, около 820 МБ. После загрузки работают без интернета.'),
    download,
    status,
  );
  const byHand = el(
    'p',
    { className: 'cd-section lax-quiet', hidden: true },
    'Модели автопоиска ориентиров не установлены: отметьте кольцо и полости вручную.',
  );
  async function askState(): Promise<boolean> {
    // The answer decides which of two sections is seen: the download if it is offered, or the
    // advice to mark by hand if the models are neither installed nor offered.
    const { available, downloadable } = await api.laxPreview.status();
    s.preview.available = available;
    section.hidden = !downloadable;
    byHand.hidden = available || downloadable;
    s.repaint();
    return available;
  }
  async function fetchModels(): Promise<void> {
    download.disabled = true;
    status.textContent = 'Скачиваю модели длинных осей…';
    const work = () => api.laxPreview.download();
    const transfer = Progress.run('lax-pack', 'Загрузка моделей длинных осей', work);
    // A download that did not finish is not followed by a status request, and any error turns into
    // false. The message is therefore cleared only when the models are reported as available.
    const ready = await transfer.then((done) => done && askState()).catch(() => false);
    status.textContent = ready
      ? ''
      : 'Не удалось скачать модели длинных осей. Проверьте интернет и свободное место, затем попробуйте снова.';
    download.disabled = false;
  }
  // Without an answer both sections stay hidden, and marking by hand works all the same.
  askState().catch(() => false);
  return el('div', {}, section, byHand);
}

function frameFields(s: LaxSession, cine: LongAxisCine): HTMLElement {
  // Frames count from 0 and their labels from 1. The empty value stands for no frame.
  const choices: Choice[] = [['', 'Кадр'], ...cine.pixels.map((_, frame): Choice => [frame, String(frame + 1)])];
  const fields = PHASES.map((phase) => {
    // Frame 0 is a valid choice: `??` keeps it where `||` would select the placeholder, and the
    // chosen value arrives as the text "0", which is truthy.
    const field = select(choices, s.framesOf(cine)[phase] ?? '', (choice) =>
      planFrame(s, cine, phase, choice ? Number(choice) : null),
    );
    // Entering the field brings its frame up in the pane, so the user sees what is being
    // confirmed. The comparison with null lets frame 0 through.
    field.onfocus = () => {
      const frame = s.framesOf(cine)[phase];
      if (frame !== null && !s.busy) s.activate({ cine, frame });
    };
    return el('label', {}, PHASE_NAMES[phase], field);
  });
  return group(el('b', {}, viewName(cine.view)), ...fields);
}

function planBlock(s: LaxSession): HTMLElement {
  const { preview } = s;
  const fields = el('fieldset', { className: 'cd-section' });
  let drawn: PhasePlan | null = null;
  s.events.on('shown', () => {
    // Set before the early return, so the fields are locked and released at each repaint even when
    // the plan is the same.
    fields.disabled = s.busy;
    // The fields are rebuilt only for another plan object. Rebuilding at every repaint would
    // replace the selector that is in use and lose its focus.
    if (drawn === preview.plan) return;
    drawn = preview.plan;
    fields.replaceChildren(
      el('p', {}, preview.planSource),
      ...[...(drawn?.keys() ?? [])].map((cine) => frameFields(s, cine)),
    );
  });
  function close(): void {
    preview.dropPlan();
    s.refresh();
  }
  // Tracing needs at least one target frame, and saving is offered only after the whole plan is
  // traced.
  const buttons = group(
    action(
      s,
      'Подтвердить фазы и обвести',
      () => tracePhases(s),
      () => !s.busy && phaseTargets(s).length > 0,
      PRIMARY,
    ),
    shownWhen(
      s,
      () => isPlanTraced(s),
      action(s, 'Сохранить обе фазы', () => savePhases(s)),
    ),
    action(s, 'Закрыть выбор фаз', close),
  );
  return shownWhen(s, () => preview.plan, el('div', {}, fields, buttons));
}

function frameBlock(s: LaxSession, focusPane: () => void): HTMLElement {
  const { preview } = s;
  // After a successful save the focus goes to the pane; after a failed one it returns to this
  // button, so that the user can try again.
  const save = action(s, 'Сохранить проверенные контуры', async () => {
    if (await savePair(s)) focusPane();
    else save.focus();
  });
  // Tracing is offered when both shown frames have a proposal and the pair is not yet complete.
  // Moving a landmark deletes that frame's draft, which can bring the button back.
  const traceable = () => preview.proposals.on(s.shownFrames).length === 2 && !hasCompletePair(s);
  const block = group(
    action(
      s,
      'Найти на обеих осях',
      () => previewLandmarks(s, true),
      () => maySearch(s, true),
      PRIMARY,
    ),
    action(
      s,
      'Предложить точки',
      () => previewLandmarks(s, false),
      () => maySearch(s, false),
    ),
    action(
      s,
      'Скрыть точки',
      () => preview.clear(),
      () => true,
    ),
    shownWhen(
      s,
      traceable,
      action(s, 'Подтвердить точки и обвести', () => tracePair(s), undefined, PRIMARY),
    ),
    shownWhen(s, () => savablePhase(s), save),
  );
  // The search for single frames and the phase plan take turns: while a plan is open this block is
  // hidden.
  return shownWhen(s, () => !preview.plan, block);
}

function brushBlock(s: LaxSession): HTMLElement {
  const { preview } = s;
  const brushes = CAVITIES.map((kind) => {
    // Pressing the active brush puts it away, and pressing the other one replaces it, so at most
    // one cavity is being edited.
    const toggle = () => Object.assign(preview, { brush: preview.brush === kind ? null : kind });
    const element = action(
      s,
      BRUSH_NAMES[kind],
      toggle,
      () => !s.busy && shownDrafts(s).some(({ marks }) => marks[kind]),
      '',
    );
    s.events.on('shown', () => setPressed(element, preview.brush === kind));
    return element;
  });
  function undo(): void {
    // Puts back the marks object that was current before the last stroke. There is a single step,
    // so it is cleared afterwards; `mayUndo` keeps the button disabled when there is none.
    preview.undo!.draft.marks = preview.undo!.before;
    preview.undo = null;
  }
  // The undo is offered only while its draft is on show, so no contour changes out of sight.
  // Without a stored step the comparison is with undefined, which no draft equals.
  const mayUndo = () => !s.busy && shownDrafts(s).some((draft) => draft === preview.undo?.draft);
  const tools = el(
    'div',
    { className: 'cd-tools', role: 'group', ariaLabel: 'Правка черновых контуров' },
    ...brushes,
    action(s, 'Отменить правку', undo, mayUndo, ''),
  );
  const hint = el(
    'p',
    {},
    'Начните мазок внутри выбранной полости, чтобы расширить контур, или снаружи, чтобы срезать край.',
  );
  return shownWhen(
    s,
    () => hasDraftCavity(s),
    el(
      'div',
      {},
      tools,
      shownWhen(s, () => preview.brush, hint),
    ),
  );
}

function cross(name: string, colour: string): HTMLElement {
  const key = el('span', { className: 'lax-cross' }, name);
  // The colour is handed to the style sheet as a custom property, so the key has the same colour
  // as the crosses on the picture.
  key.style.setProperty('--cross', colour);
  return key;
}

export function previewSections(s: LaxSession, focusPane: () => void): HTMLElement[] {
  const message = el('p', { className: 'lax-message', role: 'status' });
  // Remembers the last text written. The paragraph is a live status region, and writing the same
  // text at every repaint could make screen readers announce it again.
  let written = '';
  s.events.on('shown', () => {
    if (written !== s.preview.message) message.textContent = written = s.preview.message;
  });
  const panel = el(
    'section',
    { className: 'cd-section lax-preview' },
    el('h3', {}, 'Автопоиск ориентиров'),
    el(
      'p',
      { className: 'lax-quiet' },
      'Проверьте вид серий слева. После поиска перетащите крестики на снимках, затем подтвердите точки.',
    ),
    action(
      s,
      'Предложить фазы',
      () => suggestPhases(s),
      () => maySuggest(s),
    ),
    planBlock(s),
    frameBlock(s, focusPane),
    brushBlock(s),
    group(cross('Кольцо МК', LANDMARK_COLOURS.annulus), cross('Верхушка ЛЖ', LANDMARK_COLOURS.apex)),
    message,
  );
  // The setup part controls its own visibility. Its status request also sets `available` and
  // repaints, which is what brings up the panel once the models are there.
  return [setupSection(s), shownWhen(s, () => s.preview.available, panel)];
}
