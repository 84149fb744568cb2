/** The PACS nodes as this window last heard of them, and sending files to one. */
import type { PacsNode, PacsSendResult, SendCounts } from '../../base/records/network.ts';
import { Progress } from '../../kit/progress/progress.ts';
import { untilWritten } from '../../kit/unsavedWork.ts';

let nodes: readonly PacsNode[] = [];

export const pacsNodes = (): readonly PacsNode[] => nodes;

export async function loadPacsNodes(): Promise<readonly PacsNode[]> {
  nodes = (await api.pacs.nodes()) ?? [];
  return nodes;
}

export const nodeName = (id: string): string => nodes.find((node) => node.id === id)?.name ?? 'PACS';

const SENDING = {
  closing: 'Окно закроется, когда снимки будут отправлены',
  incomplete: 'Отправлены не все снимки. Закрыть окно?',
};

/** The task of the progress display that sends to a node. */
export const sendingTask = (nodeId: string): string => `send:${nodeId}`;

/** The task stops it. Never fails, and always has counts: a request that fails or is refused has sent nothing. */
export async function sendFiles(nodeId: string, files: string[]): Promise<PacsSendResult & SendCounts> {
  const total = files.length;
  Progress.stoppable(sendingTask(nodeId), () => api.pacs.stopSending(nodeId));
  const send = () =>
    api.pacs.send(nodeId, files).catch((error: Error) => ({ ok: false, error: error.message || 'ошибка' }));
  const answer = await untilWritten(send, ({ ok }) => ok, SENDING);
  return { done: 0, failed: total, total, ...answer };
}
