/** Keeps count of studies on their way from a scanner or a PACS, and shows them in the window's progress. */

import type { PacsProgress, PacsRetrieveResult, ReceivedBatch, ReceiveProgress } from '../../base/records/network.ts';
import { Progress } from '../../kit/progress/progress.ts';
import { type LiveTransfer, transfers } from './transfers.ts';

/** `goesOn`: the transfer ran before and still does. */
type Listener = (uid: string, goesOn: boolean) => void;
let changed: Listener = () => {};

const NEW: LiveTransfer = {
  kind: 'receive',
  patient: '',
  desc: '',
  got: 0,
  expected: 0,
  done: false,
  retry: false,
};

const taskOf = (uid: string) => `rx:${uid}`;
const nameOf = ({ patient }: LiveTransfer) => patient.replace(/[\s^]+/g, ' ').trim() || 'Без имени';

function showProgress(uid: string, transfer: LiveTransfer): void {
  const { kind, got, expected } = transfer;
  const images = expected ? `${got} из ${expected} изобр.` : `${got} изобр.`;
  const title = kind === 'pacs' ? 'Загрузка из PACS' : 'Приём с томографа';
  Progress.set(taskOf(uid), title, got, expected, `${nameOf(transfer)} · ${images}`);
}

function track(uid: string, update: Partial<LiveTransfer>): LiveTransfer {
  const before = transfers.get(uid);
  const transfer = { ...(before ?? NEW), ...update };
  transfers.set(uid, transfer);
  if (!transfer.done) showProgress(uid, transfer);
  changed(uid, !!before && !before.done && !transfer.done);
  return transfer;
}

function imagesArrived({ studyUid, patient, desc, count, pacs }: ReceiveProgress): void {
  const known = transfers.get(studyUid);
  if (pacs || known?.kind === 'pacs') {
    // Its end is known from the PACS; what is still told of it afterwards starts nothing.
    if (!known?.done) track(studyUid, { kind: 'pacs', patient, desc, got: Math.max(count, known?.got ?? 0) });
    return;
  }
  // New images of a study that was complete are the next run.
  track(studyUid, { kind: 'receive', patient, desc, got: count, done: false });
}

function batchReceived({ studyUid, count }: ReceivedBatch): void {
  const known = transfers.get(studyUid);
  if (!known || known.kind === 'pacs') return;
  const transfer = track(studyUid, { done: true, got: Math.max(known.got, count) });
  Progress.finish(taskOf(studyUid), `${nameOf(transfer)}: принято`);
}

function pacsAnswered(progress: PacsProgress): void {
  if (progress.kind !== 'retrieve') return;
  const { studyUid, again = false, completed = 0, remaining = 0, failed = 0, warnings = 0 } = progress;
  const known = transfers.get(studyUid) ?? NEW;
  if (known.done) return;
  const retry = again || known.retry;
  const total = remaining > 0 || known.expected ? completed + remaining + failed + warnings : 0;
  // Later totals may count images twice: only those that arrive are counted then.
  const expected = retry && !again ? known.expected : Math.max(known.expected, total);
  const got = again ? completed : retry ? known.got : Math.max(known.got, completed);
  track(studyUid, { kind: 'pacs', expected, got, retry });
}

/** The PACS dialog calls this before every retrieve. */
export function startPacs(uid: string, info: { patient: string; desc: string; images?: number }): void {
  const { patient, desc, images = 0 } = info;
  track(uid, { ...NEW, kind: 'pacs', patient, desc, expected: images });
}

export function endPacs(uid: string, { ok, files, failed = 0, error }: PacsRetrieveResult): void {
  const got = files ?? transfers.get(uid)?.got ?? 0;
  const transfer = track(uid, { done: true, got });
  const isWhole = ok && !failed;
  const text = isWhole ? `${nameOf(transfer)}: ${got} изобр.` : error || `пришло ${got} из ${got + failed}`;
  Progress.finish(taskOf(uid), text, !isWhole);
}

export function trackTransfers(listener: Listener): void {
  changed = listener;
  api.net.onProgress(imagesArrived);
  api.net.onReceived(batchReceived);
  api.pacs.onProgress(pacsAnswered);
  api.pacs.onRetrieved(endPacs);
}
