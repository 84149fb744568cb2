/** The vessels that the model looks for. */

import type { PatientPoint } from '../../../base/records/points.ts';
import type { VesselGroup } from '../../../base/records/vessels.ts';

interface Tube {
  /** The model's name of the class. */
  key: string;
  name: string;
  group: VesselGroup;
}

export interface FoundVessel extends Tube {
  pts: PatientPoint[];
  /** In millimetres. */
  len: number;
}

const ARTERIES = {
  aorta: 'Аорта',
  brachiocephalic_trunk: 'Плечеголовной ствол',
  subclavian_artery_right: 'Правая подключичная артерия',
  subclavian_artery_left: 'Левая подключичная артерия',
  common_carotid_artery_right: 'Правая общая сонная артерия',
  common_carotid_artery_left: 'Левая общая сонная артерия',
  iliac_artery_right: 'Правая подвздошная артерия',
  iliac_artery_left: 'Левая подвздошная артерия',
};
const VEINS = {
  superior_vena_cava: 'Верхняя полая вена',
  inferior_vena_cava: 'Нижняя полая вена',
  portal_vein_and_splenic_vein: 'Воротная и селезёночная вены',
  brachiocephalic_vein_right: 'Правая плечеголовная вена',
  brachiocephalic_vein_left: 'Левая плечеголовная вена',
  iliac_vena_right: 'Правая подвздошная вена',
  iliac_vena_left: 'Левая подвздошная вена',
};

const rows = (names: Record<string, string>, group: VesselGroup): Tube[] =>
  Object.entries(names).map(([key, name]) => ({ key, name, group }));

export const TUBES: readonly Tube[] = [...rows(ARTERIES, 'artery'), ...rows(VEINS, 'vein')];

/** The classes asked of the model; a label is a place here, from 1. The last two only keep their cells from others. */
export const NAMES = [...TUBES.map(({ key }) => key), 'heart', 'pulmonary_vein', 'atrial_appendage_left'];
export const HEART = NAMES.indexOf('heart') + 1;

export const groupOf = (name: string): VesselGroup => TUBES.find((one) => one.name === name)?.group ?? 'vein';
