// npm test: every check of the repository. With a filter (npm test -- <part of a file's name>) only the
// matching tests run.
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { ensureBuild, ensureModules, ensureTools, run } from './machine.mjs';

/** More texts without a translation than these are left to `npm run texts`. */
const MOST_TEXTS = 20;

const filter = process.argv.slice(2);

/** Runs one check; gives 1 when it failed. Its output is shown only then, whole and in one piece. */
async function check(name, work) {
  const start = performance.now();
  const { code, output } = await work;
  const seconds = ((performance.now() - start) / 1000).toFixed(1);
  console.log(`${code === 0 ? 'ok    ' : 'FAILED'} ${name} (${seconds} s)`);
  if (code !== 0) console.log(output);
  return code === 0 ? 0 : 1;
}

const step = (name, work) =>
  check(
    name,
    work.then(
      () => ({ code: 0 }),
      (error) => ({ code: 1, output: error.message }),
    ),
  );
const types = (room) =>
  check(`types, ${room}`, run(['node_modules/typescript/bin/tsc', '-p', `tsconfig.${room}.json`]));
/** Names that are exported and imported by nobody, and files that nothing leads to. */
const deadExports = () => check('dead exports', run(['node_modules/knip/bin/knip.js', '--no-progress']));
const lint = () => check('lint', run(['node_modules/@biomejs/biome/bin/biome', 'check', '--colors=off', '.']));

/** A text that is not translated yet is no fault: it is shown in Russian, and listed here. */
async function listTexts() {
  const { listUntranslated } = await import('./texts/untranslated.mjs');
  const [summary, ...texts] = listUntranslated().split('\n');
  console.log([summary, ...texts.slice(0, MOST_TEXTS)].join('\n'));
  if (texts.length > MOST_TEXTS) console.log('  … `npm run texts` lists them all.');
}

/** What the tests need; gives 1 when they can't run. */
async function prepare() {
  if (await step('build', ensureBuild())) return 1;
  return step('browser and system tools', ensureTools(['libarchive-tools', 'zenity', 'dcmtk', 'xvfb', 'xorriso']));
}

/** Runs the tests and counts them. */
async function runTests() {
  const folder = mkdtempSync(join(tmpdir(), 'quillora-test-'));
  const report = join(folder, 'report.json');
  const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${report}`];
  const { code } = await run(['node_modules/vitest/vitest.mjs', 'run', ...reporters, ...filter], { echo: true });
  try {
    const { numPassedTests, numFailedTests, testResults } = JSON.parse(readFileSync(report, 'utf8'));
    // A file that could not be loaded fails without having counted a test.
    const unloaded = testResults.filter((file) => file.status === 'failed' && !file.assertionResults.length);
    const failed = numFailedTests + unloaded.length;
    // Errors outside any test fail the run as well.
    return { passed: numPassedTests, failed: code === 0 ? failed : Math.max(failed, 1) };
  } catch (error) {
    console.error(`The test run left no result: ${error.message}`);
    return { passed: 0, failed: 1 };
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

ensureModules();
const ready = prepare();
const checks = filter.length
  ? [ready]
  : [ready, types('main'), types('pages'), types('tests'), lint(), deadExports(), step('texts', listTexts())];
const broken = (await Promise.all(checks)).filter(Boolean).length;
const tests = (await ready) ? { passed: 0, failed: 0 } : await runTests();

console.log(`${tests.passed} passed, ${tests.failed + broken} failed`);
process.exitCode = tests.failed + broken ? 1 : 0;
