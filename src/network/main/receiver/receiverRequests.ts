/** What windows ask about the receiver and its inbox. */
import { mkdir } from 'node:fs/promises';
import { hostname, networkInterfaces } from 'node:os';
import { basename, isAbsolute, relative, sep } from 'node:path';
import { isRecord } from '../../../base/isRecord.ts';
import type { InboxEntry, Outcome, ReceiverConfig, ReceiverStatus } from '../../../base/records/network.ts';
import { isFolder } from '../../../database/main/index/indexFolders.ts';
import type { Program } from '../../../shell/main/program.ts';
import { failureText } from '../failureText.ts';
import type { DicomNet } from './dicomNet.ts';
import { readInboxList } from './inboxFiles.ts';
import { type ReceiverSettings, typedRoute, withGeneral } from './settings.ts';

/**
 * An interface without addresses counts as an empty list, and the empty array drops loopback and
 * IPv6 entries from the flattened result.
 */
const ownAddresses = () =>
  Object.values(networkInterfaces())
    .flatMap((addresses) => addresses ?? [])
    .flatMap(({ family, internal, address }) => (family === 'IPv4' && !internal ? address : []));

/**
 * Judged by the relative way from `folder`: for `/in` and `/in/a` it is `a`, for `/other` it
 * starts with `..`. The folder itself gives an empty way and counts as within. On Windows a path
 * on another drive gives an absolute way, hence the last check.
 */
function isWithin(path: string, folder: string): boolean {
  const way = relative(folder, path);
  return isAbsolute(path) && way.split(sep)[0] !== '..' && !isAbsolute(way);
}

/**
 * Calls the program's own port over loopback under its own AE title. A thrown error becomes a
 * failed outcome with its text, so the window gets an answer either way.
 */
async function selfTest({ port, aeTitle }: ReceiverConfig): Promise<Outcome> {
  const { verify } = await import('../dimse/connect.ts');
  try {
    const ok = await verify({ host: '127.0.0.1', port, calledAe: aeTitle, callingAe: 'QUILLORA_TEST' });
    return { ok, error: ok ? '' : 'Нет ответа' };
  } catch (error) {
    return { ok: false, error: failureText(error) };
  }
}

export function answerReceiverRequests(program: Program, net: DicomNet, settings: ReceiverSettings): void {
  const { bridge, platform } = program;

  async function status(): Promise<ReceiverStatus> {
    // The database window asks before the receiver has started.
    const config = net.config ?? (await settings.load());
    // The spread comes first, so the fields named after it win over any of the same name.
    return { ...net.status(), config, ips: ownAddresses(), host: hostname(), dbFolder: program.studies.folder };
  }

  // The settings are written before the port starts, so a start that rejects leaves the new ones
  // saved.
  async function restart(edit: (saved: ReceiverConfig) => ReceiverConfig): Promise<ReceiverStatus> {
    await net.start(await settings.change(edit));
    return status();
  }

  // Leaves out studies whose folder is gone, but only from the answer: the list file stays as it
  // is. The order of the list is kept.
  async function receivedStudies(inbox: string): Promise<InboxEntry[]> {
    const entries = await readInboxList(inbox);
    const present = await Promise.all(entries.map(({ folder }) => isFolder(folder)));
    return entries.filter((_, i) => present[i]);
  }

  bridge.handle('net.status', status);
  bridge.handle('net.setConfig', (_source, typed) =>
    isRecord(typed) ? restart((saved) => withGeneral(saved, typed)) : null,
  );
  bridge.handle('net.setScanner', async (_source, typed) => {
    if (!isRecord(typed)) return null;
    const scanner = typedRoute(await settings.load(), typed);
    // A string is the reason for refusal; nothing is saved or started then.
    if (typeof scanner === 'string') return { ...(await status()), inputError: scanner };
    // Replaces the scanner alone in what is saved at that moment, so a change made since the load
    // above isn't overwritten.
    await settings.change((saved) => ({ ...saved, scanner }));
    await net.startDirect(scanner);
    return status();
  });
  bridge.handle('net.chooseFolder', async ({ window }) => {
    const title = program.language.T('Папка для принятых исследований');
    const folder = await platform.dialogs.openFolder(window, { title });
    // A cancelled dialog changes nothing and restarts nothing.
    return folder ? restart((saved) => ({ ...saved, folder })) : status();
  });
  bridge.handle('net.echo', () =>
    net.config && net.status().running ? selfTest(net.config) : { ok: false, error: 'Приём выключен' },
  );
  bridge.handle('net.inbox', async () => receivedStudies((await status()).config.folder));
  bridge.handle('net.openStudy', async (_source, folder) => {
    // The folder comes from a window, so it must lie in the inbox before its files are allowed.
    if (typeof folder !== 'string' || !isWithin(folder, (await status()).config.folder)) return [];
    // Other images of the study may have come from a disc.
    const files = await program.studies.filesOf(basename(folder));
    return program.files.allow(files.length ? files : await program.intake.walk(folder));
  });
  bridge.handle('net.reveal', async () => {
    const inbox = (await status()).config.folder;
    // Before the first image the inbox may not exist yet.
    await mkdir(inbox, { recursive: true });
    // The file manager shows something inside its folder: the newest study, when there is one.
    const newest = (await receivedStudies(inbox)).find(({ folder }) => isWithin(folder, inbox));
    platform.revealFile(newest?.folder ?? inbox);
    return null;
  });
}
