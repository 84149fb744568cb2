import { keyOf } from '../../../kit/commands/commands.ts';
import { iconPath } from '../../../kit/look/icons.ts';
import type { MenuEntry } from '../../../kit/menu/menuItems.ts';
import { app } from '../../display/app.ts';
import type { Viewport } from '../../display/viewport.ts';
import { canMeasureCtr } from '../../measurements/canMeasureCtr.ts';
import { BY_ID, type RoiToolId } from '../../measurements/shapes/tools.ts';

const GROUPS: [header: string, tools: RoiToolId[]][] = [
  ['Длина и кривые', ['length', 'openCurve', 'polyline']],
  ['Области и контуры', ['oval', 'rect', 'polygon', 'pencil', 'grow', 'grow3d', 'ell3d']],
  ['Рентген', ['ctr']],
  ['Углы и специальные измерения', ['angle', 'cobb', 'perp', 'axis', 'diam', 'rvlv', 'tttg']],
  ['Метки и управление', ['point', 'vert', 'text', 'arrow', 'draw', 'cross', 'select']],
];

/** The measuring tools as menu entries. */
export function measurementMenu(viewport: Viewport | null = app.active): MenuEntry[] {
  return GROUPS.filter(([, tools]) => !tools.includes('ctr') || canMeasureCtr(viewport)).flatMap(([header, tools]) => [
    { header },
    ...tools.map((id) => ({
      id,
      name: BY_ID.get(id)!.name,
      img: iconPath(id),
      key: keyOf(id),
      checked: app.tools.left === id || app.tools.right === id,
    })),
  ]);
}
