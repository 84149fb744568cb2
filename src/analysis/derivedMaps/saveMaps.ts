/** Writes computed maps into their study as ordinary series. */
import type { DerivedSaveResult, DerivedSeriesRecord } from '../../base/records/derived.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import { currentLanguage } from '../../i18n/language.ts';
import { Progress } from '../../kit/progress/progress.ts';
import { showStatus } from '../../kit/status/status.ts';
import { untilWritten } from '../../kit/unsavedWork.ts';
import { studyOf } from '../../viewer/display/openStudies.ts';

const CLOSING = {
  closing: 'Окно закроется, когда карты будут сохранены',
  incomplete: 'Карты не удалось сохранить. Закрыть окно?',
};

async function send(source: SeriesRecord, list: DerivedSeriesRecord[]): Promise<DerivedSaveResult> {
  const study = studyOf(source);
  if (!study) return { ok: false, error: 'исследование закрыто' };
  // A saved description is recorded data and is never translated afterwards.
  const named = currentLanguage() === 'ru' ? list : list.map((one) => ({ ...one, desc: one.descLatin }));
  return api.viewer.saveDerived(study.uid, named).catch((error: Error) => ({ ok: false, error: error.message }));
}

/** All series are written whole, or none. The status line tells which; `savedText` is its text for success. */
export async function saveMaps(source: SeriesRecord, list: DerivedSeriesRecord[], savedText: string): Promise<boolean> {
  showStatus('Сохраняю карты в исследование…');
  const answer = untilWritten(
    () => send(source, list),
    ({ ok }) => ok,
    CLOSING,
  );
  Progress.track('save', 'Сохранение карт', answer);
  const { ok, error } = await answer;
  showStatus(ok ? savedText : `Не удалось сохранить: ${error || 'ошибка записи'}`);
  return ok;
}
