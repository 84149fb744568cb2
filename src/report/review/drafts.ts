/** Drafts from free dictation in the report panel: their assembly, their review, and taking them in. */
import './review.css';
import { cloudEvents } from '../cloud/availability.ts';
import { documentEvents } from '../document/changes.ts';
import { onPanelChange, refreshPanel, reportEvents } from '../editor/reportEvents.ts';
import { tellDraft } from './assemble.ts';
import { drawAssemblyControls, startAssemblyControls } from './assemblyControls.ts';
import { noteConcluded, noteWritten } from './conclusion.ts';
import { drawBox, startBox } from './dictationBox.ts';
import { drawAssistant, markDraft } from './draftView.ts';
import { drawOriginal } from './sourceView.ts';

export function startDrafts(): void {
  startAssemblyControls();
  startBox();
  for (const draw of [drawBox, drawOriginal, drawAssemblyControls]) onPanelChange(draw);

  for (const event of ['shown', 'changed'] as const) reportEvents.on(event, markDraft);
  reportEvents.on('shown', drawAssistant);
  // Once the report is shown as a whole.
  reportEvents.on('shown', () => queueMicrotask(tellDraft));
  documentEvents.on('written', noteWritten);
  documentEvents.on('concluded', noteConcluded);
  cloudEvents.on('answered', refreshPanel);
}
