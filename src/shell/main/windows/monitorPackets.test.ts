/*
 * Checks what passes between the two windows of a monitor pair: parts of a view, the list of links
 * and measurements. Each case starts from a sound value and spoils one thing, so a refusal can
 * only come from that. A bad part of a view falls out alone, while a bad measurement is dropped as
 * a whole.
 */
import { expect, test } from 'vitest';
import { LINK_KINDS, type LinkKind } from '../../../base/records/monitors.ts';
import type { ReportMeasure } from '../../../base/records/report.ts';
import { readLinks, readMeasure, readView } from './monitorPackets.ts';

/**
 * The null rowDir and the absent colDir both pass: a direction may be missing, a position given
 * must have three finite numbers.
 */
const image = { studyUid: '1.1', frameOfReference: '1.9', position: [0, 1, 2], rowDir: null };
const slices = {
  uid: '1.1.1',
  orientation: 'ax',
  index: 3,
  count: 4,
  group: 'g',
  image,
  others: [image],
  way: [0, 0, 5],
};
/**
 * A preset of 64 characters is the longest allowed; the case with 65 is refused.
 */
const wl = { wc: 40, ww: 400, preset: 'x'.repeat(64), invert: false };
/**
 * A null mmPerPx says that the scale is unknown and passes, while undefined does not.
 */
const zoom = { zoom: 2, x: 0.5, y: 0.5, image, mmPerPx: null };
const pan = [3, -4];
const whole = { slices, wl, zoom, pan };

// The columns are the name, the view sent, the links in force and what is left. 'mm' lets only the
// zoom part through; 'zoom' lets the pan through as well.
test.each<[string, unknown, readonly LinkKind[], unknown]>([
  ['everything linked', whole, LINK_KINDS, whole],
  ['window and level alone', whole, ['wl'], { wl }],
  ['the same scale without the place', whole, ['mm'], { zoom }],
  ['nothing linked', whole, [], null],
  ['a slice past the last', { slices: { ...slices, index: 4 }, pan }, LINK_KINDS, { pan }],
  ['a slice without its image', { slices: { ...slices, image: undefined } }, LINK_KINDS, null],
  ['a position with two values', { slices: { ...slices, image: { ...image, position: [1, 2] } } }, LINK_KINDS, null],
  ['a uid too long', { slices: { ...slices, uid: '1'.repeat(181) } }, LINK_KINDS, null],
  ['no window width', { wl: { ...wl, ww: 0 }, pan }, LINK_KINDS, { pan }],
  ['a preset too long', { wl: { ...wl, preset: 'x'.repeat(65) }, pan }, LINK_KINDS, { pan }],
  ['an endless zoom', { zoom: { ...zoom, zoom: Number.POSITIVE_INFINITY } }, LINK_KINDS, null],
  ['a scale that is missing', { zoom: { ...zoom, mmPerPx: undefined } }, LINK_KINDS, null],
  ['no view', null, LINK_KINDS, null],
])('a view with %s', (_name, view, links, passed) => {
  expect(readView(view, links)).toEqual(passed);
});

test('a view holds at most 3000 characters', () => {
  // The empty `more` already counts its key and quotes, so the added letters bring the JSON text
  // to exactly the wanted length.
  const filled = (length: number) => {
    const view = { pan, more: '' };
    return { ...view, more: 'x'.repeat(length - JSON.stringify(view).length) };
  };
  expect(readView(filled(3000), ['zoom'])).toEqual({ pan });
  expect(readView(filled(3001), ['zoom'])).toBeNull();
  const endless: Record<string, unknown> = { pan };
  // An object that contains itself makes JSON.stringify throw, which counts as too long.
  endless.self = endless;
  expect(readView(endless, ['zoom'])).toBeNull();
});

test('links come in their fixed order, unknown ones left out', () => {
  // The filter runs over the known kinds, so the doubled 'mm' comes out once and after 'slices'.
  expect(readLinks(['mm', 'layout', 'slices', 'mm'])).toEqual(['slices', 'mm']);
  // A string has `includes` too, so only the check for an array keeps this one out.
  expect(readLinks('slices')).toEqual([]);
});

test.each([
  ['four values', { vals: [1, 2, 3, 4] }],
  ['no value', { vals: [] }],
  ['a value that is none', { vals: [Number.NaN] }],
  ['an angle unsaid', { angle: undefined }],
  ['no slice', { ref: { seriesUid: '1.1.1' } }],
  ['no series', { ref: { index: 1 } }],
  ['no study', { study: undefined }],
])('a measurement with %s is dropped', (_name, fault) => {
  const ref = { seriesUid: '1.1.1', orientation: 'native', slab: { mode: 'none', mm: 0 }, index: 1 } as const;
  const measure: ReportMeasure = { study: '1.1', ref, vals: [1, 2, 3], angle: false };
  // The result is built anew from four fields, so `more` does not get through.
  expect(readMeasure({ ...measure, more: 1 })).toEqual(measure);
  expect(readMeasure({ ...measure, ...fault })).toBeNull();
});
