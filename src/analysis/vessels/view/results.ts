/** The figures in the panel: the section on the screen, the measures, and the comparison with an earlier study. */

import type { VesselMeasure, VesselsHistoryEntry } from '../../../base/records/vessels.ts';
import { el } from '../../../kit/dom.ts';
import { Cpr } from '../../../reformat/curved/state.ts';
import { dateText } from '../core/comparison.ts';
import { cmAt, num, wallOf } from '../core/line.ts';
import { TOOLS } from '../core/names.ts';
import { comparison, isEarlierStudy, isLaterStudy } from '../state/history.ts';
import { saveSoon } from '../state/saving.ts';
import { current, onCt, shownLumen, shownVessel, state, vesselEvents } from '../state/state.ts';
import { removeMeasure } from '../state/tools.ts';
import { rememberVessels } from '../state/undo.ts';
import { showSection } from '../state/views.ts';
import { box, button, choiceList, heading, note } from './controls.ts';

export interface SectionFigures {
  place: string;
  figures: [name: string, value: string, unit: string][];
  warnings: string[];
}

/**
 * Gathers texts only and builds no elements; `sectionBlock` turns them into the panel. Without a
 * vessel the place holds a hint, and without a lumen the place stays and one warning stands
 * instead of figures.
 */
export function sectionFigures(): SectionFigures {
  const [vessel, lumen] = [shownVessel(), shownLumen()];
  if (!vessel)
    return { place: 'Щёлкните по просвету на одном из нижних снимков, чтобы провести ось.', figures: [], warnings: [] };
  const { line, volume } = vessel;
  // The length is in millimetres, so 123 goes to `num` as 12.3. A section must exist in `Cpr`
  // whenever a vessel is shown, as `Cpr.sec` is read unchecked.
  const place = `Сечение: ${cmAt(line, Cpr.sec!.index)} из ${num(line.length / 10)} см`;
  if (!lumen) return { place, figures: [], warnings: ['Просвет здесь не обведён'] };
  // A small lumen gets "≈" before each of its numbers, the calcium arc included, to go with the
  // warning about voxels below.
  const shown = (value: number, digits = 1) => (lumen.small ? '≈' : '') + num(value, digits);
  const figures: SectionFigures['figures'] = [
    ['Dmin', shown(lumen.dmin), 'мм'],
    ['Dср', shown(lumen.dmean), 'мм'],
    ['Dmax', shown(lumen.dmax), 'мм'],
    ['S', shown(lumen.area), 'мм²'],
  ];
  // The degree sign is part of the value and the unit stays empty, because `sectionBlock` puts a
  // space before a unit.
  if (onCt()) figures.push(['Кальций', `${shown(wallOf(volume, lumen).arc, 0)}°`, '']);
  // A condition that doesn't hold gives a falsy value, which becomes an empty list and vanishes in
  // `flatMap`. The order of the remaining warnings is kept.
  const warnings = [
    lumen.small && 'Меньше 3 вокселей: ненадёжно',
    lumen.doubtful && 'Контур сомнителен: изгиб или развилка',
    lumen.edited && 'Контур поправлен вручную',
  ].flatMap((text) => text || []);
  return { place, figures, warnings };
}

export function sectionBlock({ place, figures, warnings }: SectionFigures): HTMLElement[] {
  const cells = figures.map(([name, value, unit]) =>
    box('vp-figure', el('span', {}, name), el('b', {}, value, unit && ' ', unit && el('small', {}, unit))),
  );
  return [note(place), box('vp-figures', ...cells), ...warnings.map((text) => note(text, 'vp-warning'))];
}

function measureRow(made: VesselMeasure): HTMLElement {
  const row = box(
    'vp-measure',
    el('b', {}, TOOLS[made.kind]),
    el('span', {}, made.label),
    button('drop', '✕', () => removeMeasure(made), { title: 'Убрать', className: 'plain vp-sign' }),
    el('small', {}, made.line),
  );
  // A measure without `at` of its own is shown at its point `a`.
  return Object.assign(row, { title: 'Показать это место', onclick: () => showSection(made.at ?? made.a) });
}

export function measureRows(): HTMLElement[] {
  const { measures } = current();
  if (measures.length) return measures.map(measureRow);
  return [
    note('Пока нет. Нажмите «Стеноз», «Аневризма» или «Длина» и щёлкните по выпрямленному сосуду на двух уровнях.'),
  ];
}

function comparisonRows(): HTMLElement {
  const rows = comparison().map((text) => el('li', {}, text));
  if (rows.length) return el('ul', { className: 'no-i18n' }, ...rows);
  return note('Выберите, как этот сосуд назван в том исследовании, и сделайте то же измерение: появится разница.');
}

/** Whichever name the current vessel has there. */
function vesselChoice({ vessels }: VesselsHistoryEntry, changed: () => void): HTMLElement {
  // Several vessels of that study may bear one name; the set keeps it once, so that an option's
  // position matches one name.
  const names = [...new Set(vessels.map(({ name }) => name))];
  // Option 0 is "не выбран", so names start at 1: choosing 2 takes `names[1]`, and choosing 0
  // reads `names[-1]`, which is undefined and clears the link.
  const choose = (i: number) => {
    // Must come before the change, so that what is remembered still holds the former choice.
    rememberVessels();
    current().sameAs = names[i - 1];
    saveSoon();
    changed();
  };
  // With no choice, or a name that this study lacks, `indexOf` gives -1, and adding 1 selects the
  // first option.
  const list = choiceList('Тот же сосуд', ['не выбран', ...names], names.indexOf(current().sameAs ?? '') + 1, choose);
  // The first option is a caption of the interface; only the names after it are marked.
  for (const option of [...list.options].slice(1)) option.className = 'no-i18n';
  return el('label', { className: 'vp-region' }, 'Тот же сосуд', list);
}

/**
 * Later is asked first, then earlier; a study that is neither gets the neutral heading.
 */
function headingOf(other: VesselsHistoryEntry): string {
  if (isLaterStudy(other)) return 'Сравнить с более поздним';
  return isEarlierStudy(other) ? 'Сравнить с прошлым' : 'Сравнить с другим исследованием';
}

export function compareBox(): HTMLElement[] {
  const { history, histI } = state;
  // With an empty history, or an index outside it, there is nothing to compare and the block stays
  // empty.
  const chosen = history[histI];
  if (!chosen) return [];
  const nameOf = (entry: VesselsHistoryEntry) => {
    const date = dateText(entry.meta.date);
    return isLaterStudy(entry) ? `${date}, позже этого` : date;
  };
  // Both lists on this block, the study and the vessel's name there, report a new choice by the
  // same event.
  const changed = () => vesselEvents.emit('renamed');
  const choose = (i: number) => {
    state.histI = i;
    changed();
  };
  return [
    heading(headingOf(chosen)),
    history.length > 1
      ? choiceList('Исследование', history.map(nameOf), histI, choose)
      : note(`Исследование от ${dateText(chosen.meta.date)}`),
    vesselChoice(chosen, changed),
    comparisonRows(),
  ];
}
