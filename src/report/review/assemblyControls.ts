/** The dictation modes, the assemble button with its status line, and the stages of the simple window. */
import { button, el } from '../../kit/dom.ts';
import { savePref } from '../../kit/preferences/preferences.ts';
import { canUseCloud } from '../cloud/availability.ts';
import { STAYS_HERE } from '../cloud/consent.ts';
import { dictation, isDictating } from '../dictation/dictationState.ts';
import type { OpenReport } from '../editor/openReport.ts';
import { reportEvents } from '../editor/reportEvents.ts';
import { hasWork } from '../editor/sectionText.ts';
import { isFree, isSimple, panel, SETTINGS, shownReport, shownTemplate } from '../editor/state.ts';
import { isTypedInto, panelDocument, setLabel, ui } from '../elements/elements.ts';
import { assemble } from './assemble.ts';
import { type DraftInput, draftInput } from './draftRequest.ts';
import {
  assemblyNow,
  buildHint,
  canAssemble,
  clock,
  hasInput,
  isAssembling,
  isAtRest,
  problems,
} from './draftState.ts';

/**
 * The choice is saved before the event goes out, so that whoever redraws on it can already read
 * the new mode.
 */
function modeButton(name: string, title: string, free: '0' | '1'): HTMLButtonElement {
  const choose = () => {
    savePref(SETTINGS.free, free);
    reportEvents.emit('modeChanged');
  };
  return button(name, choose, { title });
}

const bySections = modeButton(
  'По разделам',
  'Каждая фраза сразу попадает в выбранный раздел описания. Работает на этом компьютере',
  '0',
);
const freely = modeButton(
  'Черновик',
  'Quillora распределяет фразы по разделам на компьютере. По вашему выбору AI редактирует формулировки.',
  '1',
);
const modes = el(
  'div',
  { className: 'rep-modes rep-detailed', role: 'group', ariaLabel: 'Диктовка' },
  bySections,
  freely,
);
const label = el('span');
const time = el('span', { className: 'rep-time' });
const assembleButton = button('', () => assemble(), { id: 'report-assemble', className: 'button rep-assemble' });
const status = el('p', { id: 'report-assembly', className: 'rep-assembly', role: 'status' });
const controls = el('div', { className: 'rep-assembly-controls' }, modes, assembleButton);

/**
 * The one pending timer; clearing the initial 0 does nothing.
 */
let ticking = 0;

/**
 * Goes on calling itself while the assembly has a start time. There is none yet while consent is
 * being asked, so no clock shows then.
 */
function drawAssemblyTime(): void {
  const since = assemblyNow()?.since;
  time.textContent = since ? `· ${clock(since)}` : '';
  clearTimeout(ticking);
  // Waits for the next whole second since the start: 2300 ms in, the delay is 700 ms. A fixed 1000
  // ms would let the shown time drift.
  if (since) ticking = window.setTimeout(drawAssemblyTime, 1000 - ((Date.now() - since) % 1000));
}

/**
 * The first match wins: a failed attempt to extend a draft offers to repeat it, and without the
 * cloud neither the failure nor the draft changes the label.
 */
function buttonLabel(report: OpenReport | undefined): string {
  if (isAssembling()) return assemblyNow()!.local ? 'Собираю черновик' : 'Обрабатываю с AI';
  if (!canUseCloud()) return 'Собрать на компьютере';
  if (report && problems.has(report)) return 'Повторить с AI';
  return report?.asm ? 'Дополнить с AI' : 'Собрать с AI';
}

function buttonTitle({ fromSections, text }: DraftInput): string {
  if (!canUseCloud()) return STAYS_HERE;
  return fromSections && text ? 'Собрать черновик из текста разделов' : 'Обработать текст из поля «Надиктовано»';
}

/** Until there is something to read, the simple window is one round button. */
function drawStage(report: OpenReport | undefined, input: DraftInput): void {
  const { root } = ui;
  const isWritten = report && hasWork(report, shownTemplate()) && !dictation.listening;
  // An assembly that runs counts before written text, so extending a finished report shows the
  // building stage again. Outside the simple window the stage is empty.
  const stage = !isSimple() ? '' : isAssembling() ? 'build' : isWritten ? 'done' : 'say';
  // A problem, an open voice conflict or input not yet assembled needs the full window, or the
  // doctor would not see what is waiting.
  const isStuck = report && isAtRest() && (report.voiceConflicts.length > 0 || problems.has(report) || hasInput(input));
  // Deleting the last letter must not take the field away from under the caret.
  const focused = panelDocument().activeElement;
  const isWriting = isAtRest() && root.contains(focused) && isTypedInto(focused);
  root.dataset.stage = stage;
  root.classList.toggle(
    'bare',
    (stage === 'say' || stage === 'build') && !panel.typing && !panel.editing && !isStuck && !isWriting,
  );
  root.classList.toggle('reviewing', Boolean(report?.asm));
  root.classList.toggle('ready', isSimple() && Boolean(report?.asm?.checked));
  // Copying is the main action once the simple window is done, and in the detailed one as long as
  // no draft is waiting there.
  ui.copy.classList.toggle('primary', stage === 'done' || (!stage && !report?.asm));
}

/**
 * Draws everything anew from the current state and keeps nothing between calls but the timer.
 */
export function drawAssemblyControls(): void {
  const report = shownReport();
  const assembling = isAssembling();
  const input = draftInput();
  bySections.ariaPressed = String(!isFree());
  freely.ariaPressed = String(isFree());
  bySections.disabled = freely.disabled = isDictating();
  // Assembling drops its answer if the dictation has changed meanwhile, so in free mode the field
  // is locked until it ends.
  ui.typed.disabled = isFree() && assembling;

  setLabel(label, buttonLabel(report));
  assembleButton.title = buttonTitle(input);
  assembleButton.ariaBusy = String(assembling);
  assembleButton.disabled = !canAssemble(input);
  assembleButton.classList.toggle('primary', isFree() && Boolean(report?.raw.trim()));
  // Reads the disabled state set just above, so it must come after it. The mode buttons lie in the
  // same row and vanish with it.
  controls.hidden = isSimple() && assembleButton.disabled;
  // While assembling, the hint takes the place of an earlier problem.
  setLabel(status, assembling ? buildHint() : ((report && problems.get(report)) ?? ''));
  status.classList.toggle('rep-problem', !assembling);
  drawAssemblyTime();
  drawStage(report, input);
}

export function startAssemblyControls(): void {
  // Two separate elements, so that the clock can tick without the label being written again.
  assembleButton.append(label, time);
  ui.slots.aboveText.append(controls, status);
}
