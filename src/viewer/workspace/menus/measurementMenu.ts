/*
 * Turns the table of measuring tools into one flat list of menu entries, each group under its
 * header. A tool is ticked when it is on the left or the right mouse button.
 */
import { keyOf } from '../../../kit/commands/commands.ts';
import { iconPath } from '../../../kit/look/icons.ts';
import type { MenuEntry } from '../../../kit/menu/menuItems.ts';
import { app } from '../../display/app.ts';
import type { Viewport } from '../../display/viewport.ts';
import { canMeasureCtr } from '../../measurements/canMeasureCtr.ts';
import { BY_ID, type RoiTool } from '../../measurements/shapes/tools.ts';

/**
 * The order of these keys is the order of the groups in the menu. The type demands a header for
 * every group that a tool can have.
 */
const GROUPS: Record<RoiTool['group'], string> = {
  lines: 'Длина и кривые',
  regions: 'Области и контуры',
  xray: 'Рентген',
  angles: 'Углы и специальные измерения',
  labels: 'Метки и управление',
};

/** The measuring tools as menu entries. */
export function measurementMenu(viewport: Viewport | null = app.active): MenuEntry[] {
  // `ctr` is offered only where the given viewport allows it.
  const tools = [...BY_ID.values()].filter(({ id }) => id !== 'ctr' || canMeasureCtr(viewport));
  return Object.entries(GROUPS).flatMap(([group, header]) => {
    const entries = tools
      .filter((tool) => tool.group === group)
      .map(({ id, name }) => ({
        id,
        name,
        img: iconPath(id),
        key: keyOf(id),
        checked: app.tools.left === id || app.tools.right === id,
      }));
    // A group without tools loses its header too.
    return entries.length ? [{ header }, ...entries] : [];
  });
}
