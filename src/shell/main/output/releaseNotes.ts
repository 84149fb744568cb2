import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { codename, publicVersion, version } from '../../../../package.json';
import type { Program } from '../program.ts';

export function registerReleaseNotes({ platform, bridge }: Program): void {
  bridge.handle('whatsNew', async () => {
    const text = await readFile(join(platform.paths.resources, 'main/whatsnew.json'), 'utf8').catch(() => '[]');
    // As with the question of the language, test runs in a folder of their own are left alone unless they ask.
    const { OSTV_USERDATA, OSTV_ASK_LANG, OSTV_FIRST_START } = process.env;
    const quiet = !platform.installed && OSTV_USERDATA && !OSTV_ASK_LANG && !OSTV_FIRST_START;
    return { version, codename, publicVersion, list: JSON.parse(text), ...(quiet ? { quiet: true as const } : {}) };
  });
}
