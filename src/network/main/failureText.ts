/*
 * Turns whatever ended a connection into one line for the user, choosing by the kind of failure
 * where there is one.
 */
import { type Failure, failureOf } from './dimse/errors.ts';

/**
 * Typed over all of `Failure`, so a new kind without a text here doesn't compile.
 */
const TEXTS: Record<Failure, string> = {
  protocol: 'Соединение закрыто: полученные данные не соответствуют протоколу DICOM',
  timeout: 'Соединение закрыто: данные перестали поступать',
  aborted: 'Соединение прервано другой стороной',
  closed: 'Соединение оборвалось',
  rejected: 'Соединение отклонено',
  called: 'Соединение отклонено: узел называет себя другим AE Title',
  calling: 'Соединение отклонено: узел не знает нашего AE Title',
  unsupported: 'Узел не поддерживает этот вид запроса',
};

/** Why a connection failed, in the doctor's words; an error of the system keeps its own. */
export function failureText(error: unknown): string {
  const failure = failureOf(error);
  if (failure) return TEXTS[failure];
  const { message, code } = error as NodeJS.ErrnoException;
  // Node leaves the message empty when several addresses of a host all refuse, and then only the
  // code, such as ECONNREFUSED, tells anything.
  return message || code || String(error);
}
