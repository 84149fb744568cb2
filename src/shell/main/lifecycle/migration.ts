import { copyFile, mkdir, readdir, readFile, rename, rm, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { onceFree } from '../files/busyFiles.ts';
import { writeWhole } from '../files/wholeFile.ts';
import { describe } from '../log/supportLog.ts';
import type { Program } from '../program.ts';

/** User-data folders of the program's earlier names; what the first one has, the second is not asked for. */
const EARLIER_NAMES = ['Kvt', 'Ostrevin'];
/** The notes are many files, and each is carried over by itself. */
const NOTES = 'annotations';
const ITEMS = ['database.json', 'dicom-receiver.json', 'pacs-nodes.json', NOTES];

/** Present once everything was carried over; holds the time. */
const DONE = '.from-old-name';
/** While something is still to be carried over: the items, each with the earlier folder that has it. */
const PLAN = '.from-old-name.plan';

const exists = (path: string) =>
  stat(path).then(
    () => true,
    () => false,
  );

/**
 * Carries settings, study index and notes of the program's earlier names over, once. What could not be copied is
 * tried again at the next start; nothing here may keep the program from starting.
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
    if (await exists(join(userData, item))) continue;
    for (const earlier of EARLIER_NAMES) {
      if (!(await exists(join(appData, earlier, item)))) continue;
      plan.push([item, earlier]);
      break;
    }
  }
  return plan;
}

async function carryOver(from: string, to: string, item: string, failed: (error: unknown) => void): Promise<void> {
  if (item !== NOTES) return copyWhole(join(from, item), join(to, item));
  for (const name of await readdir(join(from, NOTES), { recursive: true }))
    await copyWhole(join(from, NOTES, name), join(to, NOTES, name)).catch(failed);
}

/** Copies a file beside its target and renames it, so that nothing half copied ever counts as present. */
async function copyWhole(file: string, target: string): Promise<void> {
  if ((await exists(target)) || (await stat(file)).isDirectory()) return;
  const beside = `${target}.part`;
  await mkdir(dirname(target), { recursive: true });
  await copyFile(file, beside);
  await onceFree(() => rename(beside, target));
}
