/** The selected study below the list: the pictures of its series, and one of them slice by slice. */

import type { ImageRecord } from '../../base/records/images.ts';
import type { StudySeries } from '../../base/records/studies.ts';
import { frameText } from '../../dicom/recognising/shownFrame.ts';
import { tagWindow } from '../../dicom/tags/tagWindow.ts';
import { T } from '../../i18n/language.ts';
import { el } from '../../kit/dom.ts';
import { provide } from '../../kit/registry.ts';
import { type GreyWindow, paintFitted, paintNative, windowOf } from './paint.ts';
import { createImageReader, type ReadImage } from './readImages.ts';
import { scrollByDragging, scrollByKeys, scrollByWheel } from './scrolling.ts';
import { createStrip, middleFile } from './strip.ts';

/** A study of the list; one that is still arriving has no series to show. */
interface ShownStudy {
  studyUid: string;
  live?: boolean;
}

export interface Preview {
  /** Shows another study, or none. */
  show(study?: ShownStudy | null): void;
  /** The series that the doctor chose or scrolled. One that came by itself says nothing of how to open the study. */
  seriesUid(): string | undefined;
  /** Opens the elements of the shown slice's file. */
  tags(): void;
  image: ReadImage;
  windowOf(image: ImageRecord): GreyWindow;
  paintNative(surface: HTMLCanvasElement, image: ImageRecord, window?: GreyWindow): void;
}

declare module '../../kit/registry.ts' {
  interface PageModules {
    Preview: Preview;
  }
}

const HINT = 'Колесо, ползунок или тянуть мышью — листать · двойной щелчок — открыть';

interface Slice {
  s: StudySeries;
  index: number;
}

/** None until the page has started it. */
export let preview: Preview | undefined;

/** Comes last in `host`; `open` opens the selected study at a series. */
export function startPreview(host: HTMLElement, open: (seriesUid: string, newWindow: boolean) => void): void {
  const image = createImageReader();
  const picture = el('canvas');
  const name = el('span', { className: 'no-i18n' });
  const place = el('span');
  const slider = el('input', {
    type: 'range',
    min: '0',
    title: 'Листать серию',
    hidden: true,
    oninput: () => go(slider.valueAsNumber),
  });
  const area = el('div', { id: 'preview', title: HINT }, picture, el('p', {}, name, place), slider);
  const thumbs = el('div', { id: 'thumbs' });
  host.append(el('section', { className: 'selected-study' }, thumbs, area));

  const strip = createStrip(thumbs, { pick: choose, open });
  let series: StudySeries[] = [];
  let current: Slice | undefined;
  let chosen = false;
  let shown: ShownStudy | null | undefined;
  /** The series whose slices are being read for the picture. */
  let drawing: StudySeries | undefined;
  /** Whose picture is on the surface. */
  let painted: StudySeries | undefined;
  /** Moves on with every `show`: work for an earlier study stops when it sees a newer number. */
  let token = 0;

  function paint(shown?: ImageRecord): void {
    paintFitted(picture, shown, area.clientWidth, Math.max(0, area.clientHeight - 2));
    painted = shown && current?.s;
  }

  function clear(): void {
    current = undefined;
    chosen = false;
    series = [];
    paint();
    name.textContent = '';
    place.textContent = '';
    slider.hidden = true;
  }

  async function show(study?: ShownStudy | null): Promise<void> {
    const asked = ++token;
    shown = study;
    clear();
    if (!study) return strip.say('Выберите исследование: здесь появятся его серии');
    if (study.live) return strip.say('Идёт приём: серии появятся, когда он закончится');
    strip.say('Загрузка серий…');
    const found = await api.db.series(study.studyUid).catch(() => undefined);
    if (asked !== token) return;
    if (!found) return strip.say('Не удалось прочитать серии исследования');
    if (!found.length) return strip.say('В исследовании нет снимков');
    series = found;
    strip.fill(series);
    pick(0);
    let hasPicture = false;
    // One after another, so that the slice that is looked at never waits for many.
    for (const [i, one] of series.entries()) {
      const thumb = await image(middleFile(one));
      if (asked !== token) return;
      strip.paint(i, thumb);
      // A dose report or the like may come first.
      if (thumb && !hasPicture && !chosen && i > 0) pick(i);
      hasPicture ||= !!thumb;
    }
  }

  function choose(i: number): void {
    chosen = true;
    pick(i);
  }

  function pick(i: number): void {
    const s = series[i]!;
    strip.mark(i);
    current = { s, index: Math.floor(s.files.length / 2) };
    void draw();
  }

  function moveSlider({ s, index }: Slice): void {
    slider.hidden = s.files.length < 2;
    slider.max = String(s.files.length - 1);
    slider.value = String(index);
  }

  /**
   * One file is read at a time, and then the one that is wanted by then. Who scrolls faster than files come sees the
   * slices that did come on the way.
   */
  async function draw(): Promise<void> {
    if (!current) return;
    moveSlider(current);
    const { s } = current;
    if (drawing === s) return;
    drawing = s;
    while (current?.s === s) {
      const { index } = current;
      const slice = await image(s.files[index]!);
      if (current?.s !== s) break;
      showSlice({ s, index }, slice);
      if (current.index === index) break;
    }
    if (drawing === s) drawing = undefined;
  }

  function showSlice({ s, index }: Slice, slice: ImageRecord | undefined): void {
    // A slice that can't be read leaves its neighbour's picture, but never that of another series.
    if (slice || painted !== s) paint(slice);
    name.textContent = s.desc;
    const position = [`${s.desc ? ' · ' : ''}${index + 1} / ${s.files.length}`, frameText(slice)]
      .filter(Boolean)
      .join(' · ');
    place.textContent = `${position}${slice ? '' : ' · не удалось прочитать снимок'}`;
  }

  function go(to: number): void {
    if (!current) return;
    const { s } = current;
    const index = Math.min(s.files.length - 1, Math.max(0, to));
    if (index === current.index) return;
    chosen = true;
    current = { s, index };
    void draw();
  }

  function tags(): void {
    if (!current) return;
    const { s, index } = current;
    tagWindow?.show({
      files: s.files,
      index,
      label: `${s.desc || T('Серия')} (${s.number})`,
      onStep: (at) => {
        if (current?.s === s) go(at);
      },
    });
  }

  const slices = { index: () => current?.index, go };
  scrollByWheel(area, slices);
  scrollByDragging(picture, slices);
  scrollByKeys(area, slices);
  area.addEventListener('dblclick', ({ target, altKey }) => {
    // Two quick clicks beside the slider's knob only scroll.
    if (current && target !== slider) open(current.s.uid, altKey);
  });
  new ResizeObserver(() => void draw()).observe(area, { box: 'device-pixel-content-box' });

  preview = {
    show: (study) => void show(study),
    seriesUid: () => (chosen ? current?.s.uid : undefined),
    tags,
    image,
    windowOf,
    paintNative,
  };
  provide('Preview', preview);
  api.db.onRenewed((studyUid, files) => {
    if (image.forget(files) && shown?.studyUid === studyUid) void show(shown);
  });
  preview.show();
}
