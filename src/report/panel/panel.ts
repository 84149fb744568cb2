/** The report panel, put together when a window first needs it. */

import { keyOfStudy } from '../../dicom/recognising/samePatient.ts';
import { statusText } from '../../kit/status/status.ts';
import { viewerEvents } from '../../viewer/display/events.ts';
import { redrawOthers, refreshUi } from '../../viewer/display/redraw.ts';
import { monitorLink } from '../../viewer/workspace/monitors/monitorLink.ts';
import type { ResultOrigin } from '../addToReport.ts';
import { startAssistant } from '../assistant/assistant.ts';
import { refreshCloud } from '../cloud/availability.ts';
import { startDictation, stop as stopDictation, toggleDictation } from '../dictation/dictation.ts';
import { dictation } from '../dictation/dictationState.ts';
import { startChoices } from '../editor/answeredChoices.ts';
import { renderAuto } from '../editor/autotexts.ts';
import { startFollowing } from '../editor/followMeasurements.ts';
import { heard } from '../editor/heard.ts';
import { inputTarget, insertText } from '../editor/insertText.ts';
import { finishedReport } from '../editor/leaving.ts';
import { drawWaiting, insertByButton, receiveMeasurement } from '../editor/measurements.ts';
import { addToNotes, copyReport } from '../editor/output.ts';
import { panelStudy } from '../editor/panelStudy.ts';
import { reportEvents } from '../editor/reportEvents.ts';
import { notePasted, publishCurrent, saveNow } from '../editor/saving.ts';
import { startSectionActions } from '../editor/sectionActions.ts';
import { reveal } from '../editor/sections.ts';
import { panel, SETTINGS } from '../editor/state.ts';
import { addSection, addSlot, setEditing } from '../editor/structure.ts';
import { startUndoKeys, undoLast } from '../editor/undo.ts';
import { action } from '../elements/dialogs.ts';
import { isDetached, isOpen, isTypedInto, leaveField, panelWindow, tell, ui } from '../elements/elements.ts';
import { closeReportMenu } from '../elements/menu.ts';
import { startHistory } from '../history/history.ts';
import { plainText } from '../plainReport.ts';
import { startDrafts } from '../review/drafts.ts';
import { saveAsTemplate } from '../templates/ownTemplates.ts';
import { pasteKeyProblem } from '../templates/pasteSettings.ts';
import { canRestart, restart } from '../templates/startAnew.ts';
import { openTemplates } from '../templates/templatesWindow.ts';
import { drawFramesButton, pickFrames } from '../word/framePicker.ts';
import { drawWordButton, openInWord } from '../word/openInWord.ts';
import { layOut } from './layout.ts';
import { drawMode, modeChanged, switchAssistant } from './modes.ts';
import { startMoreMenu } from './moreMenu.ts';
import { followCorrection, hearSaved, render, showReport, turnToActive } from './opening.ts';
import { detach, dock, putIntoViewer } from './ownWindow.ts';
import { place, startPlacement } from './placement.ts';
import { followResult, putResult } from './programResults.ts';
import { keepTyped, startTypedPhrase } from './typedPhrase.ts';

/** Brings the buttons in line with the report and with what is going on beside it. */
function drawControls(): void {
  ui.restart.disabled = !canRestart();
  drawWaiting();
  drawWordButton();
  drawFramesButton();
  drawMode();
}

function hide(): void {
  closeReportMenu();
  keepTyped();
  void stopDictation(false);
  void saveNow();
  ui.root.hidden = true;
  dock();
  refreshUi();
  redrawOthers(null);
}

async function show(): Promise<void> {
  if (isDetached()) panelWindow().focus();
  if (!isOpen()) {
    ui.root.hidden = false;
    showReport(null);
    place();
    void refreshCloud();
    refreshUi();
  }
  await render(hide);
}

/** True when the first window of the monitor pair took the report, or when the doctor has gone on meanwhile. */
async function routed(action: 'show' | 'dictate'): Promise<boolean> {
  const study = panelStudy();
  if (isOpen() || !monitorLink.secondary || !study) return false;
  return (await monitorLink.routeReport(study.uid, action)) || panelStudy()?.uid !== study.uid;
}

async function toggle(shown = !isOpen(), local = false): Promise<void> {
  if (!shown) hide();
  else if (local || !(await routed('show'))) await show();
}

/** Who asked for the report writes: in its text, or in the line for phrases while there is none. */
function write(typed = ''): void {
  const page = ui.root.ownerDocument;
  if (!isOpen()) return;
  if (!ui.root.contains(page.activeElement)) {
    const target = inputTarget();
    if (target?.offsetParent) {
      target.focus();
      page.getSelection()?.selectAllChildren(target);
      page.getSelection()?.collapseToEnd();
    } else ui.typed.focus();
  }
  if (typed) page.execCommand('insertText', false, typed);
}

async function addText(text: string, origin?: ResultOrigin): Promise<boolean> {
  const study = panelStudy();
  if (!isOpen()) await toggle(true);
  await render(hide);
  // The results are those of the study that was active when they were handed over.
  if (!isOpen() || !study || panel.shown?.key !== keyOfStudy(study) || !inputTarget()) return false;
  if (origin) putResult(panel.shown, text, origin);
  else insertText(text);
  reveal(inputTarget());
  return true;
}

/** Keys that write, and keys that press a button, are not for the viewer. */
function keepKeys(event: KeyboardEvent): void {
  const target = event.target as HTMLElement;
  const writes = isTypedInto(target);
  if (writes || (target.matches('button') && (event.key === 'Enter' || event.key === ' '))) event.stopPropagation();
  if (writes && event.key === 'Escape') leaveField(target);
}

function startControls(): void {
  const clicks: [HTMLElement, () => unknown][] = [
    [ui.template, openTemplates],
    [ui.detach, () => (isDetached() ? dock() : detach())],
    [ui.close, hide],
    [ui.turn, () => turnToActive(hide)],
    [ui.waiting, insertByButton],
    [ui.undo, undoLast],
    [ui.copy, copyReport],
    [ui.word, openInWord],
    [ui.frames, pickFrames],
    [ui.note, addToNotes],
    [ui.restart, restart],
  ];
  for (const [control, run] of clicks) control.addEventListener('click', () => void run());
  ui.assistantSwitch.addEventListener('change', () => switchAssistant(ui.assistantSwitch.checked));
  startTypedPhrase();
  ui.root.addEventListener('keydown', keepKeys);
  for (const event of ['shown', 'templateDrawn', 'modeChanged', 'refresh'] as const)
    reportEvents.on(event, drawControls);
  // Key images come and go in the notes.
  ui.root.addEventListener('pointerenter', drawFramesButton);
  ui.editBar.append(
    action('+ Раздел', addSection),
    action('+ Место для числа', addSlot),
    action('Сохранить как свой…', saveAsTemplate, 'rep-first'),
    action('Готово', () => setEditing(false), 'primary'),
  );
  renderAuto();
}

function followOtherWindows(): void {
  api.report.onSaved((uid) => void hearSaved(uid).catch(console.error));
  api.report.onPasted(notePasted);
  addEventListener('storage', ({ key }) => {
    if (key === SETTINGS.autotexts) renderAuto();
    if (key === SETTINGS.simple || key === SETTINGS.free || key === SETTINGS.side) modeChanged();
  });
}

/** A key that does nothing would leave the doctor guessing. It never covers a newer message. */
async function tellOfPasteKey(): Promise<void> {
  const before = statusText();
  const state = await api.report.pasteGet();
  if (state?.problem && statusText() === before) tell(pasteKeyProblem(state));
}

export function createPanel() {
  layOut();
  putIntoViewer();
  startControls();
  startSectionActions();
  startChoices();
  startUndoKeys();
  startFollowing();
  startPlacement();
  startMoreMenu();
  startDictation();
  startDrafts();
  startHistory();
  startAssistant();
  followOtherWindows();
  viewerEvents.on('studyCorrected', followCorrection);
  // After everybody has drawn the other mode: it may show the report's text, or hide it.
  reportEvents.on('modeChanged', publishCurrent);
  // The assistant's open finding is a part of the text once its region is known.
  reportEvents.on('regionChanged', publishCurrent);
  addEventListener('beforeunload', () => void saveNow());
  // The doctor turns to another program or window, where the paste key or the same report may be used at once.
  addEventListener('blur', () => void saveNow());
  void tellOfPasteKey();

  return {
    isOpen,
    isListening: () => dictation.listening,
    toggle,
    write,
    addText,
    followResult,
    heard,
    receiveMeasurement,
    text: () => (panel.shown ? plainText(finishedReport()) : ''),
    async followStudy(isAnother: boolean): Promise<void> {
      await render(hide);
      if (isAnother && isOpen()) publishCurrent();
    },
    async focusPanel(): Promise<void> {
      await show();
      panelWindow().focus();
      write();
    },
    async dictate(local = false): Promise<void> {
      if (!local && (await routed('dictate'))) return;
      await show();
      if (isOpen()) await toggleDictation();
    },
    async pickWordFrames(): Promise<void> {
      await show();
      pickFrames();
    },
    async finishShift(): Promise<boolean> {
      await stopDictation(true);
      return saveNow();
    },
  };
}

export type Panel = ReturnType<typeof createPanel>;
