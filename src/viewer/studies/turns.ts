/** The quarter turns and mirrorings that the doctor gave to series. They last while the study is open. */

import type { SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import { app } from '../display/app.ts';
import { sameSides } from '../display/viewport/turns.ts';
import type { Viewport } from '../display/viewport.ts';

/** Phases and b-values turn with their series. */
export function withGroups(study: StudyRecord): SeriesRecord[] {
  return [...new Set(study.series.flatMap((one) => [one, ...(one.phases ?? []), ...(one.bGroup ?? [])]))];
}

export function keepTurn({ series, orientation, view, image }: Viewport): void {
  if (!series || orientation !== 'native') return;
  app.turns.set(series.uid, sameSides(view, image, series.images[0]));
}

export function forgetTurns(study: StudyRecord): void {
  for (const { uid } of withGroups(study)) app.turns.delete(uid);
}
