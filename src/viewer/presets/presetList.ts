/** The list of brightness presets, which the brightness menu and the right panel share. */
import { CT_WINDOWS, type CtWindow } from '../../display/presets/ctWindows.ts';
import { byId } from '../../kit/dom.ts';

const AUTOMATIC = { file: 'Из файла', auto: 'Авто', contrast: 'Контрастнее', full: 'Весь диапазон' };

const CT_NAMES: Record<CtWindow, string> = {
  brain: 'Мозг',
  stroke: 'Инсульт',
  soft: 'Мягкие ткани',
  lung: 'Лёгкие',
  bone: 'Кости',
  liver: 'Печень',
  angio: 'Сосуды',
  subdural: 'Субдуральное',
  temporal: 'Височная кость',
  mediast: 'Средостение',
};

export const presetList = () => byId<HTMLSelectElement>('preset');

/** The entries that every doctor has. */
export function fillPresetList(): void {
  const windows = (Object.keys(CT_NAMES) as CtWindow[]).map((key) => {
    const [level, width] = CT_WINDOWS[key];
    return new Option(`${CT_NAMES[key]} ${level}/${width}`, `ct:${key}`);
  });
  presetList().append(...Object.entries(AUTOMATIC).map(([id, name]) => new Option(name, id)), ...windows);
}
