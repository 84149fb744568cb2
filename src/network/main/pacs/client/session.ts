/** One association with a PACS node, and what the doctor is told when it fails. */
import type { Outcome, PacsNode } from '../../../../base/records/network.ts';
import type { Association } from '../../dimse/association.ts';
import { type ConnectOptions, type Peer, verify, withAssociation } from '../../dimse/connect.ts';
import { failureOf } from '../../dimse/errors.ts';
import { failureText } from '../../failureText.ts';

const NO_ADDRESS = 'Адрес не найден: проверьте IP или имя сервера';
/**
 * Exported because `send` compares the session's text with it: a server that doesn't answer isn't
 * tried again.
 */
export const SILENT = 'Сервер не отвечает: проверьте сеть, IP и файрвол';
/**
 * Holds two kinds of keys: system error codes such as `ECONNREFUSED`, and the names that
 * `failureOf` gives, such as `timeout`.
 */
const TEXTS: Record<string, string> = {
  ECONNREFUSED: 'Нет ответа на этом адресе и порту (программа PACS не слушает порт)',
  ENOTFOUND: NO_ADDRESS,
  EAI_AGAIN: NO_ADDRESS,
  ETIMEDOUT: SILENT,
  EHOSTUNREACH: SILENT,
  ENETUNREACH: SILENT,
  timeout: SILENT,
  rejected: 'PACS отклонил соединение: проверьте, что наш AE Title добавлен на PACS',
  called: 'Неверный AE Title узла: у PACS он другой. Исправьте поле «AE Title» в «Узлах PACS»',
  calling: 'PACS не знает нашего AE Title: попросите добавить его на PACS',
};

/**
 * The name from `failureOf` is looked up before the system code. An error that has neither, or one
 * without an entry here, gets its text from `failureText`.
 */
const errorText = (error: unknown) =>
  TEXTS[failureOf(error) ?? (error as NodeJS.ErrnoException).code ?? ''] ?? failureText(error);

const peerOf = ({ host, port, aeTitle }: PacsNode, callingAe: string): Peer => ({
  host,
  port,
  calledAe: aeTitle,
  callingAe,
});

/** Gives the text of what went wrong, empty when nothing did. What the work gathered until then stays with it. */
export function session(
  node: PacsNode,
  callingAe: string,
  options: ConnectOptions,
  work: (association: Association) => Promise<unknown>,
): Promise<string> {
  // Both a failed connection and an error thrown by `work` end up as text, so the promise resolves
  // in either case. What `work` returns is dropped; it must keep its results itself.
  return withAssociation(peerOf(node, callingAe), options, work).then(() => '', errorText);
}

export async function echo(node: PacsNode, callingAe: string): Promise<Outcome> {
  // A peer that answers without confirming has a text of its own, apart from that of a failed
  // link.
  const error = await verify(peerOf(node, callingAe)).then((ok) => (ok ? '' : 'PACS не подтвердил Echo'), errorText);
  return { ok: !error, error };
}
