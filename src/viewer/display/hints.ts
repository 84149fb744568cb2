/** Hints in the status line that go as soon as they no longer hold. */
import { showStatus, statusText } from '../../kit/status/status.ts';
import { app } from './app.ts';
import { onDrawAll, onRefreshUi } from './redraw.ts';

let hint: { text: string; holds: () => boolean } | null = null;

export function showHint(text: string, holds: () => boolean): void {
  showStatus(text);
  hint = { text, holds };
}

/** What the tool in the doctor's hand asks for next. */
export function showToolHint(text: string): void {
  const { left } = app.tools;
  showHint(text, () => app.tools.left === left);
}

function review(): void {
  if (!hint || hint.holds()) return;
  if (statusText() === hint.text) showStatus('');
  hint = null;
}

onRefreshUi(review);
onDrawAll(review);
