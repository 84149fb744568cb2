/** Captured screens and documents may show the patient's name in their pixels, whatever is left out around them. */
import type { SeriesRecord } from '../../base/records/series.ts';
import { askConfirmation } from '../../kit/dialogs/confirm.ts';

/** For the end of a line that tells of a picture. */
export const CHECK_SCREEN = 'На снимке может быть напечатано имя пациента: проверьте перед отправкой';

export const hasScreens = (series: readonly SeriesRecord[]): boolean =>
  series.some(({ images }) => images.some(({ mayShowName }) => mayShowName));

/** Whether they go out too; false when there are none. */
export async function askForScreens(series: readonly SeriesRecord[]): Promise<boolean> {
  const question = 'На УЗИ, снимках экрана и документах может быть напечатано имя пациента. Записать и их?';
  return hasScreens(series) && (await askConfirmation(question, 'Записать'));
}
