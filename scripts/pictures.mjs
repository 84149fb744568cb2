// npm run pictures: makes the manual's pictures again. `npm run pictures -- 14` makes those of chapter 14.
import { ensureBuild, ensureModules, ensureTools, run } from './machine.mjs';

ensureModules();
await ensureBuild();
await ensureTools(['dcmtk', 'ffmpeg']);
const scenes = ['run', '--config', 'manual/scenes/vitest.config.mjs', ...process.argv.slice(2)];
process.exitCode = (await run(['node_modules/vitest/vitest.mjs', ...scenes], { echo: true })).code;
