/** A note that two windows changed. Paragraphs keep their places, since a heading gives meaning to those below it. */

/** The paragraphs `from` up to `to` of the text that both windows read were replaced by `paragraphs`. */
interface Edit {
  from: number;
  to: number;
  paragraphs: string[];
}

const paragraphsOf = (text: string) => text.split(/\n{2,}/).filter((part) => part.trim());

/** `was` is what the sender had read, `now` what it made of it, `current` what others saved meanwhile. */
export function mergeText(current: string, was: string, now: string): string {
  if (current === was) return now;
  const base = paragraphsOf(was);
  const theirs = editsOf(base, paragraphsOf(current));
  const own = editsOf(base, paragraphsOf(now));
  const edits = overlapping([...theirs, ...own]).map((group): Edit => {
    const from = group[0]!.from;
    const to = Math.max(...group.map((edit) => edit.to));
    // Where both changed the same place, both versions of it stay whole for the doctor to choose from.
    const [first, second] = [theirs, own].map((side) => {
      const inGroup = group.filter((edit) => side.includes(edit));
      return inGroup.length ? applied(base, inGroup, from, to) : [];
    }) as [string[], string[]];
    const same = first.join('\n\n') === second.join('\n\n');
    return { from, to, paragraphs: same ? first : [...first, ...second] };
  });
  return applied(base, edits, 0, base.length).join('\n\n');
}

function applied(base: string[], edits: Edit[], from: number, to: number): string[] {
  const result: string[] = [];
  let at = from;
  for (const edit of edits) {
    result.push(...base.slice(at, edit.from), ...edit.paragraphs);
    at = edit.to;
  }
  return [...result, ...base.slice(at, to)];
}

/** Groups the edits that concern one place, in the order of the text. */
function overlapping(edits: Edit[]): Edit[][] {
  const groups: Edit[][] = [];
  for (const edit of edits.toSorted((a, b) => a.from - b.from || a.to - b.to)) {
    const last = groups.at(-1);
    if (last?.some((earlier) => collide(earlier, edit))) last.push(edit);
    else groups.push([edit]);
  }
  return groups;
}

function collide(earlier: Edit, later: Edit): boolean {
  if (later.from < earlier.to) return true;
  if (later.from > earlier.to) return false;
  // What follows removed paragraphs directly may belong to a heading among them.
  return !earlier.paragraphs.length || later.to === earlier.from;
}

/** By the longest common subsequence; a repeated paragraph is matched as early as it can be. */
function editsOf(base: string[], changed: string[]): Edit[] {
  const common = Array.from({ length: base.length + 1 }, () => new Uint32Array(changed.length + 1));
  for (let i = base.length - 1; i >= 0; i--)
    for (let j = changed.length - 1; j >= 0; j--)
      common[i]![j] =
        base[i] === changed[j] ? common[i + 1]![j + 1]! + 1 : Math.max(common[i + 1]![j]!, common[i]![j + 1]!);
  const edits: Edit[] = [];
  for (let i = 0, j = 0; i < base.length || j < changed.length; i++, j++) {
    const [from, start] = [i, j];
    // Past their ends both lists give undefined, which ends the search.
    while (base[i] !== changed[j]) {
      if (j === changed.length || (i < base.length && common[i + 1]![j]! >= common[i]![j + 1]!)) i++;
      else j++;
    }
    if (i > from || j > start) edits.push({ from, to: i, paragraphs: changed.slice(start, j) });
  }
  return edits;
}
