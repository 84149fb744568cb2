/** The lines of an analysis program's result within a text that the doctor may have worked on. */

const linesOf = (text: string): string[] =>
  text
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean);

/** Shorter beginnings don't tell whose line it is. */
const LEAST_HEAD = 5;
const NUMBER = /\d+(?:,\d+)?/g;

/** What stands before a line's first number tells it from the others, whatever its numbers have become. */
function byHead(text: string): Map<string, string> {
  const lines = new Map<string, string>();
  for (const line of linesOf(text)) {
    const [head] = /^\D*/.exec(line)!;
    let key = head;
    while (lines.has(key)) key += '+';
    lines.set(key, line);
  }
  return lines;
}

/** The place of a line; without its full stop, where the doctor went on with it. */
function placeOf(text: string, line: string): [start: number, end: number] | undefined {
  const core = line.replace(/\.$/, '');
  const start = text.indexOf(core);
  if (start < 0) return undefined;
  return [start, start + (text.startsWith(line, start) ? line : core).length];
}

const replaced = (text: string, [start, end]: [number, number], by: string) =>
  text.slice(0, start) + by + text.slice(end);

/** The doctor's words in a line stay, and its numbers are corrected where they still stand in their order. */
function withNewNumbers(text: string, was: string, now: string): string | undefined {
  const [head] = /^\D*/.exec(was)!;
  const start = head.length < LEAST_HEAD ? -1 : text.indexOf(head);
  if (start < 0) return undefined;
  const end = text.indexOf('\n', start);
  const numbersIn = (line: string): string[] => line.match(NUMBER) ?? [];
  const [before, after] = [numbersIn(was), numbersIn(now)];
  const place: [number, number] = [start, end < 0 ? text.length : end];
  if (before.length !== after.length) return replaced(text, place, now);
  let next = 0;
  const line = text.slice(...place).replace(NUMBER, (number) => {
    const at = before.indexOf(number, next);
    if (at < 0) return number;
    next = at + 1;
    return after[at]!;
  });
  return replaced(text, place, line);
}

/** The text with a newer result in place of an earlier one; undefined when nothing of that is left. */
export function withNewResult(text: string, earlier: string, result: string): string | undefined {
  if (text.includes(earlier)) return text.replace(earlier, () => result);
  const [before, after] = [byHead(earlier), byHead(result)];
  let updated = text;
  let last = '';
  for (const [head, line] of after) {
    const was = before.get(head);
    const place = was === undefined ? undefined : placeOf(updated, was);
    const now =
      was === undefined
        ? last && updated.replace(last, () => `${last}\n${line}`)
        : place
          ? replaced(updated, place, updated.slice(...place).endsWith('.') ? line : line.replace(/\.$/, ''))
          : withNewNumbers(updated, was, line);
    // What the doctor took out stays out.
    if (!now) continue;
    updated = now;
    if (updated.includes(line)) last = line;
  }
  for (const [head, line] of before) if (!after.has(head)) updated = withoutLine(updated, line) ?? updated;
  return updated === text && !last ? undefined : updated;
}

function withoutLine(text: string, line: string): string | undefined {
  const place = placeOf(text, line);
  return place && replaced(text, place, '').replace(/\n[ .]*\n/, '\n');
}

/** The text without a result; undefined when nothing of that stands in it. */
export function withoutResult(text: string, result: string): string | undefined {
  let rest: string | undefined;
  for (const line of linesOf(result)) rest = withoutLine(rest ?? text, line) ?? rest;
  return rest;
}
