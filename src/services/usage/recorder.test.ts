/*
 * Drives the recorder with a clock set by hand, so pauses and click bursts have exact numbers.
 */
import { expect, test } from 'vitest';
import { createRecorder } from './recorder.ts';

function startRecorder() {
  const clock = { now: 0 };
  const recorder = createRecorder('v', () => clock.now);
  recorder.setOn(true);
  return { clock, recorder };
}

test('actions carry their pause and pointer travel, which slow moments and errors leave alone', () => {
  const { clock, recorder } = startRecorder();
  // The pointer's first place adds nothing; the second adds 3 + 4 = 7.
  recorder.moved(100, 100);
  recorder.moved(103, 96);
  clock.now = 50;
  recorder.action('menu:slab:mip');
  // One below the limit of 300, so it leaves no event.
  recorder.longTask(299);
  recorder.longTask(400.4);
  recorder.failed();
  clock.now = 900;
  recorder.action('key:pan');
  expect(recorder.take().map((event) => event.join(' '))).toEqual([
    'start 0 0 v',
    'menu:slab:mip 50 7 v',
    'slow:slab 400 0 v',
    'err 0 0 v',
    'key:pan 850 0 v',
  ]);
  // This event is still waiting when the recorder goes off, and is discarded with the rest.
  recorder.action('key:pan');
  recorder.setOn(false);
  recorder.failed();
  expect(recorder.take()).toEqual([]);
});

// Both limits are exclusive: 11 px and 699 ms count, 12 or 700 don't. The fourth click makes no
// second "repeat".
test.each([
  [11, 699, ['btn:a', 'btn:a', 'repeat:btn:a', 'btn:a', 'btn:a']],
  [12, 10, ['btn:a', 'btn:a', 'btn:a', 'btn:a']],
  [0, 700, ['btn:a', 'btn:a', 'btn:a', 'btn:a']],
])('four clicks %i px and %i ms apart', (px, ms, names) => {
  const { clock, recorder } = startRecorder();
  for (let i = 0; i < 4; i++, clock.now += ms) {
    recorder.clicked(100 + i * px, 100);
    recorder.action('btn:a');
  }
  expect(recorder.take().map(([name]) => name)).toEqual(['start', ...names]);
});
