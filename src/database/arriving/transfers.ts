/** Studies that are arriving from a scanner or a PACS. Those that aren't in the index yet get a row of their own. */
import type { ListedStudy } from '../list/listedStudy.ts';

export interface LiveTransfer {
  kind: 'receive' | 'pacs';
  patient: string;
  desc: string;
  got: number;
  /** 0 while nobody knows. */
  expected: number;
  done: boolean;
  /** What was missing has been asked for again. */
  retry: boolean;
}

/** By the study's UID, also after the end. */
export const transfers = new Map<string, LiveTransfer>();

export const runningTransfer = (uid: string): LiveTransfer | undefined => {
  const transfer = transfers.get(uid);
  return transfer?.done ? undefined : transfer;
};

export function liveStudies(listed: readonly ListedStudy[]): ListedStudy[] {
  const running = [...transfers].filter(([, { done }]) => !done);
  if (!running.length) return [];
  const known = new Set(listed.map(({ studyUid }) => studyUid));
  return running.flatMap(([uid, transfer]) => (known.has(uid) ? [] : liveStudy(uid, transfer)));
}

const liveStudy = (studyUid: string, { kind, patient, desc, got }: LiveTransfer): ListedStudy => ({
  studyUid,
  patientName: patient,
  desc,
  count: got,
  source: kind === 'pacs' ? 'pacs' : 'received',
  // Not known before the study is indexed.
  mods: '',
  pictured: [],
  nseries: 0,
  patient: `st:${studyUid}`,
  recorded: `\n${patient}`,
  identities: [],
  live: true,
  patientId: '',
  issuer: '',
  birth: '',
  sex: '',
  date: '',
  time: '',
  accession: '',
  added: 0,
  opened: 0,
  series: {},
  bytes: 0,
  folder: null,
});

const percentOf = ({ got, expected }: LiveTransfer) => Math.min(100, (100 * got) / expected);

export function pacsStatus(uid: string): { got: number; total: number; percent: string } | null {
  const transfer = runningTransfer(uid);
  if (transfer?.kind !== 'pacs') return null;
  const { got, expected: total } = transfer;
  return { got, total, percent: total ? `${Math.floor(percentOf(transfer))}%` : '' };
}

/** How far the bar under the row reaches; null while nobody knows the total. */
export const levelOf = (transfer: LiveTransfer): number | null => (transfer.expected ? percentOf(transfer) : null);
