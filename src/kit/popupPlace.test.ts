/*
 * Checks how much of a kept string survives: "x,800,5,5" has no valid width and gives the usual
 * place, "400,450,x,0" keeps its size only.
 */
import { expect, test } from 'vitest';
import { keptPlace } from './popupPlace.ts';

const usual = { width: 590, height: 740, left: 10, top: 20 };

test.each([
  ['', usual],
  ['x,800,5,5', usual],
  ['400,450', { ...usual, width: 400, height: 450 }],
  ['400,450,x,0', { ...usual, width: 400, height: 450 }],
  ['400,450,-1200,0', { width: 400, height: 450, left: -1200, top: 0 }],
])('a window that was left at "%s"', (kept, place) => expect(keptPlace(kept, usual)).toEqual(place));
