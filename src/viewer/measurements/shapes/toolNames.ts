import { T } from '../../../i18n/language.ts';
import { BY_ID } from './tools.ts';

/** Tools that look at the image instead of marking it. */
const VIEWING = { wl: 'Яркость', pan: 'Сдвиг', zoom: 'Масштаб', scroll: 'Листать' };
export type ViewingTool = keyof typeof VIEWING;

export const isViewingTool = (tool: string): tool is ViewingTool => Object.hasOwn(VIEWING, tool);

/** The short name of any tool. */
export function toolName(tool: string): string {
  if (isViewingTool(tool)) return T(VIEWING[tool]);
  if (tool === 'cpr') return T('Точки кривой');
  return T(BY_ID.get(tool)?.name ?? '—').replace(/ \([^)]*\)$/, '');
}
