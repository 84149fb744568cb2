// npm test: every check of the repository. With a filter (npm test -- <part of a file's name>) only the
// matching tests run.
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { ensureBuild, ensureModules, ensureTools, Missing, run } from './machine.mjs';

const filter = process.argv.slice(2);
try {
  ensureModules();
  ensureTools(['chromium', 'libarchive-tools', 'zenity', 'dcmtk', 'xvfb']);
} catch (error) {
  if (!(error instanceof Missing)) throw error;
  console.error(error.message);
  process.exit(1);
}

/** Runs one check; gives 1 when it failed. Its output is shown only then, whole and in one piece. */
async function check(name, work) {
  const start = performance.now();
  const { code, output } = await work;
  const seconds = ((performance.now() - start) / 1000).toFixed(1);
  console.log(`${code === 0 ? 'ok    ' : 'FAILED'} ${name} (${seconds} s)`);
  if (code !== 0) console.log(output);
  return code === 0 ? 0 : 1;
}

const types = (room) =>
  check(`types, ${room}`, run(['node_modules/typescript/bin/tsc', '-p', `tsconfig.${room}.json`]));
const build = check(
  'build',
  ensureBuild().then(
    () => ({ code: 0 }),
    (error) => ({ code: 1, output: error.message }),
  ),
);
const checks = filter.length
  ? [build]
  : [
      build,
      types('main'),
      types('pages'),
      types('tests'),
      check('lint', run(['node_modules/@biomejs/biome/bin/biome', 'check', '--colors=off', '.'])),
    ];
let failed = (await Promise.all(checks)).reduce((sum, count) => sum + count, 0);
let passed = 0;

if (await build) console.log('The tests need the build and did not run.');
else {
  const folder = mkdtempSync(join(tmpdir(), 'quillora-test-'));
  const report = join(folder, 'report.json');
  const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${report}`];
  const { code } = await run(['node_modules/vitest/vitest.mjs', 'run', ...reporters, ...filter], { echo: true });
  let broken = 0;
  try {
    const result = JSON.parse(readFileSync(report, 'utf8'));
    passed = result.numPassedTests;
    // A file that could not be loaded fails without having counted a test.
    const unloaded = result.testResults.filter((file) => file.status === 'failed' && !file.assertionResults.length);
    broken = result.numFailedTests + unloaded.length;
  } catch (error) {
    console.error(`The test run left no result: ${error.message}`);
  }
  // Errors outside any test fail the run as well.
  failed += code === 0 ? broken : Math.max(broken, 1);
  rmSync(folder, { recursive: true, force: true });
}

console.log(`${passed} passed, ${failed} failed`);
process.exitCode = failed ? 1 : 0;
