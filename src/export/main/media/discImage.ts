/** A folder as an ISO 9660 image with Joliet names, by what each system has for it; and the way to its burner. */
import { randomUUID } from 'node:crypto';
import { access, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { BurnResult } from '../../../base/records/exports.ts';
import { transliterate } from '../../../base/spelling.ts';
import { runPowerShell, systemFile } from '../../../platform/browser/systems/powerShell.ts';
import { MissingTool, outputOf, startTool } from '../../../platform/browser/systems/runTool.ts';
import type { Platform } from '../../../platform/types.ts';
import { NO_ROOM } from '../../../shell/main/files/diskFull.ts';
import { putInPlace } from '../../../shell/main/files/lastingFiles.ts';

const LONGEST_LABEL = 30;
const WINDOWS_LIMIT_MS = 15 * 60_000;

/** A disc image has only Latin capitals, digits and "_" for it. */
export function volumeLabel(label: unknown): string {
  // NFD splits a letter from its accent, and the accents are then dropped. "Müller d'Eau" becomes
  // "muller d'eau", then the words muller, d and eau, and at last MULLER_D_EAU. Lower case has to
  // come first, since the pattern below accepts only small letters.
  const plain = String(label ?? '')
    .toLowerCase()
    .normalize('NFD')
    .replace(/\p{M}/gu, '');
  // match gives null when no Latin letter or digit is left, as with an empty label or a Chinese
  // name; the label is then MRI.
  const words = transliterate(plain).match(/[a-z0-9]+/g) ?? ['MRI'];
  return words.join('_').slice(0, LONGEST_LABEL).toUpperCase();
}

/**
 * Writes the folder's content to the image path and rejects on failure. What it resolves to is not
 * used.
 */
type Maker = (folder: string, image: string, label: string) => Promise<unknown>;

const macIso: Maker = (folder, image, label) =>
  outputOf('/usr/bin/hdiutil', ['makehybrid', '-iso', '-joliet', '-default-volume-name', label, '-o', image, folder]);

const linuxIso: Maker = async (folder, image, label) => {
  // Without the character sets, Cyrillic names are mangled and nothing says so.
  const names = ['-J', '-r', '-input-charset', 'utf-8', '-output-charset', 'utf-8'];
  // With "-as mkisofs" xorriso takes the same options as genisoimage, so one argument list serves
  // both.
  for (const [tool, ...mode] of [['xorriso', '-as', 'mkisofs'], ['genisoimage']]) {
    try {
      return await outputOf(tool!, [...mode, '-quiet', ...names, '-V', label, '-o', image, folder]);
    } catch (error) {
      // Only a missing tool leads on to the next one. A tool that ran and failed, for example on a
      // full disk, ends the search, so that its own message reaches the doctor.
      if (!(error instanceof MissingTool)) throw error;
    }
  }
  throw new Error('для образа ISO установите xorriso или genisoimage; флешка и папка работают');
};

/** 12 stands for a hard disk, which sets no size; 3 for ISO 9660 and Joliet. */
const WINDOWS_SCRIPT = `Add-Type -TypeDefinition @'
using System;
using System.IO;
using System.Runtime.InteropServices;
using System.Runtime.InteropServices.ComTypes;
public static class DiscImageFile {
  public static void Save(object source, string path, int blockSize, int blocks) {
    IStream stream = (IStream)source;
    byte[] block = new byte[blockSize];
    IntPtr count = Marshal.AllocHGlobal(4);
    try {
      using (FileStream file = File.Create(path)) {
        for (int i = 0; i < blocks; i++) {
          stream.Read(block, blockSize, count);
          file.Write(block, 0, Marshal.ReadInt32(count));
        }
      }
    } finally { Marshal.FreeHGlobal(count); }
  }
}
'@
try { $image = New-Object -ComObject IMAPI2FS.MsftFileSystemImage } catch { Answer 'missing'; exit 0 }
$image.ChooseImageDefaultsForMediaType(12)
$image.FileSystemsToCreate = 3
$image.VolumeName = $data.label
$image.Root.AddTree($data.folder, $false)
$result = $image.CreateResultImage()
[DiscImageFile]::Save($result.ImageStream, $data.image, $result.BlockSize, $result.TotalBlocks)
Answer 'done'`;

const windowsIso: Maker = async (folder, image, label) => {
  // Paths and label travel as data and are not pasted into the script, so quotes or "$" in a
  // folder's name cannot change what it runs.
  const answer = await runPowerShell(WINDOWS_SCRIPT, { folder, image, label }, AbortSignal.timeout(WINDOWS_LIMIT_MS));
  if (answer === 'missing') throw new Error('в этой Windows нет модуля записи дисков');
  if (answer !== 'done') throw new Error('образ не собрался за 15 минут');
};

/**
 * Any system that is not listed uses the Linux tools.
 */
const MAKERS: Record<string, Maker> = { darwin: macIso, win32: windowsIso };

/** Fails with the tool's last words. The image takes its name only when it is whole. */
export async function makeDiscImage(system: string, folder: string, image: string, label: string): Promise<void> {
  // Built beside the final file, and so on the same volume, under a random name that cannot meet
  // another image in the making.
  const unfinished = join(dirname(image), `.${randomUUID()}.iso`);
  try {
    await (MAKERS[system] ?? linuxIso)(folder, unfinished, label);
    await putInPlace([{ temporary: unfinished, file: image }]);
  } catch (error) {
    // The tool may have failed before it created the file, hence force.
    await rm(unfinished, { force: true });
    const lines = (error as Error).message.trim().split('\n');
    // Each tool words a full disk differently. Any of these phrases, in any line, gives the one
    // common message.
    if (/no space left|not enough space|exceeds free space/i.test(lines.join())) throw new Error(NO_ROOM);
    // One of the tools ends by saying that it gives up, after the line that says why.
    throw new Error((lines.find((line) => line.includes('FAILURE')) ?? lines.at(-1)!).trim());
  }
}

/**
 * Only Windows gets a burning program started. Elsewhere the image is shown in its folder and the
 * user burns it from there, and the answer is "finder" on Linux too.
 */
export async function burnDiscImage(platform: Platform, image: string): Promise<BurnResult> {
  // The user may have moved or deleted the image since it was made.
  if (!(await exists(image))) return { ok: false };
  if (platform.system !== 'win32') {
    platform.revealFile(image);
    return { ok: true, how: 'finder' };
  }
  const burner = systemFile('System32/isoburn.exe');
  if (!(await exists(burner))) return { ok: false, error: 'в этой Windows нет средства записи образов дисков' };
  // The answer does not wait for the burning: ok means that the tool was started, not that a disc
  // is finished.
  startTool(burner, [image]);
  return { ok: true, how: 'windows' };
}

/**
 * Any failure of access counts as absent, not only a missing file.
 */
export const exists = (path: string): Promise<boolean> =>
  access(path).then(
    () => true,
    () => false,
  );
