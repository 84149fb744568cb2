import { cp, mkdir, readdir, readFile, rename, rm, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { describe } from '../../services/main/supportLog.ts';
import type { Program } from './program.ts';
import { writeWhole } from './wholeFile.ts';

/** User-data folders of the program's earlier names; what the first one has, the second is not asked for. */
const EARLIER_NAMES = ['Kvt', 'Ostrevin'];
/** The notes are many files, and each is carried over by itself. */
const NOTES = 'annotations';
/** Where the browser keeps what pages store. It is one whole: files of two storages must never mix. */
const PAGE_STORAGE = 'browser/Default/Local Storage';
const ITEMS = ['database.json', 'dicom-receiver.json', 'pacs-nodes.json', NOTES, PAGE_STORAGE];

/** Present once everything was carried over; holds the time. */
const DONE = '.from-old-name';
/** While something is still to be carried over: the items, each with the earlier folder that has it. */
const PLAN = '.from-old-name.plan';

const exists = (path: string) =>
  stat(path).then(
    () => true,
    () => false,
  );

/** The browser makes the folder of an empty storage too. */
const has = (folder: string, item: string) =>
  exists(item === PAGE_STORAGE ? join(folder, item, 'leveldb/CURRENT') : join(folder, item));

/**
 * Carries settings, study index, notes and page storage of the program's earlier names over, once. What could
 * not be copied is tried again at the next start; nothing here may keep the program from starting.
 */
export async function migrateFromEarlierNames(program: Program): Promise<void> {
  const { userData, appData } = program.platform.paths;
  if (process.env.OSTV_USERDATA || (await exists(join(userData, DONE)))) return;
  let complete = true;
  const failed = (error: unknown) => {
    complete = false;
    program.log.record('main', describe(error));
  };
  try {
    await mkdir(userData, { recursive: true });
    const plan = (await readPlan(userData)) ?? (await makePlan(userData, appData));
    // Kept before the first copy: later nobody could tell half the earlier notes from notes made since.
    if (plan.length > 0) await writeWhole(join(userData, PLAN), JSON.stringify(plan));
    for (const [item, earlier] of plan) await carryOver(join(appData, earlier), userData, item, failed).catch(failed);
    if (!complete) return;
    await writeWhole(join(userData, DONE), new Date().toISOString());
    await rm(join(userData, PLAN), { force: true });
  } catch (error) {
    failed(error);
  }
}

type Plan = [item: string, earlier: string][];

async function readPlan(userData: string): Promise<Plan | null> {
  const text = await readFile(join(userData, PLAN), 'utf8').catch(() => null);
  return text === null ? null : (JSON.parse(text) as Plan);
}

async function makePlan(userData: string, appData: string): Promise<Plan> {
  const plan: Plan = [];
  for (const item of ITEMS) {
    if (await has(userData, item)) continue;
    for (const earlier of EARLIER_NAMES) {
      if (!(await has(join(appData, earlier), item))) continue;
      plan.push([item, earlier]);
      break;
    }
  }
  return plan;
}

async function carryOver(from: string, to: string, item: string, failed: (error: unknown) => void): Promise<void> {
  if (item !== NOTES) return copyWhole(from, to, item);
  for (const entry of await readdir(join(from, NOTES), { recursive: true, withFileTypes: true })) {
    const file = join(entry.parentPath, entry.name).slice(from.length + 1);
    if (!entry.isDirectory()) await copyWhole(from, to, file).catch(failed);
  }
}

/** Copies beside the target and renames, so that nothing half copied ever counts as present. */
async function copyWhole(from: string, to: string, item: string): Promise<void> {
  if (await has(to, item)) return;
  const target = join(to, item);
  const beside = `${target}.part`;
  await mkdir(dirname(target), { recursive: true });
  await rm(beside, { recursive: true, force: true });
  await cp(join(from, item), beside, { recursive: true, dereference: true });
  await rm(target, { recursive: true, force: true });
  await rename(beside, target);
}
