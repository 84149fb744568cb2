/** The submenu of a viewport that lists what can be laid over it. */
import type { SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import { T } from '../../i18n/language.ts';
import { iconPath } from '../../kit/look/icons.ts';
import { studyOf } from '../../viewer/display/openStudies.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { matchSeries } from '../../viewer/studies/compare/matchSeries.ts';
import { compareTargets, otherStudyName } from '../../viewer/studies/compare/otherStudies.ts';
import { entry, type Offer, submenu } from '../../viewer/workspace/imageMenu/entries.ts';
import { stop } from './stop.ts';

/**
 * The list is empty for a viewport without a series or whose study can't be found. `pick` is
 * called with the series of the clicked row.
 */
export function menuItems(viewport: Viewport, pick: (series: SeriesRecord) => unknown): Offer[] {
  const { series } = viewport;
  const own = studyOf(series);
  if (!series || !own) return [];
  // The title is the series' own description with its count of images, such as "Axial (120)", so
  // it is marked literal.
  const row = (one: SeriesRecord, star = '') =>
    entry(`fusion:${one.uid}`, `${star}${one.desc || T('серия')} (${one.images.length})`, () => pick(one), {
      literal: true,
    });
  const studyRow = (study: StudyRecord) => {
    // The best match comes first with a star and is left out of the rest, so it isn't listed
    // twice. Without a match the first entry is falsy and all series follow.
    const match = matchSeries(series, study);
    const rows = [match && row(match, '★ '), ...study.series.filter((one) => one !== match).map((one) => row(one))];
    return submenu(`fusion-study:${study.uid}`, otherStudyName(own, study), rows, {
      literal: true,
      img: iconPath('compare'),
    });
  };
  const studies = compareTargets(viewport).map(studyRow);
  // The viewport's own series is left out, so a study with a single series gives a disabled
  // submenu.
  const siblings = own.series.filter((one) => one !== series).map((one) => row(one));
  // Separators and the entry for removal depend on conditions, so the list may hold falsy items.
  return [
    ...studies,
    studies.length > 0 && '-',
    submenu('fusion-study', 'Серия этого исследования', siblings, { disabled: !siblings.length }),
    viewport.fusion && '-',
    viewport.fusion && entry('fusion:off', 'Убрать наложение', () => stop(viewport)),
  ];
}
