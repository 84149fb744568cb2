/** What becomes of one element. */
import type { Node } from './elementTree.ts';
import * as table from './tables.ts';

/** `inspect` is for values that can't be rewritten: they go when they name the patient, and else stay. */
export type Action = 'drop' | 'empty' | 'uid' | 'seq' | 'scrub' | 'inspect' | 'keep';

export interface Profile {
  keepPrivate: boolean;
  strict: boolean;
}

/** Curves and overlays, which may carry text. */
const isDrawnOver = (group: number) => (group >= 0x5000 && group <= 0x501e) || (group >= 0x6000 && group <= 0x601e);

function isRemoved({ tag, group }: Node, depth: number, { keepPrivate, strict }: Profile): boolean {
  // A group's length would be wrong afterwards.
  if (tag.endsWith('0000') || group === 0xfffe || group <= 0x0002) return true;
  if (group % 2) return !(keepPrivate && table.KEEP_PRIVATE.has(group));
  if (isDrawnOver(group) || table.REMOVE.has(tag) || table.AROUND_REFERENCES.has(tag) || table.DROP_GROUPS.has(group))
    return true;
  if (group === 0x0010 && (depth > 0 || !table.KEEP_0010.has(tag))) return true;
  if (group === 0x0040 && !table.KEEP_0040.has(tag)) return true;
  return (
    strict && (table.STRICT_REMOVE.has(tag) || (table.STRICT_GROUPS.has(group) && !table.STRICT_KEEP_0010.has(tag)))
  );
}

/** `depth` is 0 for the file's own data set. */
export function action(node: Node, depth: number, profile: Profile): Action {
  const { tag, group, vr } = node;
  if (isRemoved(node, depth, profile)) return 'drop';
  if (node.items) return 'seq';
  // A picture inside a sequence.
  if (node.delimited && depth > 0) return 'drop';
  if (vr === 'PN' || table.EMPTY.has(tag)) return depth ? 'drop' : 'empty';
  if (vr === 'UI' || table.UID_TAGS.has(tag)) return table.CLASS_UIDS.has(tag) ? 'keep' : 'uid';
  const isPrivate = group % 2 === 1;
  // A private block is found by its creator's name, letter for letter.
  if (isPrivate && tag.slice(5, 7) === '00') return 'keep';
  if (table.TEXT_VR.has(vr)) return 'scrub';
  return vr === 'UN' || (isPrivate && !table.NUMBER_VR.has(vr)) ? 'inspect' : 'keep';
}
