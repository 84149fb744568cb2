// @vitest-environment jsdom
import { afterEach, expect, test } from 'vitest';
import type { Measurement } from '../../../base/records/measurements.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { app } from '../../display/app.ts';
import { Viewport } from '../../display/viewport.ts';
import { savedMeasure } from './earlierLists.ts';
import { imagesUnder } from './heldImages.ts';
import { type MeasuredView, measurementKeyFor, measurementOnSlice, oblKey } from './listKeys.ts';
import { measureKeyOf, measureList, measureNum, measureSlice, measuresHere } from './viewportLists.ts';

afterEach(() => {
  // The lists and the sharing switch live on the one `app` object, so what a test leaves there
  // would change the keys and lists of the next.
  app.measures.clear();
  app.roiShare = undefined;
});

/**
 * The images are empty objects because most key rules only compare how many there are. A test that
 * needs `quantKind` or positions passes its own `images`, and `count` then has no effect.
 */
const series = (uid: string, count = 10, more: Partial<SeriesRecord> = {}) =>
  ({ uid, images: Array.from({ length: count }, () => ({})), ...more }) as SeriesRecord;

/** A viewport on a series, as far as its measurements ask. */
const viewportOn = (one: SeriesRecord, more: Partial<Viewport> = {}): Viewport =>
  Object.assign(Object.create(Viewport.prototype), {
    series: one,
    orientation: 'native',
    slab: { mode: 'none', mm: 20 },
    obl: null,
    index: 0,
    ...more,
  });

const length = (slice: number, more: object = {}) => ({ type: 'length', slice, pts: [], ...more }) as Measurement;

test('phases, b-values, echoes and maps share the list of their first series', () => {
  const key = (one: SeriesRecord, orientation = 'native') => measurementKeyFor({ series: one, orientation });
  const phases = [series('p#0'), series('p#1'), series('p#2')];
  for (const one of phases) one.phases = phases;
  const bGroup = [series('b#0'), series('b#1000')];
  for (const one of bGroup) one.bGroup = bGroup;
  const echoGroup = [series('e#0'), series('e#1')];
  for (const one of echoGroup) one.echoGroup = echoGroup;
  expect([phases[2]!, bGroup[1]!, echoGroup[1]!, series('x#set2')].map((one) => key(one))).toEqual([
    'p#0|native',
    'b#0|native',
    'e#0|native',
    'x#set2|native',
  ]);

  // The source is the second phase, yet the key names the first: `baseOf` goes from the map to its
  // `perfSource` and from there to `phases[0]`.
  const map = series('p#perf-cbf', 10, { perfSource: phases[1]! });
  expect(key(map, 'coronal')).toBe('p#0|coronal');
  app.roiShare = false;
  // With sharing off the source is passed over, and the map has no `phases` of its own to lead
  // back to it.
  expect(key(map, 'coronal')).toBe('p#perf-cbf|coronal');

  const inPhase = series('d');
  const fat = series('d#dixon-ff', 10, { dixonSource: inPhase });
  const opposite = series('o', 10, { dixonPartnerOf: inPhase });
  inPhase.dixonMaps = [fat];
  // All four series hold 10 images, so the in-phase series owns the list, reached through
  // `dixonSource` for the map and through `dixonPartnerOf` for the opposite phase.
  expect([fat, opposite].map((one) => key(one))).toEqual(['d|native', 'd|native']);
  // With fewer slices regions would stand on the wrong ones.
  inPhase.dixonMaps = [fat, series('d#dixon-w', 9)];
  // One map of 9 images against 10 is enough to end the sharing for the whole set, also between
  // series that still match each other. No image has a `quantKind`, so no map can own the list
  // instead.
  expect([fat, opposite].map((one) => key(one))).toEqual(['d#dixon-ff|native', 'o|native']);

  const stack = series('s', 6);
  // Each map has one image against the six of the stack, so the stack cannot own their list. It
  // falls to the first map whose first image is marked as measured, here `pdff`, since all three
  // maps agree in their count.
  const [water, fraction, decay] = ['', 'pdff', 'r2'].map((quantKind) =>
    series(`s#dixon-${quantKind}`, 0, { images: [{ quantKind }] as SeriesRecord['images'], dixonSource: stack }),
  );
  stack.dixonMaps = [water!, fraction!, decay!];
  expect(stack.dixonMaps.map((one) => key(one))).toEqual(Array(3).fill('s#dixon-pdff|native'));
});

test('a perfusion map that lost a slice shows shared regions at their level', () => {
  const slices = (phase: number) =>
    [0, 1, 2, 3].map((z) => ({
      ...{ sopUid: `${phase}.${z}`, frameOfReference: 'f', rows: 8, cols: 8, rowSpacing: 1, colSpacing: 1 },
      ...{ position: [0, 0, z], rowDir: [1, 0, 0], colDir: [0, 1, 0] },
    })) as unknown as SeriesRecord['images'];
  const phases = [0, 1].map((phase) => series(`p#0.${phase}`, 0, { images: slices(phase) }));
  for (const one of phases) one.phases = phases;
  // `toSpliced` returns a copy without the slice at z = 1. The map's slices 0, 1, 2 therefore lie
  // at z = 0, 2, 3, while the phases keep all four.
  const map = series('p#0.0#perf-rcbv', 0, { images: slices(0).toSpliced(1, 1), perfSource: phases[0]! });
  const drawnOn = (one: SeriesRecord, slice: number) =>
    length(slice, { images: imagesUnder(viewportOn(one) as MeasuredView, { type: 'length', slice, pts: [] }) });
  // Drawn at z = 3 and z = 1 on the second phase, and at z = 2 on the map.
  const drawn = [drawnOn(phases[1]!, 3), drawnOn(phases[1]!, 1), drawnOn(map, 1)];
  // On the map z = 3 is slice 2 and z = 2 is slice 1. Nothing lies at z = 1, and −1 keeps that
  // region off every slice instead of falling back to its slice number.
  expect([map, phases[1]!].map((one) => drawn.map((mark) => measureSlice(viewportOn(one), mark)))).toEqual([
    [2, -1, 1],
    [3, 1, 2],
  ]);
  const keys = (orientation: string) => measurementKeyFor({ series: map, orientation });
  // Native slices can be matched by place, so the list stays shared. A coronal reformat of three
  // slices does not lie over one of four, so there the map keeps its own list.
  expect(['native', 'coronal'].map(keys)).toEqual(['p#0.0|native', 'p#0.0#perf-rcbv|coronal']);
});

test('every slab has one list, apart from the thin slices', () => {
  const one = series('s');
  const keyOf = (slab: Viewport['slab']) => measureKeyOf(viewportOn(one, { slab }));
  // Only the mode decides: `mm` is still 10 with mode `none`, and that counts as thin.
  expect([keyOf({ mode: 'mip', mm: 10 }), keyOf({ mode: 'minip', mm: 30 }), keyOf({ mode: 'none', mm: 10 })]).toEqual([
    's|native|slab',
    's|native|slab',
    's|native',
  ]);
});

test('a measurement shows on its own slices and on its own turned plane', () => {
  // The tiny negative component becomes `-0.000` under `toFixed(3)`, so the plane's text differs
  // from the stored one although the direction is the same.
  const turned = { orientation: 'oblique', obl: { u: [1, 0, 0], v: [0, 1, -1e-9], n: [0, 0, 1] } } as Partial<Viewport>;
  const plane = oblKey(turned as Viewport);
  expect(plane).toBe('1.000,0.000,0.000,0.000,1.000,-0.000,0.000,0.000,1.000');
  const shown = (one: object, index = 3, on = '', mirror = false) =>
    measurementOnSlice({ slice: 3, pts: [], ...one } as unknown as Measurement, index, on, mirror);
  const obl = '1.000,0.000,0.000,0.000,1.000,0.000,0.000,0.000,1.000';
  // In each pair the second case, and in the third pair both, must stay hidden. A `cobb` without
  // `sl` falls back to its single slice, 3, whereas a `tttg` without `sl` shows nowhere, even on
  // slice 3.
  expect([
    [shown({ type: 'length' }), shown({ type: 'length' }, 4)],
    // Rounding alone gave the zero its sign.
    [shown({ type: 'length', obl }, 3, plane), shown({ type: 'length', obl })],
    [shown({ type: 'length', obl }, 3, plane.replace('1.000', '0.999')), shown({ type: 'length', obl }, 4, plane)],
    [shown({ type: 'mirror' }, 8, '', true), shown({ type: 'mirror' })],
    [shown({ type: 'cobb', sl: [3, 3, 6, 6] }, 6), shown({ type: 'cobb' }, 6)],
    [shown({ type: 'tttg', sl: [1, 2] }, 2), shown({ type: 'tttg' })],
  ]).toEqual([
    [true, false],
    [true, false],
    [false, false],
    [true, false],
    [true, false],
    [true, false],
  ]);
});

test('work saved under an earlier series comes back on its slice and stays where it was saved', () => {
  // Part `b` starts at slice 5 of the joined series. An `order` maps the slices of an earlier list
  // to those of the part, before `start` is added.
  const joined = series('a#loc', 9, {
    localizerParts: [
      { uid: 'a', start: 0, order: new Map() },
      { uid: 'b', start: 5, order: new Map([['b#set2', [3, 1]]]) },
    ],
  });
  // `part` goes from 2 to 2 + 5 = 7. `ordered` goes from 1 through `[3, 1]` to 1 + 5 = 6, and its
  // `sl` from `[1, 0]` to `[6, 8]`. `outside` would land on 9, past the last slice, 8, and is
  // dropped.
  const [own, part, ordered, outside] = [length(1), length(2), length(1, { sl: [1, 0] }), length(4)];
  app.measures = new Map([
    ['a#loc|native', [own]],
    ['b#loc|native', [part, outside, length(0, { obl: '1' })]],
    ['b#set2|native', [ordered]],
    ['b#loc|native|slab', [length(1)]],
  ]);
  const viewport = viewportOn(joined, { index: 7 });
  const list = measureList(viewport);
  // The series' own list comes first. The measurement with a plane and the slab list stay out.
  expect(list.map(({ slice }) => slice)).toEqual([1, 7, 6]);
  expect(list[2]).toMatchObject({ sl: [6, 8] });
  expect(measuresHere(viewport)).toEqual([list[1]]);
  expect(measureNum(viewport, list[1]!)).toBe(2);
  // The same object has to come back on every reading, since `measureNum` looks a measurement up
  // by identity.
  expect(measureList(viewport)[1]).toBe(list[1]);

  // Edits reach the stored measurement, whose slice numbers count in the earlier order.
  Object.assign(list[1]!, { slice: 8, findingName: 'киста' });
  expect(savedMeasure(list[1]!)).toBe(part);
  // The finding name arrives in the stored record, but the slice 8 written to the view does not:
  // the record keeps its 2.
  expect(part).toEqual({ type: 'length', slice: 2, pts: [], findingName: 'киста' });
  // Earlier lists are read for thin native slices alone.
  expect(measureList(viewportOn(joined, { orientation: 'coronal' }))).toEqual([]);
});

test('a block of an earlier scroll follows its slices into the joined one', () => {
  const scroll = series('x#blocks', 4, { legacyNativeOrder: new Map([['y#blocks', [2, 3]]]) });
  app.measures = new Map([['y#blocks|native', [length(1), length(2)]]]);
  // Slice 1 of the old block is slice 3 here by `[2, 3]`. Slice 2 has no entry in that order and
  // is left out.
  expect(measureList(viewportOn(scroll)).map(({ slice }) => slice)).toEqual([3]);
});
