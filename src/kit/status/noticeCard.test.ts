// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { showNotice } from './noticeCard.ts';

test('a notice waits for a window to be seen, and comes before a question that has time', () => {
  vi.useFakeTimers();
  document.body.innerHTML = '<div id="toast" hidden></div>';
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  const text = () => document.getElementById('toast')!.textContent;
  showNotice({ kind: 'question', ms: 1_000_000, content: ['Corrected?'], givesWay: true });
  // The question gives way, so it goes back to waiting although it came first.
  showNotice({ kind: 'received', ms: 1000, content: ['Urgent'] });
  // Five times the notice's second, yet it stays: no timer runs while the window is hidden.
  vi.advanceTimersByTime(5000);
  expect(text()).toBe('Urgent');
  hidden.mockReturnValue(false);
  document.dispatchEvent(new Event('visibilitychange'));
  vi.advanceTimersByTime(900);
  expect(text()).toBe('Urgent');
  // Now 1100 ms have passed since the window was seen, more than the notice's 1000.
  vi.advanceTimersByTime(200);
  expect(text()).toBe('Corrected?');
});
