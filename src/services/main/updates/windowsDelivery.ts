/** On Windows an update is an installer. What runs is a private copy of it, verified in the moment of its start. */
import { createHash } from 'node:crypto';
import { constants, copyFileSync, lstatSync, mkdtempSync, rmSync } from 'node:fs';
import { mkdir, rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import {
  checkFileKind,
  clearOldImages,
  downloadArtifact,
  FOLDER_PREFIX,
  verifyFile,
  verifyInstallerSync,
} from './artifactFiles.ts';
import type { InstallerClient } from './installerClient.ts';
import { type Artifact, invalid, type Manifest } from './manifest.ts';
import type { Delivery } from './updates.ts';
import { newer } from './versions.ts';

export interface WindowsSetting {
  downloads: string;
  temp: string;
  version: string;
  arch: string;
  systemVersion(): Promise<string>;
  installId(): Promise<string>;
  client: InstallerClient;
  onInstallFailure(error: unknown): void;
}

interface Installer {
  path: string;
  artifact: Artifact;
}

/** A release may go to a share of the installations first. Each has its fixed place from 0 to below 100. */
async function isInStage({ stagingPercentage: share }: Manifest, installId: () => Promise<string>): Promise<boolean> {
  if (typeof share !== 'number') return true;
  const id = await installId();
  return (100 * createHash('sha256').update(id).digest().readUInt32BE()) / 2 ** 32 < share;
}

const labelOf = ({ releaseName: name }: Manifest) =>
  typeof name === 'string' && /^Version [\d.]/.test(name) ? name.slice(0, 40) : '';

export function createWindowsDelivery(setting: WindowsSetting): Delivery {
  const { downloads, temp, client } = setting;
  let offered: Artifact;
  let prepared: Installer | null = null;
  let restart = false;

  const emptyPending = () => rm(client.pendingFolder, { recursive: true, force: true });

  /** Runs a step with the prepared installer; after a failure there is none. Tells whether the step went through. */
  function attempt(step: (installer: Installer) => void): boolean {
    if (!prepared) return false;
    try {
      step(prepared);
      return true;
    } catch (error) {
      prepared = null;
      setting.onInstallFailure(error);
      return false;
    }
  }

  function launchPrivateCopy({ path, artifact }: Installer): void {
    checkFileKind(lstatSync(path), artifact);
    const folder = mkdtempSync(join(temp, FOLDER_PREFIX));
    try {
      const copy = join(folder, basename(path));
      copyFileSync(path, copy, constants.COPYFILE_EXCL);
      verifyInstallerSync(copy, artifact);
      client.launch(copy, { admin: artifact.isAdminRightsRequired === true, restart });
    } catch (error) {
      rmSync(folder, { recursive: true, force: true });
      throw error;
    }
  }

  client.onQuit(() => attempt(launchPrivateCopy));

  return {
    manual: false,
    async offer(manifest) {
      const artifact = manifest.artifacts.find(({ platform, arch }) => platform === 'win32' && arch === setting.arch);
      if (!artifact) throw invalid();
      if (!newer(manifest.version, setting.version)) return null;
      if (newer(String(manifest.minimumWindows), await setting.systemVersion())) return null;
      if (!(await isInStage(manifest, setting.installId))) return null;
      offered = artifact;
      return { version: manifest.version, label: labelOf(manifest) };
    },
    async download(onPercent) {
      prepared = null;
      await clearOldImages(temp);
      await emptyPending();
      await mkdir(client.pendingFolder, { recursive: true });
      try {
        const path = await downloadArtifact(downloads, offered, client.pendingFolder, onPercent);
        await verifyFile(path, offered);
        prepared = { path, artifact: offered };
      } catch (error) {
        await emptyPending();
        throw error;
      }
    },
    quitAndInstall() {
      // The installer starts only when everything is saved. A damaged one must not cost the doctor the open windows.
      restart = attempt(({ path, artifact }) => verifyInstallerSync(path, artifact));
      if (restart) client.quit();
    },
  };
}
