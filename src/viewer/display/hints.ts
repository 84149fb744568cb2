/** Hints in the status line that go as soon as they no longer hold. */
import { reviewHint, showHint } from '../../kit/status/status.ts';
import { app } from './app.ts';
import { onDrawAll, onRefreshUi } from './redraw.ts';

/** What the tool in the doctor's hand asks for next. */
export function showToolHint(text: string): void {
  const { left } = app.tools;
  showHint(text, () => app.tools.left === left);
}

onRefreshUi(reviewHint);
onDrawAll(reviewHint);
