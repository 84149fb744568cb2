/** The microphone button, the state line, and the simple window's round button. */
import { el } from '../../kit/dom.ts';
import { lineDrawing } from '../../kit/menu/pictures.ts';
import { textOf } from '../editor/markup.ts';
import { onPanelChange } from '../editor/reportEvents.ts';
import { isFree, isSimple, shownReport } from '../editor/state.ts';
import { switchTyping } from '../editor/typing.ts';
import { button, setLabel, ui } from '../elements/elements.ts';
import { buildHint, clock, isAssembling } from '../review/draftState.ts';
import { dictation } from './dictationState.ts';
import { createWave } from './wave.ts';

/**
 * Builds the dictation controls once, when the module loads, and afterwards only redraws them.
 * Each panel change runs one drawing pass, which reads the shared dictation state, the window's
 * mode and whether a draft is being assembled, and sets labels, classes and disabled flags from
 * them. Clicks change nothing here: both buttons call the toggle that was handed in, and its
 * effect comes back through the next panel change.
 */
const MICROPHONE = '<rect x="9" y="3" width="6" height="11" rx="3"/><path d="M5.5 11a6.5 6.5 0 0 0 13 0M12 17.5V21"/>';
const STOP = '<rect x="7" y="7" width="10" height="10" rx="1.5" fill="currentColor"/>';

const sign = (className: string, drawing: string) => el('span', { className, innerHTML: lineDrawing(drawing) });

const stateLine = el('p', { id: 'report-mic-state', className: 'rep-mic-state', role: 'status' });
const micLabel = el('span');
const mic = Object.assign(button('', '', 'rep-mic'), { id: 'report-mic' });
mic.append(sign('rep-mic-sign', MICROPHONE), micLabel);

const round = el(
  'button',
  { id: 'report-round', type: 'button', className: 'rep-round' },
  sign('rep-round-mic', MICROPHONE),
  sign('rep-round-stop', STOP),
);
const roundLine = el('p', { className: 'rep-round-line' });
const typeInstead = Object.assign(button('Печатать вместо диктовки', '', 'plain rep-type-instead'), {
  onclick: switchTyping,
});
/**
 * The line under the button is rewritten along with the level, because while recording it contains
 * a running clock that a panel change alone would not move on.
 */
const wave = createWave((level) => {
  round.style.setProperty('--level', level.toFixed(3));
  setLabel(roundLine, roundText());
});
const stage = el('div', { className: 'rep-voice' }, el('div', {}, wave.canvas, round), roundLine, typeInstead);

/**
 * The order matters: assembling hides the other states, and starting is told before listening.
 */
function roundText(): string {
  if (isAssembling()) return buildHint();
  if (dictation.starting) return 'Включаю микрофон…';
  return dictation.listening
    ? `Идёт запись · ${clock(dictation.since)} · нажмите круг, чтобы закончить`
    : 'Нажмите круг и говорите в любом порядке';
}

/**
 * In the simple window the label offers to continue once the report has been assembled or at least
 * one section has spoken text; otherwise it offers to begin.
 */
function micText(): string {
  if (dictation.listening) return isSimple() ? 'Закончить и собрать' : 'Слушаю';
  const report = shownReport();
  return isSimple() && (report?.asm || report?.sections.some(({ said }) => textOf(said))) ? 'Додиктовать' : 'Диктовать';
}

function listeningHint(): string {
  if (isSimple()) return 'Говорите в любом порядке. Нажмите «Закончить и собрать», протокол соберётся сам.';
  return isFree()
    ? 'Говорите в любом порядке. После остановки соберите черновик.'
    : 'Назовите раздел и говорите. «Стоп» выключает диктовку.';
}

function draw(): void {
  const { listening, starting, stopping, hearing, note } = dictation;
  const assembling = isAssembling();
  setLabel(stateLine, note || (listening ? listeningHint() : ''));
  stateLine.classList.toggle('hint', !note);

  // One microphone button serves both layouts and moves between their slots. The parent is
  // compared first because putting an element in again, even at the same place, can cost it the
  // keyboard focus.
  const home = isSimple() ? ui.slots.footStart : ui.slots.barStart;
  if (mic.parentNode !== home) home.prepend(mic);
  setLabel(micLabel, micText());
  // Assembling blocks this button only in free mode, as the check in start() does, while the round
  // button below is blocked by it in every mode.
  mic.disabled = starting || stopping || (isFree() && assembling);
  mic.classList.toggle('hearing', hearing);
  for (const part of [mic, stage]) part.classList.toggle('on', listening);
  document.getElementById('btn-ai')?.classList.toggle('rep-live', listening);

  // Without the round button there is nothing that typing would be an alternative to.
  if (stage.hidden === dictation.available)
    ui.typed.placeholder = dictation.available ? 'Или напечатайте' : 'Напечатайте фразу';
  // Must stay after the placeholder test, which compares the old hidden value with the new
  // availability. With hidden false and available turning false the two are equal, so the
  // placeholder changes once; after this line they differ and later draws leave it alone.
  stage.hidden = !dictation.available;
  stage.classList.toggle('busy', assembling);
  round.disabled = assembling || starting || stopping;
  round.ariaLabel = listening ? 'Закончить и собрать' : 'Диктовать';
  typeInstead.disabled = listening || round.disabled;
  setLabel(roundLine, roundText());
  wave.draw();
}

export function startControls(toggle: () => void): void {
  for (const control of [mic, round]) control.addEventListener('click', toggle);
  // The caret stays in the text, where the next phrase goes.
  mic.addEventListener('mousedown', (event) => event.preventDefault());
  ui.slots.aboveText.append(stateLine, stage);
  onPanelChange(draw);
}
