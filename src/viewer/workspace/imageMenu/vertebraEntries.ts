/** What the menu offers on a vertebra label under the pointer. */
import type { ViewportPoint } from '../../../base/records/points.ts';
import { iconPath } from '../../../kit/look/icons.ts';
import { studyOf } from '../../display/openStudies.ts';
import type { Viewport } from '../../display/viewport.ts';
import {
  removeLabel,
  removeLabelSet,
  toggleSharedLabels,
  vertRename,
} from '../../measurements/vertebrae/labelActions.ts';
import { VERT } from '../../measurements/vertebrae/levels.ts';
import { vertAt } from '../../measurements/vertebrae/shownLabels.ts';
import { entry, type Offer, submenu } from './entries.ts';

/**
 * The list is empty when the viewport's series has no study or no label lies under the point. The
 * closing '-' is part of the same list, so no lone separator is left behind in that case.
 */
export function onVertebra(viewport: Viewport, [x, y]: ViewportPoint): Offer[] {
  const study = studyOf(viewport.series);
  const label = vertAt(viewport, x, y);
  if (!study || !label) return [];
  // Every name in VERT gives one entry whose id carries that name. The mark stands where the name
  // equals the label's present one: for a label L3 that is the entry vert:to:L3.
  const names = VERT.map((name) =>
    entry(`vert:to:${name}`, name, () => vertRename(study, label, name), { checked: name === label.name }),
  );
  const img = iconPath('vert');
  // The rename submenu and the sharing entry use the same icon.
  return [
    submenu('vert', `Позвонок ${label.name}: переименовать`, names, { img }),
    entry('vert:del', `Убрать метку ${label.name}`, () => removeLabel(label), { img: iconPath('trash') }),
    entry('vert:share', 'Показать метки на всех сериях', () => toggleSharedLabels(study, label), {
      img,
      checked: !!label.all,
    }),
    entry('vert:all', 'Убрать все метки позвонков', () => removeLabelSet(study, label), { danger: true }),
    '-',
  ];
}
