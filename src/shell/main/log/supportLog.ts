import type { SupportLog } from '../program.ts';

const KEPT_LINES = 120;

const PATH_START = String.raw`(?:file:\/\/\/?|[A-Za-z]:[\\/]|\\\\|\/)(?=[^\s/])`;
/** In quotes a path ends with the last quote of its line: names of folders and patients may hold quotes too. */
const QUOTED_PATH = new RegExp(String.raw`(['"\`])${PATH_START}.*\1`, 'g');
/** A bare path may hold blanks, so everything up to a bracket or the line's end goes, but for a code position. */
const BARE_PATH = new RegExp(
  String.raw`(?<![\w:/.\\])${PATH_START}[^\n"'<>|()]*?(?=(?::\d+){0,2}(?:["'<>|()]|$))`,
  'gm',
);

/** File names tell patients' names, so no path may reach a problem report. */
export function withoutPaths(text: string): string {
  return text.replace(QUOTED_PATH, '$1…$1').replace(BARE_PATH, '…');
}

/** An error as the log keeps it: with its way through the program when it has one. */
export function describe(error: unknown): string {
  return error instanceof Error ? (error.stack ?? error.message) : String(error);
}

export function createSupportLog(): SupportLog {
  const lines: string[] = [];
  return {
    lines,
    record(kind, text) {
      const time = new Date().toTimeString().slice(0, 8);
      lines.push(`${time} ${kind}: ${withoutPaths(text)}`);
      if (lines.length > KEPT_LINES) lines.shift();
    },
  };
}
