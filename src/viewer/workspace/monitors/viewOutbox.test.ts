/*
 * Checks which parts of a view the outbox hands to its send callback when a frame runs. The rig
 * replaces requestAnimationFrame with a queue, so nothing is sent until a test calls nextFrame,
 * which runs the queued callbacks and returns what was sent since the last call. The rig first
 * remembers view(0, 0), and each later post is measured against that state until another post or
 * remember replaces it.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { MonitorImage, MonitorView } from '../../../base/records/monitors.ts';
import { createViewOutbox } from './viewOutbox.ts';

afterEach(() => vi.unstubAllGlobals());

const image = { studyUid: '1' } as MonitorImage;
const view = (index: number, wc: number, zoom = 1): Required<Omit<MonitorView, 'pan'>> => ({
  slices: {
    uid: '1.1',
    orientation: 'native',
    index,
    count: 9,
    group: '',
    image,
    way: [0, 0, 0],
    others: [],
    whole: false,
  },
  wl: { wc, ww: 100, preset: 'custom', invert: false },
  zoom: { zoom, x: 0, y: 0, mmPerPx: null, image },
});

function rig() {
  const frames: (() => void)[] = [];
  const sent: MonitorView[] = [];
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => frames.push(run));
  const outbox = createViewOutbox((one) => sent.push(one));
  outbox.remember(view(0, 0));
  const nextFrame = () => {
    for (const run of frames.splice(0)) run();
    return sent.splice(0);
  };
  return { ...outbox, nextFrame };
}

test('the changes of a frame leave as one packet, with the pans added up', () => {
  const { post, nextFrame } = rig();
  // Three posts fall into one frame: the pans add up to 3 × 2 = 6 and 3 × -1 = -3, while of the
  // slices only the last index, 3, is left.
  for (const index of [1, 2, 3]) post(view(index, 0), { pan: [2, -1] });
  expect(nextFrame()).toEqual([{ slices: view(3, 0).slices, pan: [6, -3] }]);
  post(view(3, 0));
  expect(nextFrame()).toEqual([]);
  post(view(3, 0), { all: true });
  expect(nextFrame()).toEqual([view(3, 0)]);
});

test('a viewport that is moved by itself shares its brightness only, also afterwards', () => {
  const { post, nextFrame } = rig();
  // The zoom changes to 2 here as well, but solo holds back both slices and zoom. They are noted
  // as known all the same, so the plain post that follows finds nothing new in them.
  post(view(4, 50, 2), { solo: true, pan: [1, 1] });
  post(view(4, 50, 2));
  expect(nextFrame()).toEqual([{ wl: view(4, 50).wl }]);
});

test("the brightness of a preset that waited for pixels is not taken for the doctor's change", () => {
  const { post, remember, nextFrame } = rig();
  // Here the brightness is unknown and a preset is pending, so the first level that comes, 40, is
  // only noted. The next one, 41, differs from it and is sent.
  remember({ ...view(0, 0), wl: undefined }, true);
  post(view(0, 40));
  expect(nextFrame()).toEqual([]);
  post(view(0, 41));
  expect(nextFrame()).toEqual([{ wl: view(0, 41).wl }]);
});

test('what the doctor moved in the frame in which a packet came still goes out, unless the packet moved it too', () => {
  const { post, remember, nextFrame } = rig();
  post(view(4, 0));
  // The packet gave a brightness only. The slice had been stepped once more and not been drawn yet.
  remember(view(5, 60), false, view(5, 0));
  post(view(5, 60));
  expect(nextFrame()).toEqual([{ slices: view(5, 0).slices }]);
  post(view(6, 60));
  // The slice went from 6 to 8 through the packet itself, so the waiting step to 6 is dropped.
  remember(view(8, 60), false, view(6, 60));
  post(view(8, 60));
  expect(nextFrame()).toEqual([]);
});
