import { readFileSync } from 'node:fs';
import { isRecord } from '../../base/isRecord.ts';
import { writeWhole } from '../../shell/main/files/wholeFile.ts';

/** A small JSON file, read without a wait. Undefined when it is missing, unreadable or damaged. */
export function readJsonNow(file: string): unknown {
  try {
    return JSON.parse(readFileSync(file, 'utf8'));
  } catch {
    return undefined;
  }
}

/**
 * A file of the doctor's choices, read anew at every use. What is being written counts at once, and a refusal that the
 * disk does not take counts for the rest of the run: nothing may go on leaving the computer after a "no".
 */
export function storedRecord(file: string, isRefusal: (record: Record<string, unknown>) => boolean) {
  let unsaved: Record<string, unknown> | undefined;
  return {
    read(): Record<string, unknown> {
      const record = unsaved ?? readJsonNow(file);
      return isRecord(record) ? record : {};
    },
    /** Tells whether it is on the disk. */
    async write(record: Record<string, unknown>): Promise<boolean> {
      unsaved = record;
      const saved = await writeWhole(file, JSON.stringify(record)).then(
        () => true,
        () => false,
      );
      if (unsaved === record && (saved || !isRefusal(record))) unsaved = undefined;
      return saved;
    },
  };
}
