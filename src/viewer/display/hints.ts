/** Hints, offers, questions and reports go as soon as they no longer hold. */
import { cancelQuestions } from '../../kit/dialogs/openQuestions.ts';
import { reviewNotices } from '../../kit/status/noticeCard.ts';
import { dropEarlierStatus, reviewHint, showHint } from '../../kit/status/status.ts';
import { app } from './app.ts';
import { viewerEvents } from './events.ts';
import { onDrawAll, onRefreshUi } from './redraw.ts';
import { onOtherStudy } from './shown.ts';

/** What the tool in the doctor's hand asks for next. */
export function showToolHint(text: string): void {
  const { left } = app.tools;
  showHint(text, () => app.tools.left === left);
}

onRefreshUi(reviewHint);
onDrawAll(reviewHint);
viewerEvents.on('shownChanged', reviewNotices);
onOtherStudy(dropEarlierStatus);
onOtherStudy(cancelQuestions);
