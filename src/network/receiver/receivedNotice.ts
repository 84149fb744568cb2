/*
 * Tells the user that a study has come in over the network, and opens it on request. A batch
 * becomes a notice card, whose button passes the batch's folder on; the folder is then turned into
 * a list of files for the viewer. The receiver's inbox uses the same opening step without a card.
 */
import type { ReceivedBatch } from '../../base/records/network.ts';
import { el } from '../../kit/dom.ts';
import { noticeButton, noticeClose, showNotice } from '../../kit/status/noticeCard.ts';
import { showStatus } from '../../kit/status/status.ts';
import { dotted, patientName, recordedText } from '../shared/parts.ts';

const KIND = 'received';
const SHOWN_MS = 15_000;

export async function openReceived(folder: string): Promise<void> {
  const files = await api.net.openStudy(folder);
  if (files.length) await api.viewer.open(files);
  else showStatus('Файлы исследования не найдены');
}

function titleOf({ cutOff, refused }: ReceivedBatch): string {
  // A batch that was both cut off and partly refused is told as cut off.
  if (cutOff) return 'Исследование пришло не полностью: связь оборвалась';
  return refused ? 'Исследование принято не полностью' : 'Принято исследование';
}

/** What comes from a PACS was asked for, and is opened by the PACS dialog. */
export function announceReceived(batch: ReceivedBatch): void {
  const { pacs, patient, desc, count, folder } = batch;
  if (pacs) return;
  showNotice({
    kind: KIND,
    ms: SHOWN_MS,
    content: [
      noticeClose(KIND),
      el('b', {}, titleOf(batch)),
      el('div', { className: 'quiet' }, ...dotted(patientName(patient), recordedText(desc || '—'), `${count} изобр.`)),
      noticeButton(KIND, 'Открыть', () => void openReceived(folder), 'button primary'),
    ],
  });
}
