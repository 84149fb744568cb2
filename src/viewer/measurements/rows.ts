/** The rows of values below an image: its slice's measurements and its study's ellipsoid volumes. */

import './rows.css';
import type { Measurement } from '../../base/records/measurements.ts';
import { T } from '../../i18n/language.ts';
import { el } from '../../kit/dom.ts';
import { app } from '../display/app.ts';
import { viewerEvents } from '../display/events.ts';
import { setActive } from '../display/grid/activeViewport.ts';
import { studyOf } from '../display/openStudies.ts';
import { perViewport } from '../display/perViewport.ts';
import { drawAll } from '../display/redraw.ts';
import type { Viewport } from '../display/viewport.ts';
import { measureList, measureSlice } from './lists/viewportLists.ts';
import { removeSelected } from './remove.ts';
import { colourOf } from './shapes/curveColours.ts';
import { hasValueOnBadge } from './shapes/drawing/badge.ts';
import type { Mark } from './shapes/mark.ts';
import { oneLine, shortValues } from './shapes/shortValues.ts';
import { BY_ID, COLOR } from './shapes/tools.ts';
import { removeVolume, showVolumeLine } from './volumeActions.ts';
import { volumeSets, volumeText } from './volumes.ts';

export interface MeasureRow {
  number: number;
  mark: Mark;
  text: string;
  selected: boolean;
  /** Absent while it is being drawn. */
  measurement?: Measurement;
}

/** What the rows stand for, and what they say. */
const shownIn = perViewport(() => ({ signature: '', measurements: [] as (Measurement | undefined)[] }));

const nameOf = ({ type }: Mark) => (type === 'diam' ? 'Размер' : (BY_ID.get(type)?.name ?? ''));

/** In a lower viewport the rows would cover the image, so they leave out what it tells by itself. */
const LOW = 400;
/** In a narrower one of a program's window, such as one of six maps, a region's full statistics would. */
const CRAMPED = 330;

/** Comes with every frame; the elements change only when a text does. */
export function showRows(viewport: Viewport, all: MeasureRow[]): void {
  const cramped = !!app.tool && viewport.size[0] < CRAMPED;
  const rows = all.filter(({ text }) => text);
  // A stray click on a volume's row would replace a curved view with the slice of its first line.
  const curved = viewport.orientation === 'curved' || viewport.orientation === 'section';
  const study = curved && !rows.some(({ mark }) => mark.type === 'diam') ? null : studyOf(viewport.series);
  const chosen = app.selected?.type === 'diam' && app.selected.vol;
  const volumes = study ? volumeSets(study).map((set) => [set[0], T(volumeText(set)), set[0] === chosen] as const) : [];
  const texts = rows.map(({ number, mark, text, selected, measurement }) => ({
    number,
    name: T(nameOf(mark)),
    value: selected && measurement === app.selected && !cramped ? oneLine(text) : shortValues(text),
    colour: colourOf(mark) ?? COLOR,
    selected,
    live: !measurement,
    onImage: hasValueOnBadge(mark),
  }));
  viewport.parts.rows.classList.toggle('low', viewport.size[1] < LOW);
  viewport.el.classList.toggle('cramped', cramped && rows.length > 0);
  const shown = shownIn(viewport);
  shown.measurements = rows.map(({ measurement }) => measurement);
  const signature = JSON.stringify([texts, volumes]);
  if (shown.signature === signature) return;
  shown.signature = signature;
  viewport.parts.rows.replaceChildren(
    ...texts.map((text, i) => measureRow(text, i)),
    ...volumes.map((volume) => volumeRow(...volume)),
  );
}

interface RowText {
  number: number;
  name: string;
  value: string;
  colour: string;
  selected: boolean;
  live: boolean;
  onImage: boolean;
}

const removeButton = (title: string) =>
  el('button', { type: 'button', className: 'mrow-remove', title: T(title), textContent: '✕' });

function measureRow({ number, name, value, colour, selected, live, onImage }: RowText, place: number): HTMLElement {
  const badge = el('span', { className: 'mrow-number', textContent: String(number) });
  badge.style.color = colour;
  const row = el(
    'div',
    { className: `mrow${selected ? ' selected' : ''}${live ? ' live' : ''}${onImage ? ' on-image' : ''}` },
    badge,
    el('span', { className: 'mrow-name', textContent: name }),
    el('span', { className: 'mrow-value', textContent: value }),
    !live && removeButton('Удалить измерение'),
  );
  if (!live) row.dataset.place = String(place);
  return row;
}

function volumeRow(id: number, text: string, selected: boolean): HTMLElement {
  const value = el('span', { className: 'mrow-value', textContent: text });
  const row = el(
    'div',
    { className: `mrow volume${selected ? ' selected' : ''}` },
    value,
    removeButton(`Удалить весь объём ${id}`),
  );
  row.dataset.volume = String(id);
  return row;
}

/** A left press on a row brings its measurement up; the rest is for the image below. */
export function bindRows(viewport: Viewport): void {
  const { canvas, parts } = viewport;
  const wheel = (event: WheelEvent) => {
    event.preventDefault();
    canvas.dispatchEvent(new WheelEvent(event.type, event));
  };
  parts.rows.addEventListener('wheel', wheel, { passive: false });
  parts.rows.addEventListener('mousedown', (event) => {
    const target = event.target as Element;
    const row = target.closest<HTMLElement>('.mrow');
    if (!row) return;
    event.preventDefault();
    event.stopPropagation();
    if (event.button !== 0) {
      canvas.dispatchEvent(new MouseEvent(event.type, event));
      return;
    }
    const remove = target.closest('button') !== null;
    const { volume, place } = row.dataset;
    if (volume) (remove ? removeVolume : showVolumeLine)(viewport, Number(volume));
    const measurement = place && shownIn(viewport).measurements[Number(place)];
    if (measurement) pick(viewport, measurement, remove);
  });
}

function pick(viewport: Viewport, measurement: Measurement, remove: boolean): void {
  setActive(viewport);
  app.selected = measurement;
  if (remove) {
    app.multi.clear();
    removeSelected();
    return;
  }
  // The slices of a region that was grown elsewhere are not this viewport's.
  const slice = measureList(viewport).includes(measurement) ? measureSlice(viewport, measurement) : -1;
  const { sl }: Mark = measurement;
  if (slice >= 0 && slice !== viewport.index && !sl?.includes(viewport.index)) {
    viewport.index = slice;
    viewerEvents.emit('measurementsChanged');
  }
  drawAll();
}
