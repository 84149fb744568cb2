/** On macOS an update is a disk image, from which the doctor drags the program into Applications. */
import { mkdtemp, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { clearOldImages, downloadArtifact, FOLDER_PREFIX, verifyFile } from './artifactFiles.ts';
import type { Artifact } from './manifest.ts';
import type { Delivery } from './updates.ts';
import { newer, publicName } from './versions.ts';

export interface MacSetting {
  downloads: string;
  temp: string;
  version: string;
  arch: string;
  systemVersion(): Promise<string>;
  /** Runs a tool of the system; fails when the tool does. */
  run(tool: string, args: string[]): Promise<unknown>;
}

export function createMacDelivery({ downloads, temp, version, arch, systemVersion, run }: MacSetting): Delivery {
  let offered: Artifact;
  /** The path of the last download. */
  let image = '';

  const isStillGood = () =>
    verifyFile(image, offered).then(
      () => true,
      () => false,
    );

  /** As a browser marks its downloads, so that the system checks the program before its first start. */
  const quarantine = (file: string) => {
    const seconds = Math.floor(Date.now() / 1000).toString(16);
    return run('/usr/bin/xattr', ['-w', 'com.apple.quarantine', `0081;${seconds};Quillora;`, file]);
  };

  return {
    manual: true,
    async offer(manifest) {
      const artifact = manifest.artifacts.find((one) => one.platform === 'darwin' && one.arch === arch);
      const system = await systemVersion();
      const fits = /^\d+(\.\d+){0,2}$/.test(system) && !newer(manifest.minimumMacOS, system);
      if (!artifact || !fits || !newer(manifest.version, version)) return null;
      offered = artifact;
      const { file, size, sha256 } = artifact;
      const label = publicName(manifest.public, manifest.codename);
      return { version: manifest.version, label, url: downloads + file, size, sha256 };
    },
    async download(onPercent) {
      if (image && (await isStillGood())) return;
      image = '';
      await clearOldImages(temp);
      const folder = await mkdtemp(join(temp, FOLDER_PREFIX));
      try {
        const file = await downloadArtifact(downloads, offered, folder, onPercent);
        await quarantine(file);
        await verifyFile(file, offered);
        image = file;
      } catch (error) {
        await rm(folder, { recursive: true, force: true });
        throw error;
      }
    },
    async open() {
      await run('/usr/bin/open', [image]);
    },
  };
}
