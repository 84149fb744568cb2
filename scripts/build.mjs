// Bundles the program into dist/: main/ for the main process and its workers, pages/ for the windows.
import { cpSync, mkdirSync, readdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import { writeIcons } from './icons.mjs';
import { writeManual } from './manual/write.mjs';
import { bundlePage } from './pageBundles.mjs';
import { programsForBuild } from './programs.mjs';
import { watForBuild } from './wat.mjs';
import { writeWordForm } from './wordForm.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));

const shared = {
  absWorkingDir: root,
  bundle: true,
  sourcemap: 'linked',
  logLevel: 'warning',
  target: 'es2023',
  // Russian in escape sequences would be three times as large.
  charset: 'utf8',
};

const forPages = {
  ...shared,
  outdir: 'dist/pages',
  entryNames: '[name]',
  platform: 'browser',
  loader: { '.woff': 'file', '.woff2': 'file' },
  plugins: [watForBuild],
};

const HELP = 'dist/pages/help';

/** Bundles files that Node.js runs. */
export function buildForNode(entryPoints, options) {
  return build({
    ...shared,
    entryPoints,
    platform: 'node',
    format: 'esm',
    plugins: [watForBuild],
    // Libraries in the older module form call `require`, which a module file has not by itself.
    banner: { js: "import { createRequire as __cr } from 'node:module'; const require = __cr(import.meta.url);" },
    define: { __dirname: 'import.meta.dirname' },
    ...options,
  });
}

/** The codecs' code, which each looks for in the folder that it runs in. */
const CODEC_FILES = [
  '@cornerstonejs/codec-charls/decodewasm',
  '@cornerstonejs/codec-libjpeg-turbo-8bit/decodewasm',
  '@cornerstonejs/codec-libjpeg-turbo-8bit/wasm',
  '@cornerstonejs/codec-openjpeg/decodewasm',
];

/** Every file below a folder, as paths from the project's root with "/" on every system. */
function filesBelow(folder) {
  return readdirSync(join(root, folder), { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) =>
      join(entry.parentPath ?? entry.path, entry.name)
        .slice(root.length)
        .replaceAll('\\', '/'),
    );
}

export async function buildProgram() {
  const begun = new Date();
  const sources = filesBelow('src');
  const mainWorkers = sources.filter((file) => /\/main\/.*\.(worker|child)\.ts$/.test(file));
  const pageWorkers = sources.filter((file) => file.endsWith('.worker.ts') && !mainWorkers.includes(file));
  const pages = sources.filter((file) => /^src\/pages\/[^/.]+\.ts$/.test(file));

  rmSync(join(root, 'dist'), { recursive: true, force: true });
  mkdirSync(join(root, 'dist/pages'), { recursive: true });
  await Promise.all([
    // The commands look for the browser as the program does.
    buildForNode(['src/main/main.ts', 'src/platform/browser/findBrowser.ts', ...mainWorkers], {
      outdir: 'dist/main',
      entryNames: '[name]',
      splitting: true,
    }),
    build({
      ...shared,
      entryPoints: {
        bridgePage: 'src/bridge/pageScript.ts',
        shellPage: 'src/platform/browser/page/pageScript.ts',
        linkPage: 'src/platform/browser/page/link.ts',
        windowPage: 'src/platform/browser/page/watch.ts',
      },
      outdir: 'dist/main',
      platform: 'browser',
      format: 'iife',
      // The bridge's becomes the body of a function, where a source map would not fit.
      sourcemap: false,
    }),
    ...pages.map((page) =>
      bundlePage(page, { ...forPages, plugins: [...forPages.plugins, programsForBuild(root, sources)] }),
    ),
    build({ ...forPages, entryPoints: ['src/pages/document.css', ...pageWorkers], format: 'iife' }),
    build({ ...forPages, entryPoints: ['src/help/manual/manual.ts'], outdir: `${HELP}/manual`, format: 'iife' }),
    build({
      ...shared,
      entryPoints: ['pageLanguage', 'core', 'en', 'ka'].map((name) => `src/i18n/page/${name}.ts`),
      outdir: 'dist/pages/i18n',
      format: 'iife',
    }),
  ]);
  for (const file of CODEC_FILES.map((name) => fileURLToPath(import.meta.resolve(name))))
    cpSync(file, join(root, 'dist/main', basename(file)));
  for (const file of filesBelow('src/pages'))
    if (file.endsWith('.html')) cpSync(join(root, file), join(root, 'dist/pages', file.slice('src/pages/'.length)));
  mkdirSync(join(root, 'dist/report/ai'), { recursive: true });
  for (const file of sources.filter((name) => /^src\/report\/ai\/.*\.json$/.test(name)))
    cpSync(join(root, file), join(root, 'dist/report/ai', basename(file)));
  writeManual(join(root, HELP));
  writeIcons(join(root, 'src/kit/look'), join(root, 'dist/pages/icons'));
  await writeWordForm(join(root, 'src/pages/legal/act.html'), join(root, 'dist/pages/legal/files/act.docx'));
  cpSync(join(root, 'src/shell/main/output/whatsnew.json'), join(root, 'dist/main/whatsnew.json'));
  cpSync(join(root, 'src/export/media/pictureViewer.html'), join(root, 'dist/main/pictureViewer.html'));
  cpSync(join(root, 'icons/quillora.png'), join(root, 'dist/pages/quillora.png'));

  // Dated by the beginning, so that a file saved while the build ran counts as newer than it.
  writeFileSync(join(root, 'dist/built'), '');
  utimesSync(join(root, 'dist/built'), begun, begun);
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await buildProgram();
