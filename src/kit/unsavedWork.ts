/** A window with work that is not on disk yet stays open until it has been written; see `holdUnsaved`. */
import { yieldToPage } from '../base/yielding.ts';
import { T } from '../i18n/language.ts';
import { askConfirmation } from './dialogs/confirm.ts';
import { showStatus } from './status/status.ts';

export interface UnsavedWork {
  /** Writes it at once; false when that failed. */
  flush(): Promise<boolean>;
  /** Asks the doctor, after a failure, whether the window may close without it. */
  mayClose(): Promise<boolean>;
}

const waiting = new Set<UnsavedWork>();
/** What becomes part of that work first. Each ends a text that is still being typed, as Enter would, or waits for what is on its way. */
const typed = new Set<() => unknown>();

function put<T>(list: Set<T>, one: T, on: boolean): void {
  if (on === list.has(one)) return;
  if (on) list.add(one);
  else list.delete(one);
  api.notes.unsaved(waiting.size + typed.size > 0);
}

/** The owner of the work tells when it has some, and when it has none any more. */
export const setUnsaved = (work: UnsavedWork, unsaved: boolean): void => put(waiting, work, unsaved);

/** For a field whose text counts only once the doctor has ended it: `end` keeps what stands in it by then. */
export const setTyping = (end: () => unknown, typing: boolean): void => put(typed, end, typing);

/** For what is still on its way into other work, such as a result into the report: a closing window waits, and then saves it. */
export function untilArrived<R>(arriving: Promise<R>): Promise<R> {
  // By then whoever awaits it has made work of it.
  const taken = arriving.then(yieldToPage, yieldToPage);
  const arrived = () => taken;
  setTyping(arrived, true);
  void taken.then(() => setTyping(arrived, false));
  return arriving;
}

const QUESTION = 'Часть работы не удалось сохранить. Закрыть окно без неё?';

/** Work that throws while it is written is not saved, and the rest is still waited for. */
async function flushed(work: UnsavedWork): Promise<boolean> {
  try {
    return await work.flush();
  } catch (error) {
    console.error(error);
    return false;
  }
}

/** What broke the writing may break the owner's own question too. */
async function givenUp(work: UnsavedWork): Promise<boolean> {
  try {
    return await work.mayClose();
  } catch (error) {
    console.error(error);
    return askConfirmation(QUESTION, 'Закрыть без сохранения');
  }
}

/** All of it, for the main process to call by name before it lets the window close. */
export const unsavedWork: UnsavedWork = {
  async flush() {
    // First, since it becomes part of the work below.
    for (const end of [...typed]) await end();
    return (await Promise.all([...waiting].map(flushed))).every(Boolean);
  },
  async mayClose() {
    for (const work of [...waiting]) if (!(await givenUp(work))) return false;
    return true;
  },
};
Object.assign(globalThis, { unsavedWork });

const EXPORT = {
  closing: 'Окно закроется, когда экспорт закончится',
  incomplete: 'Экспорт закончился не полностью. Закрыть окно?',
};

/** Keeps the window open while files go out for the doctor, and asks before it closes over some that are missing. */
export async function untilWritten<R>(
  write: () => Promise<R>,
  isWhole: (result: R) => boolean,
  texts = EXPORT,
): Promise<R> {
  const writing = write();
  let closing = false;
  let whole = false;
  const work: UnsavedWork = {
    async flush() {
      closing = true;
      showStatus(T(texts.closing));
      return writing.then(isWhole, () => false);
    },
    async mayClose() {
      const may = await askConfirmation(texts.incomplete, 'Закрыть');
      setUnsaved(work, false);
      return may;
    },
  };
  setUnsaved(work, true);
  try {
    const result = await writing;
    whole = isWhole(result);
    return result;
  } finally {
    if (whole || !closing) setUnsaved(work, false);
  }
}
