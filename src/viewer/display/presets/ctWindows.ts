import type { ImageRecord } from '../../../base/records/images.ts';

/** Level and width in Hounsfield units. The order is that of the lists and of the keys. */
export const CT_WINDOWS = {
  brain: [40, 80],
  stroke: [40, 40],
  soft: [40, 400],
  lung: [-600, 1500],
  bone: [500, 2000],
  liver: [60, 150],
  angio: [300, 600],
  subdural: [75, 215],
  temporal: [600, 2800],
  mediast: [50, 350],
} as const;

export type CtWindow = keyof typeof CT_WINDOWS;

/** The first that fits decides: a spine series is looked at in the bone window although its study says "head". */
const MEANT_FOR: [CtWindow, RegExp][] = [
  ['lung', /lung|pulm|лёгк|легк/iu],
  ['bone', /bone|кост|osteo|(?<![\p{L}\p{N}_])spine|позвон/iu],
  ['angio', /angio|(?<![\p{L}\p{N}_])cta(?![\p{L}\p{N}_])|кта|vessel|сосуд|aort/iu],
  ['brain', /brain|head|мозг|голов|neuro/iu],
];

/** The window that a series is meant for, by its names. */
export function ctGuess(image: Pick<ImageRecord, 'seriesDesc' | 'kernel' | 'studyDesc'>): CtWindow {
  const text = [image.seriesDesc, image.kernel, image.studyDesc].join(' ');
  return MEANT_FOR.find(([, words]) => words.test(text))?.[0] ?? 'soft';
}
