/** What the menu offers on the measurement under the pointer, and on all of the viewport. */

import type { Measurement } from '../../../base/records/measurements.ts';
import { T } from '../../../i18n/language.ts';
import { keyOf, runCommand } from '../../../kit/commands/commands.ts';
import { type IconName, iconPath } from '../../../kit/look/icons.ts';
import { changePref } from '../../../kit/preferences/preferences.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { app } from '../../display/app.ts';
import { setActive } from '../../display/grid/activeViewport.ts';
import { studyOf } from '../../display/openStudies.ts';
import type { Viewport } from '../../display/viewport.ts';
import { measuresChanged } from '../../measurements/changed.ts';
import { canCopyMeasure, copyMeasures, pasteMeasures } from '../../measurements/clipboard.ts';
import { measureList } from '../../measurements/lists/viewportLists.ts';
import { mirrorAction } from '../../measurements/mirror/mirrorRegions.ts';
import { removeMeasureObjects, removeSelected } from '../../measurements/remove.ts';
import { BY_ID, isClosed } from '../../measurements/shapes/tools.ts';
import { volumeAction } from '../../measurements/volumeActions.ts';
import { type VolumeSet, volumeSets } from '../../measurements/volumes.ts';
import { measurementMenu } from '../menus/measurementMenu.ts';
import { setTool } from '../tools/toolChoice.ts';
import { entry, type Offer, submenu } from './entries.ts';
import { mirroring, sharing } from './mirrorEntries.ts';

/** The measurement under the pointer is selected by the click, with the multi-selection that it belongs to. */
export const copying = (hit: Measurement | null): Offer =>
  hit && canCopyMeasure(hit) && entry('mcopy', 'Копировать измерение', copyMeasures, { key: '⌘C' });

/**
 * Builds the offers about measurements: for the one under the pointer, for choosing a tool, and
 * for all that the viewport holds. State is read while the menu is being built, for names, counts
 * and ticks; the attached functions act only when picked. What doesn't apply is left as null or
 * false, which the menu drops later. Some actions take no argument and work on shared state, so
 * their entries first set app.selected or the active viewport.
 */
export function onMeasurement(viewport: Viewport, hit: Measurement | null): Offer[] {
  const copied = app.clip?.items.length;
  const remove = () => {
    app.selected = hit;
    removeSelected();
  };
  const offers: Offer[] = [
    hit &&
      isClosed(hit) &&
      entry('mirror:hit', 'Отразить ROI зеркально', () => mirrorAction(viewport, 'hit', hit), {
        img: iconPath('oval'),
      }),
    !!copied && entry('mpaste', `Вставить измерения (${copied})`, () => pasteMeasures(viewport), { key: '⌘V' }),
    hit && entry('del', 'Удалить измерение', remove, { img: iconPath('trash'), danger: true, key: 'Del' }),
  ];
  // With nothing under the pointer and nothing copied, the list is null, false, null, so the group
  // and its separator are left out.
  return offers.some(Boolean) ? [...offers, '-'] : [];
}

export function measuringTools(viewport: Viewport): Offer {
  const { left } = app.tools;
  // The items are borrowed from the measurement menu. Separators and headers stay as they are; the
  // others get an id with a prefix, while run and the tick keep using the bare tool name.
  const tools = measurementMenu(viewport).map((item): Offer => {
    if (item === '-' || !('name' in item)) return item;
    const tool = String(item.id);
    return { ...item, sub: undefined, id: `tool:${tool}`, checked: left === tool, run: () => setTool(tool) };
  });
  // The submenu wears the icon of the last region tool and is ticked while the left button holds
  // any tool listed in BY_ID.
  return submenu('measure', 'Измерения и ROI', tools, {
    img: iconPath(app.lastRoi as IconName),
    checked: BY_ID.has(left),
  });
}

/**
 * The volume's id is part of each entry's id; without it the entries of a second volume would
 * replace the actions of the first.
 */
function volumeEntries(viewport: Viewport, [id, lines]: VolumeSet): Offer[] {
  const act = (action: 'psa' | 'copy' | 'del') => () => volumeAction(viewport, action, id);
  const first = viewport.series?.images[0];
  // Recognised by words in the descriptions or the body part. A missing value turns into the text
  // "undefined", which doesn't match, so no check is needed.
  const prostate = /prostat|простат/i.test(`${viewport.series?.desc} ${first?.studyDesc} ${first?.bodyPart}`);
  // PSA can be entered only once the volume has at least three lines. Copying and deleting are
  // open with fewer.
  return [
    { header: `Объём ${id}` },
    prostate && entry(`vol:psa:${id}`, 'Указать ПСА…', act('psa'), { disabled: lines.length < 3 }),
    entry(`vol:copy:${id}`, 'Скопировать результат', act('copy')),
    entry(`vol:del:${id}`, `Удалить объём ${id}`, act('del'), { danger: true }),
  ];
}

function clearDrawings(viewport: Viewport): void {
  // Only pencil strokes are taken; the other measurements in the list are left alone.
  const drawings = measureList(viewport).filter(({ type }) => type === 'draw');
  // Otherwise the selection could go on pointing at a stroke that is no longer there. It is
  // cleared for any selected stroke, without asking which viewport it lies on.
  if (app.selected?.type === 'draw') app.selected = null;
  removeMeasureObjects(drawings);
  // Announced after the removal, so that whoever reacts sees the shortened list.
  measuresChanged();
  showStatus(T('Рисунок карандашом стёрт, измерения на месте'));
}

export function allMeasurements(viewport: Viewport): Offer[] {
  const study = studyOf(viewport.series);
  // Volumes are gathered over the whole study, while the list below belongs to this viewport. The
  // submenu may therefore appear when the viewport has no measurements of its own.
  const volumes = study ? volumeSets(study) : [];
  const all = viewport.series ? measureList(viewport) : [];
  const values = (place: typeof app.mlabels, name: string) =>
    entry(`mlabels:${place}`, name, () => changePref('osr_mlabels', place), { checked: app.mlabels === place });
  // The command takes no viewport, so this one is made active before it runs.
  const clear = () => {
    setActive(viewport);
    runCommand('clear');
  };
  return [
    volumes.length > 0 &&
      submenu(
        'vol',
        'Объём эллипсоида',
        volumes.flatMap((set) => volumeEntries(viewport, set)),
        { img: iconPath('oval') },
      ),
    mirroring(viewport),
    sharing(viewport),
    submenu(
      'mlabels',
      'Значения измерений',
      [values('bottom', 'В углу окна (номер у фигуры)'), values('shape', 'Рядом с фигурой')],
      { img: iconPath('length') },
    ),
    all.some(({ type }) => type === 'draw') &&
      entry('draw-clear', 'Стереть рисунок карандашом', () => clearDrawings(viewport), { img: iconPath('draw') }),
    entry('clear', 'Удалить все измерения на серии', clear, {
      img: iconPath('clear'),
      disabled: !all.length,
      key: keyOf('clear'),
    }),
  ];
}
