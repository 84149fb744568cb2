/*
 * Checks the parts of the marks that need no viewer: reading a stored list, naming a new mark and
 * laying out labels. Storage is replaced by a stub, and the layout is computed for a picture of
 * 400 by 300.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { freeName, loadMarks, type Mpr3dMark } from './markStore.ts';
import { type Pin, placePins } from './pinLayout.ts';

test('of a stored list only the marks are read, and of a label only a sound one', () => {
  const sound = { id: 'a', name: 'Узел', point: [1, 2, 3], label: [0.1, 0.2], later: true };
  // The label of three numbers is dropped but its mark stays; the point of two numbers, the
  // numeric name and null each cost the whole entry. The unknown field `later` must survive.
  const stored = [sound, { ...sound, label: [1, 2, 3] }, { ...sound, point: [1, 2] }, { ...sound, name: 5 }, null];
  // Any other key yields an object, which is valid JSON but no list.
  vi.stubGlobal('localStorage', { getItem: (key: string) => (key === 'list' ? JSON.stringify(stored) : '{}') });
  onTestFinished(() => void vi.unstubAllGlobals());
  expect(loadMarks('list')).toEqual([sound, { ...sound, label: undefined }]);
  expect(loadMarks('other')).toEqual([]);
});

test('a new mark takes the lowest free number', () => {
  expect(freeName([{ name: 'Метка 1' }, { name: 'Метка 3' }] as Mpr3dMark[])).toBe('Метка 2');
});

const pin = (x: number, y: number, label?: Pin['label']): Pin => ({ point: [x, y], width: 60, height: 20, label });

// In the fourth case 0.31 of 400 and 0.27 of 300 give 124,81, right over the first label: a place
// chosen by hand doesn't give way. The corner [1, 1] is pulled back to 336,256, so that the box of
// 60 by 20 stays inside.
test.each([
  ['beside its mark, on the side with room', [pin(100, 100), pin(380, 200)], '124,81 296,181'],
  [
    'below or above its neighbour, whichever is nearer',
    [pin(100, 100), pin(100, 105), pin(100, 95)],
    '124,81 124,104 124,58',
  ],
  ['above its neighbour at the lower edge', [pin(100, 299), pin(100, 299)], '124,256 124,233'],
  [
    'where the doctor put it, within the picture',
    [pin(100, 100), pin(9, 9, [0.31, 0.27]), pin(9, 9, [1, 1])],
    '124,81 124,81 336,256',
  ],
  ['nowhere once its mark has left the picture', [pin(-1, 100), pin(1, 100)], '- 25,81'],
])('a label stands %s', (_, pins, places) => {
  const placed = placePins(pins, 400, 300).map((box) => (box ? `${Math.round(box.left)},${Math.round(box.top)}` : '-'));
  expect(placed.join(' ')).toBe(places);
});
