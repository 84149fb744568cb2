/*
 * Gathers versions, folders, network settings and counts from the program's services and from two
 * small files into one record. Nothing is cached here. A missing file only leaves its own field
 * empty or 0, while a failure of the receiver's settings or of the system's name fails the whole
 * call.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { codename, publicVersion, version } from '../../../../package.json';
import { ADDRESSES } from '../../../base/records/addresses.ts';
import type { AppInfo } from '../../../base/records/program.ts';
import type { Program } from '../program.ts';
import { systemName } from '../systemName.ts';

/** What the preferences show of the program's own setup, read afresh each time. */
export async function readAppInfo(program: Program): Promise<AppInfo> {
  const { platform, receiver, studies, intake, help } = program;
  const { userData } = platform.paths;
  const { folder, enabled, aeTitle, port } = await receiver.settings();
  // Blanks are trimmed before the cut to eight characters: ` 0123456789` is shown as `01234567`.
  const installId = await readFile(join(userData, 'install-id'), 'utf8').catch(() => '');
  return {
    version,
    codename,
    publicVersion,
    ...platform.versions,
    runtime: process.versions.node,
    os: await systemName(platform.system),
    arch: process.arch,
    userData,
    docs: intake.dataRoot(),
    db: studies.folder,
    inbox: folder,
    net: { enabled, aeTitle, port },
    pacs: await countNodes(join(userData, 'pacs-nodes.json')),
    installId: installId.trim().slice(0, 8),
    uiZoom: help.interfaceSize,
    updates: ADDRESSES.download,
  };
}

/**
 * A list that is missing, damaged or no array counts as 0; the entries themselves are not checked.
 */
async function countNodes(file: string): Promise<number> {
  try {
    const nodes: unknown = JSON.parse(await readFile(file, 'utf8'));
    return Array.isArray(nodes) ? nodes.length : 0;
  } catch {
    return 0;
  }
}
