/** The assistant for single findings joins the report panel. */
import './column/column.css';
import { pauseTimer } from '../../base/pauseTimer.ts';
import type { KnowledgeBase } from '../../base/records/knowledgeBase.ts';
import { canUseCloud, cloudEvents } from '../cloud/availability.ts';
import { reportEvents } from '../editor/reportEvents.ts';
import { isAssistantOn, panel, type StudyReport, shownReport, shownTemplate } from '../editor/state.ts';
import { tell } from '../elements/elements.ts';
import { drawAssistant } from '../review/draftView.ts';
import { drawColumn } from './column/column.ts';
import { assistant, assistantEvents } from './column/liveDraft.ts';
import { startModel } from './column/model.ts';
import { regionOf } from './lookups.ts';

let base: KnowledgeBase | null = null;
let drawnFor: StudyReport | null = null;

function draw(): void {
  drawColumn(isAssistantOn() ? assistant.region : null);
  drawAssistant();
}

/** Without a way to the model there is no region, and the window stays a plain report. But a finding that is open stays in it. */
const isUsed = (): boolean => canUseCloud() || Boolean(shownReport()?.live);

function chooseRegion(): void {
  const template = shownTemplate();
  const region = template && isUsed() ? regionOf(base, template.group, template.name) : null;
  const isAnother = region !== assistant.region;
  assistant.region = region;
  // What the model said belongs to one finding of one report.
  if (isAnother || drawnFor !== panel.shown) assistantEvents.emit('restarted');
  drawnFor = panel.shown;
  if (isAnother) reportEvents.emit('regionChanged');
  draw();
}

async function followCloud(): Promise<void> {
  try {
    if (isUsed()) base ??= await api.report.aiKb();
  } catch (error) {
    console.error(error);
    tell('Не удалось прочитать базу знаний помощника');
  }
  chooseRegion();
}

/** Typing has to stay quick. */
const PAUSE_MS = 200;
const following = pauseTimer(() => shownReport()?.live && drawAssistant());

export function startAssistant(): void {
  startModel();
  assistantEvents.on('redraw', draw);
  cloudEvents.on('answered', () => void followCloud());
  reportEvents.on('templateDrawn', () => (base || !isUsed() ? chooseRegion() : void followCloud()));
  reportEvents.on('modeChanged', draw);
  // The conclusion tells of every finding, also of those that are dictated or corrected beside the open one.
  reportEvents.on('changed', () => following.ask(PAUSE_MS));
  reportEvents.on('replaced', () => {
    assistantEvents.emit('edited');
    draw();
  });
}
