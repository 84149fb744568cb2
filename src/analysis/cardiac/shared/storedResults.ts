/** The pages' end of the cardiac results store. */
import type { CardiacRecord, SaveOutcome, StoredCardiacRecord } from '../../../base/records/cardiac.ts';

export const NOT_LOADED =
  'Сохранённые контуры этой серии не удалось прочитать. Перед новой записью прежний файл будет отложен в историю.';

export interface Loaded {
  record: StoredCardiacRecord | null;
  /** Something is stored and could not be read; tell the doctor (`NOT_LOADED`). */
  failed: boolean;
}

/** Keys whose stored file holds work that this page has not taken over. */
const unread = new Set<string>();

/** The next save of this key keeps the stored file in the history. */
export const keepStored = (key: string): void => void unread.add(key);

export async function loadResult(key: string): Promise<Loaded> {
  const answer = await api.vurare.load(key).catch((error: Error) => ({ error: error.message }));
  if (!answer || 'labels' in answer) return { record: answer, failed: false };
  keepStored(key);
  return { record: null, failed: true };
}

/** True once it is on disk; tell the doctor of anything else. */
export async function saveResult(key: string, record: CardiacRecord): Promise<SaveOutcome> {
  const saved = await api.vurare.save(key, record, unread.has(key)).catch(() => false);
  if (saved === true) unread.delete(key);
  return saved;
}
