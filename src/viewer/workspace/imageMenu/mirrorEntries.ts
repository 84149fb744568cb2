/** The menu's entries for mirrored regions and for the regions of perfusion maps. */
import { iconPath } from '../../../kit/look/icons.ts';
import { use } from '../../../kit/registry.ts';
import { app } from '../../display/app.ts';
import type { Viewport } from '../../display/viewport.ts';
import { axisOf, type MirrorAction, mirrorAction, regionsHere } from '../../measurements/mirror/mirrorRegions.ts';
import { perfusionMapsOf, setRoiShare } from '../../measurements/mirror/roiSharing.ts';
import { entry, type Offer, submenu } from './entries.ts';

/**
 * Builds two submenus: one mirrors regions and handles the axis of symmetry, the other chooses
 * where regions on perfusion maps appear. Both read the current state for names, ticks and
 * disabled entries, and leave the work to mirrorAction and setRoiShare.
 */
export function mirroring(viewport: Viewport): Offer {
  const axis = axisOf(viewport);
  const regions = regionsHere(viewport);
  // The action's name becomes part of the id, so each needs a name of its own; "hit" is already
  // used for the region under the pointer.
  const action = (what: MirrorAction, name: string, enabled: boolean) =>
    entry(`mirror:${what}`, name, () => mirrorAction(viewport, what), { disabled: !enabled });
  // The axis is seen in the mirror only.
  const showAxis = () => (app.preMirror ? mirrorAction(viewport, 'axis') : use('mirrorMode')?.(viewport));
  const sub: Offer[] = [
    action(
      'sel',
      'Отразить выбранную ROI',
      regions.some((region) => region === app.selected),
    ),
    action(
      'all',
      'Отразить все ROI на срезе',
      regions.some(({ mirrored }) => !mirrored),
    ),
    '-',
    entry(
      'mirror:axis',
      axis && app.preMirror ? 'Ось симметрии заново (по центру)' : 'Показать ось симметрии',
      showAxis,
    ),
    action('lock', axis?.locked ? 'Открепить ось симметрии' : 'Зафиксировать ось симметрии', !!axis),
    action('hide', 'Убрать ось симметрии', !!axis),
  ];
  return submenu('mirror', 'Зеркальная ROI', sub, { img: iconPath('oval'), disabled: !viewport.series });
}

/**
 * Left out entirely for a series without perfusion maps, whereas mirroring stays visible but
 * disabled without a series. The two choices get the ids roishare:1 and roishare:0.
 */
export function sharing({ series }: Viewport): Offer {
  if (!perfusionMapsOf(series).length) return null;
  const choice = (on: boolean, name: string) =>
    entry(`roishare:${Number(on)}`, name, () => setRoiShare(on), { checked: app.roiShare === on });
  const sub = [choice(true, 'На всех картах'), choice(false, 'Только на этой карте')];
  return submenu('roishare', 'ROI на картах перфузии', sub, { img: iconPath('oval') });
}
