/*
 * Carries files over between real folders below a temporary appData, where quillora is the present
 * user-data folder and Kvt and Ostrevin are the earlier ones. Each test writes a starting state,
 * runs the migration once or twice as successive starts would, and reads what arrived, the marker
 * and plan files, and the log.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { FakePlatform } from '../../../../test/fakePlatform.ts';
import { createSupportLog } from '../log/supportLog.ts';
import type { Program } from '../program.ts';
import { migrateFromEarlierNames } from './migration.ts';

let appData: string;
let program: Program;

beforeEach(() => {
  // If it were set, the migration would return before doing anything.
  vi.stubEnv('OSTV_USERDATA', undefined);
  const root = mkdtempSync(join(tmpdir(), 'migration-'));
  onTestFinished(() => {
    vi.unstubAllEnvs();
    rmSync(root, { recursive: true });
  });
  // The migration reads nothing of the program but its platform and log.
  program = { platform: new FakePlatform({ root }), log: createSupportLog() } as unknown as Program;
  appData = program.platform.paths.appData;
});

function write(files: Record<string, string>): void {
  for (const [name, content] of Object.entries(files)) {
    mkdirSync(dirname(join(appData, name)), { recursive: true });
    writeFileSync(join(appData, name), content);
  }
}
/**
 * Null stands for an absent file, so that absence can be compared like content.
 */
const read = (name: string) =>
  existsSync(join(appData, 'quillora', name)) ? readFileSync(join(appData, 'quillora', name), 'utf8') : null;

test('what is absent comes from the earlier names, the first one first, and only once', async () => {
  // Covers three cases: database.json is in both earlier folders, pacs-nodes.json only in the
  // second, and dicom-receiver.json is already there under the present name.
  write({
    'Kvt/database.json': 'kvt',
    'Kvt/annotations/1/a.json': 'note',
    'Kvt/dicom-receiver.json': 'kvt',
    'Ostrevin/database.json': 'ostrevin',
    'Ostrevin/pacs-nodes.json': 'ostrevin',
    'quillora/dicom-receiver.json': 'own',
  });
  await migrateFromEarlierNames(program);
  expect(['database.json', 'pacs-nodes.json', 'dicom-receiver.json', 'annotations/1/a.json'].map(read)).toEqual([
    'kvt',
    'ostrevin',
    'own',
    'note',
  ]);
  expect(read('.from-old-name')).toMatch(/^\d{4}-\d\d-\d\dT[\d:.]+Z$/);

  // Kvt still has this file, so it would come back if the marker did not stop the second run.
  rmSync(join(appData, 'quillora/database.json'));
  await migrateFromEarlierNames(program);
  expect(read('database.json')).toBeNull();
});

test('notes that could not all be copied are completed at the next start, beside those made since', async () => {
  write({ 'Kvt/annotations/a.json': 'earlier a', 'Kvt/annotations/c.json': 'c' });
  const unreadable = join(appData, 'Kvt/annotations/b.json');
  // A link to nowhere is listed with the folder, but stat fails on it. That one note is logged,
  // and the others are still copied.
  symlinkSync('/nowhere', unreadable);

  await migrateFromEarlierNames(program);
  expect(['annotations/a.json', 'annotations/b.json', 'annotations/c.json'].map(read)).toEqual([
    'earlier a',
    null,
    'c',
  ]);
  // Without the marker the next start tries again.
  expect(read('.from-old-name')).toBeNull();
  expect(program.log.lines).toHaveLength(1);

  write({ 'quillora/annotations/a.json': 'new a' });
  // The link has to go first, or writing would follow it to its missing target.
  rmSync(unreadable);
  write({ 'Kvt/annotations/b.json': 'earlier b' });
  // The annotations folder exists by now, so a new plan would pass it over; the stored plan still
  // names it. Notes that are present are skipped, which keeps 'new a'.
  await migrateFromEarlierNames(program);
  expect(['annotations/a.json', 'annotations/b.json', 'annotations/c.json'].map(read)).toEqual([
    'new a',
    'earlier b',
    'c',
  ]);
  expect(read('.from-old-name')).not.toBeNull();
  expect(read('.from-old-name.plan')).toBeNull();
});

test('a user-data folder that cannot be written does not stop the start', async () => {
  // A file stands where the folder should be, so mkdir fails and the error ends in the log.
  write({ 'Kvt/database.json': 'kvt', quillora: 'a file in the place of the folder' });
  await migrateFromEarlierNames(program);
  expect(program.log.lines).toHaveLength(1);
});

test('a test run in a folder of its own carries nothing over', async () => {
  // The folder need not exist: it is enough that the variable is set.
  vi.stubEnv('OSTV_USERDATA', '/anywhere');
  write({ 'Kvt/database.json': 'kvt' });
  await migrateFromEarlierNames(program);
  expect([read('database.json'), read('.from-old-name')]).toEqual([null, null]);
});
