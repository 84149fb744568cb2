// npm start: makes the program ready where needed and runs it in this same process, so that its exit code
// and Ctrl+C need no passing on.
import { resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { ensureBuild, ensureModules, ensureTools, Missing, root } from './machine.mjs';

const given = process.argv.slice(2);
const development = given[0] === '--dev';
if (development) {
  given.shift();
  process.env.QUILLORA_DEV = '1';
}
const { DISPLAY, WAYLAND_DISPLAY, OSTV_HEADLESS } = process.env;
if (process.platform === 'linux' && !DISPLAY && !WAYLAND_DISPLAY && OSTV_HEADLESS !== '1') {
  console.error(
    'Quillora needs a screen, and neither DISPLAY nor WAYLAND_DISPLAY names one. Without a screen: xvfb-run npm start',
  );
  process.exit(1);
}
try {
  ensureModules();
  await ensureBuild();
  await ensureTools(['libarchive-tools', 'zenity']);
} catch (error) {
  // The build tool has printed its own errors by now.
  if (error instanceof Missing) console.error(error.message);
  else if (!error.errors) console.error(error);
  process.exit(1);
}

// npm runs its commands in the project's folder and keeps the caller's in INIT_CWD.
const caller = process.env.INIT_CWD ?? process.cwd();
const program = resolve(root, 'dist/main/main.js');
process.argv = [process.argv[0], program, ...given.map((arg) => (arg.startsWith('-') ? arg : resolve(caller, arg)))];
await import(pathToFileURL(program).href);
