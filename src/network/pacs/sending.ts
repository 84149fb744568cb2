/** Sending from the database window, told in its status line. */
import { quoted } from '../../i18n/language.ts';
import { Progress } from '../../kit/progress/progress.ts';
import { showStatus } from '../../kit/status/status.ts';
import { nodeName, sendFiles } from '../shared/pacsNodes.ts';

/** `what` names what is sent. */
export async function send(nodeId: string, files: string[], what: string): Promise<void> {
  const name = quoted(nodeName(nodeId));
  showStatus(`Отправка в ${name}…`);
  const sending = sendFiles(nodeId, files);
  Progress.track(`send:${nodeId}`, `Отправка в ${name}`, sending);
  const { ok, done, total, error } = await sending;
  showStatus(
    ok ? `Отправлено в ${name}: ${what}, ${done} изобр.` : `Отправка в ${name}: ${done} из ${total} · ${error}`,
  );
}

export function followSending(): void {
  api.pacs.onProgress((progress) => {
    if (progress.kind !== 'send') return;
    const { node, done, total, failed } = progress;
    showStatus(
      [`Отправка в ${quoted(node)}: ${done} из ${total}`, failed && `ошибок: ${failed}`].filter(Boolean).join(' · '),
    );
  });
}
