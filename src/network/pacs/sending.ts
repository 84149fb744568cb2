/** Sending from the database window, told in its status line. */
import { SENDING_STOPPED } from '../../base/records/network.ts';
import type { OpenedStudy } from '../../base/records/studies.ts';
import type { ListedStudy } from '../../database/list/listedStudy.ts';
import { titleOf } from '../../database/list/naming.ts';
import { quoted } from '../../i18n/language.ts';
import { Progress } from '../../kit/progress/progress.ts';
import { showStatus } from '../../kit/status/status.ts';
import { nodeName, sendFiles, sendingTask } from '../shared/pacsNodes.ts';

interface StudyToSend {
  study: ListedStudy;
  opened: OpenedStudy;
}

/** What this window sends, by the name of the node: the images that went before the study on its way, and all there are. */
const sendings = new Map<string, { nodeId: string; done: number; failed: number; total: number }>();

/** One after another, so that it can be told which ones did not arrive. */
export async function send(nodeId: string, studies: StudyToSend[]): Promise<void> {
  // The notices of progress carry a node that is looked up in `sendings`, so the key there has to
  // be this name and not the ID.
  const node = nodeName(nodeId);
  const name = quoted(node);
  // Counted over all studies beforehand, so the bar runs once from 0 to the end instead of
  // starting again with each study.
  const total = studies.reduce((sum, { opened }) => sum + opened.files.length, 0);
  // The map holds this same object, so what the loop adds below is at once seen by
  // `followSending`.
  const sent = { nodeId, done: 0, failed: 0, total };
  sendings.set(node, sent);
  showStatus(`Отправка в ${name}…`);
  Progress.set(sendingTask(nodeId), `Отправка в ${name}`, 0, total);
  const lost: string[] = [];
  // A set, so that an error met with several studies is told once.
  const errors = new Set<string>();
  for (const { study, opened } of studies) {
    const { ok, done, failed, error } = await sendFiles(nodeId, opened.files);
    // Added only when a study is through. Until then its images come from the notices: after 40
    // images of earlier studies, a notice of 10 shows 50.
    sent.done += done;
    sent.failed += failed;
    if (ok) continue;
    lost.push(titleOf(study));
    if (error) errors.add(error);
    // Other errors let the next study have its turn; a stop ends the whole sending.
    if (error === SENDING_STOPPED) break;
  }
  const { done } = sent;
  // Removed before the end is told, so a later notice for this node is no longer added to these
  // sums.
  sendings.delete(node);
  Progress.finish(sendingTask(nodeId), `${done} из ${total}`, lost.length > 0);
  const what = studies.length > 1 ? `исследований: ${studies.length}` : 'исследование';
  // With one study its title would add nothing, so the lost ones are named only among several.
  const which = studies.length > 1 ? [quoted(lost.join(', '))] : [];
  showStatus(
    lost.length
      ? [`Отправка в ${name}: ${done} из ${total}`, ...which, ...errors].join(' · ')
      : `Отправлено в ${name}: ${what}, ${done} изобр.`,
  );
}

/**
 * Joins the notices about the study on its way with the sums in `sendings`. A node this window is
 * not sending to has no entry, and then the notice's own numbers stand.
 */
export function followSending(): void {
  api.pacs.onProgress((progress) => {
    if (progress.kind !== 'send') return;
    const { node } = progress;
    const own = sendings.get(node);
    const done = progress.done + (own?.done ?? 0);
    const failed = progress.failed + (own?.failed ?? 0);
    const total = own?.total ?? progress.total;
    // The progress bar is moved only for this window's own sending, whereas the status line tells
    // of any.
    if (own) Progress.set(sendingTask(own.nodeId), `Отправка в ${quoted(node)}`, done, total);
    const count = `Отправка в ${quoted(node)}: ${done} из ${total}`;
    showStatus([count, failed && `ошибок: ${failed}`].filter(Boolean).join(' · '));
  });
}
