/** Where exports go. A target comes from a dialog alone, and pages name it by its token. */
import { randomUUID } from 'node:crypto';
import { mkdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { ExportTarget, TargetKind } from '../../base/records/exports.ts';
import type { ProgramWindow } from '../../platform/types.ts';
import { replaceFile } from '../../shell/main/files/replaceFile.ts';
import { fileSafe } from '../../shell/main/files/safeNames.ts';
import { cutFileName } from '../../shell/main/output/fileNames.ts';
import type { Program } from '../../shell/main/program.ts';
import { refuseStopped } from './stopped.ts';

const LONGEST_NAME = 80;

export interface Target {
  kind: TargetKind;
  path: string;
  /** 1 when the doctor has stopped the export: the thread that writes it looks there. */
  stopped: Int32Array;
  /** An archive is written once. */
  used?: true;
  /** The disc image that was made of this folder. */
  image?: string;
}

/** "name", "name (2)", "name (3)" and so on. */
export const nthName = (name: string, n: number): string => (n > 1 ? `${name} (${n})` : name);

/** Never one that is there already. */
async function makeNewFolder(wanted: string): Promise<string> {
  await mkdir(dirname(wanted), { recursive: true });
  for (let n = 1; ; n++) {
    try {
      await mkdir(nthName(wanted, n));
      return nthName(wanted, n);
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error;
    }
  }
}

export function createTargets({ platform, language }: Program) {
  const targets = new Map<unknown, Target>();

  async function ask(window: ProgramWindow, kind: TargetKind, name: string): Promise<string | null> {
    if (kind === 'folder') {
      const parent = await platform.dialogs.openFolder(window, { title: language.T('Папка для экспорта') });
      return parent && makeNewFolder(join(parent, name));
    }
    return platform.dialogs.saveFile(window, {
      suggested: join(platform.paths.desktop, `${name}.${kind}`),
      filters: [{ name: kind === 'zip' ? 'ZIP' : language.T('Видео'), extensions: [kind] }],
    });
  }

  return {
    get: (token: unknown) => targets.get(token),
    async choose(window: ProgramWindow, asked: unknown, name: unknown): Promise<ExportTarget | null> {
      const kind = asked === 'folder' || asked === 'zip' || asked === 'mp4' ? asked : 'webm';
      const path = await ask(window, kind, fileSafe(name, LONGEST_NAME));
      if (!path) return null;
      const token = randomUUID();
      targets.set(token, { kind, path, stopped: new Int32Array(new SharedArrayBuffer(4)) });
      return { token, path };
    },
  };
}

function bytesOf(data: unknown): Uint8Array | undefined {
  if (data instanceof Uint8Array) return data;
  if (typeof data !== 'string' || !data.startsWith('data:image/')) return undefined;
  return Buffer.from(data.slice(data.indexOf(',') + 1), 'base64');
}

/** A picture below a folder, or the video that the target is. No safe name leads out of its folder. */
export async function writeInto(target: Target | undefined, relative: unknown, data: unknown): Promise<boolean> {
  const bytes = bytesOf(data);
  const parts = typeof relative === 'string' && relative ? relative.split('/') : [];
  if (!target || !bytes || target.kind === 'zip' || (target.kind === 'folder') !== parts.length > 0) return false;
  refuseStopped(target.stopped);
  const file = join(target.path, ...parts.map((part) => fileSafe(cutFileName(part, LONGEST_NAME), LONGEST_NAME)));
  await mkdir(dirname(file), { recursive: true });
  await replaceFile(file, bytes);
  return true;
}
