import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { codename, publicVersion, version } from '../../../../package.json';
import type { Program } from '../program.ts';

export function registerReleaseNotes({ platform, bridge }: Program): void {
  bridge.handle('whatsNew', async () => {
    const text = await readFile(join(platform.paths.resources, 'main/whatsnew.json'), 'utf8').catch(() => '[]');
    return { version, codename, publicVersion, list: JSON.parse(text) };
  });
}
