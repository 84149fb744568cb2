/** What became of the files that are being copied, by the study folders that they belong to. */
import { dirname, sep } from 'node:path';
import type { CopyOutcome, FileHeader } from '../../../base/records/studyFiles.ts';
import { forgetAwaited } from '../files/awaited.ts';
import { isInside } from '../files/places.ts';
import type { WrittenFiles } from '../tellRenewed.ts';
import type { Expected } from './lookAhead.ts';

/** A study folder that some of the files belong to. */
export interface Target {
  studyUid: string;
  /** How many of the files were copied there, or were there. */
  present: number;
  /** What was copied there and is not in the index yet. */
  copied: FileHeader[];
  written: WrittenFiles;
  isListed: boolean;
}

export function createTargets(expected: Map<string, Expected>) {
  const targets = new Map<string, Target>();
  const foreseen = new Set([...expected.values()].map(({ folder }) => folder));
  /** Study folders that lack images of which it is known which ones they are. */
  const short = new Set<string>();
  const losses = createLosses();

  function targetOf({ studyUid, folder }: Pick<Expected, 'studyUid' | 'folder'>): Target {
    const known = targets.get(folder);
    if (known) return known;
    // What an earlier copy noted says nothing of this one.
    if (!foreseen.has(folder)) void forgetAwaited(folder);
    const target = { studyUid, present: 0, copied: [], written: { files: [], renewed: [] }, isListed: false };
    targets.set(folder, target);
    return target;
  }

  return {
    all: targets as ReadonlyMap<string, Target>,
    note(file: string, outcome: CopyOutcome): void {
      const study = expected.get(file);
      if (outcome.result === 'failed' && study) {
        short.add(study.folder);
        targetOf(study);
        return;
      }
      losses.note(file, outcome);
      if (!('folder' in outcome)) return;
      const target = targetOf(outcome);
      target.present += 1;
      if (outcome.result !== 'copied') return;
      target.copied.push(outcome.stored);
      target.written.files.push(outcome.stored.file);
      if (outcome.isRenewed) target.written.renewed.push(outcome.stored.file);
    },
    /** Nobody knows which images are missing. */
    lostUnknown: losses.concern,
    isWhole: (folder: string) => !short.has(folder) && !losses.concern(folder),
  };
}

/** Which study folders lack an image, so that nobody takes the studies for complete later. */
function createLosses() {
  const incomplete = new Set<string>();
  /** The study folders that the images beside a file went to: one that can't be read would have gone there, too. */
  const beside = new Map<string, Set<string>>();
  const unread = new Set<string>();
  /** Above folders that can't be read, which may hold images of whatever lies around them. */
  const closed: string[] = [];
  const isAround = (place: string, folder: string) =>
    [...beside].some(([other, folders]) => folders.has(folder) && (other === place || isInside(other, place)));
  return {
    note(file: string, outcome: CopyOutcome): void {
      const place = dirname(file);
      if ('folder' in outcome) beside.set(place, (beside.get(place) ?? new Set()).add(outcome.folder));
      else if (outcome.result !== 'failed') return;
      else if (outcome.missingIn) incomplete.add(outcome.missingIn);
      else if (file.endsWith(sep)) closed.push(place);
      else unread.add(place);
    },
    concern: (folder: string) =>
      incomplete.has(folder) ||
      [...unread].some((place) => beside.get(place)?.has(folder)) ||
      closed.some((place) => isAround(place, folder)),
  };
}
