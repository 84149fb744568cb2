/** A long study can be read from its first whole series on, while the rest of it is still being opened. */

import type { ImageRecord } from '../../../base/records/images.ts';
import { groupImages } from '../../../dicom/grouping/groupImages.ts';
import { auxiliarySeries } from '../../../dicom/recognising/mainSeries.ts';
import { keyOfStudy, studyKey } from '../../../dicom/recognising/samePatient.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { app } from '../../display/app.ts';
import { viewerEvents } from '../../display/events.ts';
import { setActive } from '../../display/grid/activeViewport.ts';
import { setLayout } from '../../display/grid/grid.ts';
import { leaveEveryMode } from '../../display/modes.ts';
import { refreshUi } from '../../display/redraw.ts';
import { setAwaiting } from '../../display/shown.ts';
import { loadStudies } from '../../notes/saving.ts';
import { renderSeriesList } from '../../studies/column/column.ts';
import { regroup } from '../../studies/regroup.ts';
import { beginReading } from '../../studies/session/readingOrder.ts';
import { reportOpen } from '../reportOpen.ts';

declare module '../../display/app.ts' {
  interface AppState {
    /** Only a part of the study is there so far: what is kept of it would be kept incomplete. */
    opening?: boolean;
  }
}

/** Shorter loads show the study as a whole at once. */
const WAIT_MS = 1000;
/**
 * Files may come in any order. A series counts as whole when so many others came after it, and many more than ever
 * came between two of its own.
 */
const OTHERS = 20;
const TIMES_LONGER = 10;
const HANDS_ON = ['pointerdown', 'wheel', 'keydown'];

interface Arrival {
  last: number;
  longestGap: number;
}

export class EarlyLook {
  readonly #begun = performance.now();
  readonly #arrivals = new Map<string, Arrival>();
  #seen = 0;
  /** How many whole series there were at the last try. */
  #tried = 0;
  #study = '';
  #images: readonly ImageRecord[] = [];
  /** The doctor is at work in the window, which then must stay as it is. */
  reading = false;
  readonly #handsOn = () => {
    this.reading = true;
  };

  /** The uid of the study that was begun with. */
  get study(): string | undefined {
    return this.#images[0]?.studyUid;
  }

  /** What is still to be shown. The doctor may have closed the study meanwhile. */
  rest(read: readonly ImageRecord[]): ImageRecord[] {
    const shown = new Set(this.#images);
    const closed = shown.size > 0 && !app.images.some((image) => shown.has(image));
    return read.filter((image) => (closed ? studyKey(image) !== this.#study : !shown.has(image)));
  }

  /** Takes all that has been read so far. */
  follow(read: readonly ImageRecord[]): void {
    if (this.#study) return;
    for (; this.#seen < read.length; this.#seen++) this.#arrived(read[this.#seen]!.seriesUid);
    if (performance.now() - this.#begun < WAIT_MS) return;
    const whole = new Set([...this.#arrivals.keys()].filter((series) => this.#isWhole(series)));
    if (whole.size === this.#tried) return;
    this.#tried = whole.size;
    const key = studyKey(read[0]!);
    const images = read.filter((image) => studyKey(image) === key && whole.has(image.seriesUid));
    if (groupImages(images)[0]?.series.some((series) => !auxiliarySeries(series))) this.#show(key, images);
  }

  end(): void {
    app.opening = false;
    for (const type of HANDS_ON) removeEventListener(type, this.#handsOn, true);
  }

  #arrived(series: string): void {
    const { last, longestGap } = this.#arrivals.get(series) ?? { last: this.#seen, longestGap: 1 };
    this.#arrivals.set(series, { last: this.#seen, longestGap: Math.max(longestGap, this.#seen - last) });
  }

  #isWhole(series: string): boolean {
    const { last, longestGap } = this.#arrivals.get(series)!;
    return this.#seen - last > Math.max(OTHERS, TIMES_LONGER * longestGap);
  }

  #show(key: string, images: readonly ImageRecord[]): void {
    this.#study = key;
    const find = () => app.studies.find((study) => keyOfStudy(study) === key);
    // More comes of a study that is open, and its viewports stay as they are.
    if (find()) return;
    viewerEvents.emit('beforeTurningAway');
    leaveEveryMode();
    app.hang = null;
    viewerEvents.emit('hangChanged');
    this.#images = images;
    app.opening = true;
    app.images = [...app.images, ...images];
    regroup();
    const study = find();
    renderSeriesList();
    void loadStudies([study!.uid]);
    setLayout('1x1', { keepEmpty: true });
    const [viewport] = app.viewports;
    viewport!.setSeries(study!.series.find((series) => !auxiliarySeries(series))!);
    setActive(viewport!);
    beginReading(study!);
    setAwaiting(false);
    reportOpen();
    refreshUi();
    showStatus('Эту серию уже можно смотреть, остальные открываются');
    for (const type of HANDS_ON) addEventListener(type, this.#handsOn, true);
  }
}
