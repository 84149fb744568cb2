/** A short video around the shown slice, on the clipboard as a file for a chat. */
import { T } from '../../i18n/language.ts';
import { canPasteFiles } from '../../kit/page/keyWording.ts';
import { Progress } from '../../kit/progress/progress.ts';
import { showStatus } from '../../kit/status/status.ts';
import { untilWritten } from '../../kit/unsavedWork.ts';
import { plural } from '../../kit/wording/plural.ts';
import { type FrameReport, recordVideo } from '../pictures/recordVideo.ts';
import type { ExportSnapshot } from '../pictures/snapshot.ts';
import { clipRange, refusedFilm } from '../pictures/videoFrames.ts';
import { maskedSeriesName } from './patientMask.ts';
import { askForScreens, hasScreens } from './screens.ts';

/**
 * The longest clip, 61 slices, lasts 6.1 seconds.
 */
const FPS = 10;
/** A held key would start one clip after another. */
let recording = false;

const report: FrameReport = (_text, done, total) => {
  // `done` counts from 0 while the frame is still being drawn, so the first of 61 reads as 1 while
  // the bar stands at 0.
  showStatus(T(`Клип: запись кадра ${done + 1} из ${total}…`));
  Progress.set('clip', 'Запись клипа', done, total);
};

export async function copyClip(source: ExportSnapshot): Promise<void> {
  const refused = refusedFilm(source.stack);
  if (refused) showStatus(refused);
  // No wait lies between this check and setting the flag, so a second call cannot slip in.
  if (recording || refused) return;
  recording = true;
  const range = clipRange(source.stack.count, source.index);
  const count = range[1] - range[0] + 1;
  try {
    const screens = await askForScreens([source.series]);
    // Without consent renderSlice withholds such a slice, and one missing frame makes recordVideo
    // throw, so nothing is begun.
    if (!screens && hasScreens([source.series])) return;
    // `named` is left out, so overlays are stripped from each frame.
    const options = { measures: true, labels: true, screens };
    const path = await untilWritten(async () => {
      const { bytes, ext } = await recordVideo(source, options, FPS, report, range);
      return api.copyClip(bytes, `${maskedSeriesName(source.series)}.${ext}`);
    }, Boolean);
    // An empty answer counts as a failure and takes the path of any other error.
    if (!path) throw new Error('The clip was refused');
    Progress.finish('clip', 'готово');
    const slices = `${count} ${plural(count, 'срез', 'среза', 'срезов')}`;
    // Where files cannot be pasted, the message has to name the path, since the doctor attaches
    // the file by hand.
    const told = canPasteFiles
      ? `Клип скопирован (${slices}, без подписей с данными пациента). Перед отправкой проверьте изображение. Вставить в чат: ⌘V`
      : `Клип записан в файл (${slices}, без подписей с данными пациента). Перед отправкой проверьте изображение. Прикрепите к чату: ${path}`;
    showStatus(T(told));
  } catch (error) {
    console.warn(error);
    Progress.finish('clip', 'не получилось', true);
    showStatus(`${T('Клип не удалось скопировать')}: ${T((error as Error).message)}`);
  } finally {
    // Also reached by the early return above; otherwise no further clip could start.
    recording = false;
  }
}
