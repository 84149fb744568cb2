/** What the right button and the pressed wheel do in the cardiac windows. */
import { isRecord } from '../../../base/isRecord.ts';
import { readStored, writeStored } from './storage.ts';

const KEY = 'osr_cd_mouse';

/** The picture tools, by the names that the mouse line shows. */
export const MOUSE = { wl: 'яркость', pan: 'сдвиг', zoom: 'масштаб', phase: 'фазы' };

export type PictureTool = keyof typeof MOUSE;
export type MouseScheme = Record<'right' | 'middle', PictureTool>;

export const isPictureTool = (tool: unknown): tool is PictureTool => Object.hasOwn(MOUSE, String(tool));

function storedScheme(): Record<string, unknown> {
  try {
    const stored: unknown = JSON.parse(readStored(KEY) ?? '');
    return isRecord(stored) ? stored : {};
  } catch {
    return {};
  }
}

export function mouseScheme(): MouseScheme {
  const { right, middle } = storedScheme();
  return { right: isPictureTool(right) ? right : 'wl', middle: isPictureTool(middle) ? middle : 'pan' };
}

/** Puts a picture tool on a button. Gives the note that tells the doctor what came of it. */
export function mouseSet(button: keyof MouseScheme, tool: string): string {
  if (!isPictureTool(tool))
    return button === 'right'
      ? 'На правую кнопку ставятся яркость, сдвиг, масштаб и фазы. Контур правят левой кнопкой.'
      : 'На колесо ставятся яркость, сдвиг, масштаб и фазы. Контур правят левой кнопкой.';
  writeStored(KEY, JSON.stringify({ ...mouseScheme(), [button]: tool }));
  return button === 'right' ? `На правую кнопку мыши: ${MOUSE[tool]}.` : `На нажатое колесо: ${MOUSE[tool]}.`;
}
