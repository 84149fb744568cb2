/** The line above each image: which series and plane it shows. */

import type { PlanRange, SeriesRecord, StudyRecord } from '../../../base/records/series.ts';
import type { Orientation } from '../../../base/records/volumes.ts';
import { T } from '../../../i18n/language.ts';
import { el } from '../../../kit/dom.ts';
import { hideMenu } from '../../../kit/menu/dropdown.ts';
import { use } from '../../../kit/registry.ts';
import { app } from '../app.ts';
import { apartInDay, numberedSeriesTitle, seriesTitle, shownDescription, studyHeading } from '../names.ts';
import { isEarlierStudy } from '../openStudies.ts';
import type { Overlay } from '../overlay.ts';
import type { Viewport } from '../viewport.ts';
import { SLAB_NAMES, thicknessText } from './slabTexts.ts';

/**
 * Native needs no entry, since viewTags skips it; an orientation that is missing here, such as
 * oblique, is shown as 'MPR косая'.
 */
const PLANE_TAGS: Partial<Record<Orientation, string>> = {
  axial: 'MPR акс.',
  coronal: 'MPR корон.',
  sagittal: 'MPR сагит.',
  curved: 'Криволинейная MPR',
  section: 'Сечение',
};
/**
 * In characters. A tag of 24 stays whole; one of 25 is cut to its first 22 and an ellipsis, and
 * the full text moves to its tooltip.
 */
const LONGEST_TAG = 24;

/** Keys of what the headers show, so that a header is built only when that changes. */
const keys = new WeakMap<Viewport, string>();

/** What a viewport's header switches between: series, or stretches of the viewport's own series. */
export interface HeaderSeriesGroup {
  kind: 'phase' | 'b' | 'echo' | 'part' | 'block' | 'contrast' | 'result';
  /**
   * The order counts: the wheel over the picker moves to the neighbour in this array.
   */
  members: (SeriesRecord | PlanRange)[];
  /** The joined scroll of all blocks. */
  combined?: SeriesRecord;
  /** The stretch that holds the shown slice. */
  current?: SeriesRecord | PlanRange;
  /** Set where a tool switches its members itself. */
  select?(member: SeriesRecord | PlanRange): void;
}

interface Title {
  text: string;
  /** Holds recorded names, which are never translated. */
  recorded: boolean;
  /**
   * Also steers the layout: while the picker is visible, renderHead leaves out the title text if
   * this is empty, and keeps it otherwise.
   */
  tooltip: string;
}

export const overlayTag = ({ series }: Overlay): string => `+ ${shownDescription(series) || T('серия')}`;

/** Plane, slab and overlay. */
export function viewTags(viewport: Viewport): string[] {
  const { series, orientation, slab, fusion } = viewport;
  // A curved view with a name of its own carries that as its title, so it gets no tags at all, not
  // even the overlay's. Once a slab is on, the tags come back, the plane's included.
  if (!series || (slab.mode === 'none' && use('cprViewName')?.(viewport))) return [];
  const tags: string[] = [];
  if (orientation !== 'native') tags.push(T(PLANE_TAGS[orientation] ?? 'MPR косая'));
  if (slab.mode !== 'none') tags.push(`${SLAB_NAMES[slab.mode]} ${T(thicknessText(slab.mm))}`);
  if (fusion) tags.push(overlayTag(fusion));
  return tags;
}

/**
 * The first match wins: the role in a curved reformat, then a subtraction, then the plain series,
 * then the text for an empty viewport. Only the first and the last go through T, because the other
 * two hold recorded names.
 */
function titleOf(viewport: Viewport): Title {
  const { series } = viewport;
  const role = use('cprViewName')?.(viewport);
  const tooltip = series ? [seriesTitle(series), series.number].filter(Boolean).join(' · ') : '';
  if (role) return { text: T(role), recorded: false, tooltip };
  const subtraction = use('Subtract')?.header(viewport);
  if (subtraction) return { text: subtraction, recorded: true, tooltip: subtraction };
  if (series) return { text: numberedSeriesTitle(series), recorded: true, tooltip: '' };
  return { text: T(emptyTitle(viewport)), recorded: false, tooltip: '' };
}

function emptyTitle(viewport: Viewport): string {
  const cpr = use('Cpr');
  if (cpr?.on && [cpr.vp, cpr.vp2, cpr.sec].includes(viewport)) return 'Криволинейная MPR';
  // An inert viewport stays without any text here; the remaining ones just say that they are
  // empty.
  if (app.liver) return viewport.el.inert ? '' : 'Пусто';
  if (app.tool === 'subtract') return 'Пусто';
  // With 'tic' an empty viewport still asks for a series to be dragged in, as it does without a
  // tool.
  if (app.tool && app.tool !== 'tic') return 'Пусто — выберите шаг слева';
  return 'Пусто — перетащите серию';
}

/** Names the study only where viewports of several studies could be mixed up. */
function studyChip({ series }: Viewport): HTMLElement | null {
  const study = series && app.studies.length > 1 && app.studies.find((open) => open.series.includes(series));
  if (!study) return null;
  const { name, date } = studyHeading(study);
  const apart = apartInDay(study);
  const title = [name, date, apart].filter(Boolean).join(' · ');
  const chip = el('span', {
    className: 'vh-study no-i18n',
    // In a narrow header only the beginning is seen.
    textContent: [isEarlierStudy(study) && T('прошлое'), apart, date || name.split(' ')[0]].filter(Boolean).join(' · '),
    title,
    translate: false,
  });
  // An empty value removes the property, so a study without a colour falls back to what the style
  // sheet gives.
  chip.style.setProperty('--study', study.colour ?? '');
  return chip;
}

function tagElement(tag: string): HTMLElement {
  const long = tag.length > LONGEST_TAG;
  return el('span', { className: 'vh-tag', textContent: long ? `${tag.slice(0, 22)}…` : tag, title: long ? tag : '' });
}

/** The study that this viewport's side of a comparison belongs to. */
function comparedStudy(viewport: Viewport): StudyRecord | undefined {
  // The place in the pair is also the index into the compared studies. Without a comparison, or
  // for a viewport outside the pair, it is -1 and there is no study.
  const side = app.compare?.pair.indexOf(viewport) ?? -1;
  return side < 0 ? undefined : app.compare!.studies[side];
}

/**
 * Collects everything the header would show, compares it with what was drawn last, and touches the
 * elements only on a difference. It can therefore be called often at little cost.
 */
export function renderHead(viewport: Viewport): void {
  const { series, parts } = viewport;
  const title = titleOf(viewport);
  const tags = viewTags(viewport);
  const chip = studyChip(viewport);
  const compared = series ? comparedStudy(viewport) : undefined;
  const group = (series && use('headerSeriesGroup')?.(viewport)) || null;
  // A group without a current member is labelled by the viewport's series; group is only set when
  // there is a series.
  const member = group ? (use('headerGroupLabel')?.(group.current ?? series!, group) ?? '') : '';
  // Whatever the header shows has to leave a trace here, or a change of it alone stays invisible.
  // The chip is represented by its tooltip, and the image count lets a series that gains images be
  // drawn anew.
  const key = [
    title.text,
    ...tags,
    chip?.title,
    member,
    compared?.uid,
    compared?.series.length,
    series?.images.length,
  ].join('|');
  if (keys.get(viewport) === key) return;
  keys.set(viewport, key);

  // Has to run before the title is written, since it sets the picker's hidden state, which decides
  // whether the title text is needed.
  renderPicker(viewport, title, group, member, compared);
  // The picker names the series, and a header has little room.
  const text = viewport.comparePicker.hidden || title.tooltip ? title.text : '';
  viewport.head.title = title.tooltip;
  parts.title.classList.toggle('no-i18n', title.recorded);
  parts.title.replaceChildren(...(chip ? [chip] : []), text);
  parts.tags.replaceChildren(...tags.map(tagElement));
}

function renderPicker(
  { comparePicker: picker, series }: Viewport,
  title: Title,
  group: HeaderSeriesGroup | null,
  member: string,
  compared: StudyRecord | undefined,
): void {
  // The picker needs a series, and something to switch between: a compared study or a group.
  const hidden = !series || !(compared || group);
  // The expanded state tells that the open menu belongs to this picker; a menu opened elsewhere is
  // left alone.
  if (hidden && picker.ariaExpanded === 'true') hideMenu();
  picker.hidden = hidden;
  if (!series || hidden) return;
  const [number, name, info] = use('compareSeriesLabel')?.(series) ?? ['', seriesTitle(series), ''];
  // A group goes before a comparison: its member's label takes the first place and the third stays
  // blank. The three texts fill the picker's first three children in this order, so the element
  // must have at least three.
  const shown = group ? [member, numberedSeriesTitle(series), ''] : [number, name, info];
  shown.forEach((text, part) => {
    picker.children[part]!.textContent = text;
  });
  picker.style.setProperty('--study', compared?.colour ?? '');
  const label = [number, name, info].filter(Boolean).join(' · ');
  picker.title = group ? `${member} · ${title.text}` : T('Серия для сравнения: ') + label;
  // With a group the picker stays usable. In a comparison it needs a second series to choose: a
  // study with one series disables it, one with two does not.
  picker.disabled = !group && (compared?.series.length ?? 0) < 2;
}
