/*
 * Checks which frame `VurarePhase.match` picks and by which method, from the share of the beat
 * down to trigger time, frame number and nothing usable.
 */
import { expect, test } from 'vitest';
import { type TimedFrame, VurarePhase } from './phaseMatch.ts';

const at = (times: number[], beat: TimedFrame = {}) => times.map((triggerTime) => ({ triggerTime, ...beat }));
const untimed = (count: number): TimedFrame[] => Array(count).fill({});
const rr = (nominalInterval: number) => ({ nominalInterval });

// In the tie, 400/800 is 0.5, and 0.48 and 0.52 lie equally near, so the first wins. An interval
// of 240 is out of range, so 75 beats give 800 ms.
test.each([
  ['an index outside the source', untimed(3), 3, untimed(3), -1, 'none'],
  ['frames without times', untimed(25), 12, untimed(30), 14, 'index'],
  ['two frames at one time', at([0, 400]), 1, at([0, 400, 400, 500]), 2, 'index'],
  ['a tie', at([0, 400], rr(800)), 1, at([480, 520], rr(1000)), 0, 'rr'],
  ['the end of the beat', at([0, 980], rr(1000)), 1, at([10, 900], rr(1000)), 0, 'rr'],
  ['a wrong interval', at([0, 400], { ...rr(240), heartRate: 75 }), 1, at([400, 500], rr(1000)), 1, 'rr'],
  ['a frame after the beat', at([0, 400, 810], rr(800)), 1, at([400, 500], rr(1000)), 0, 'trigger'],
])('%s', (_name, source, from, target, index, method) => {
  expect(VurarePhase.match(source, from, target)).toMatchObject({ index, method });
});
