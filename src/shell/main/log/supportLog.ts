import type { SupportLog } from '../program.ts';

const KEPT_LINES = 120;
const LONGEST_TEXT = 600;
const PATH_MARK = /* no-i18n */ '<путь> ';

/** A place in the program's own code. The folder that it is installed in may name the user. */
const OWN_CODE = /(?:file:\/\/|[a-z]:[\\/]|\/)[^\s'"()]*[\\/](?:dist|resources[\\/]app)(?=[\\/][\w\\/.-]+\.js:\d)/gi;

const PATH_START = [
  String.raw`file:\/\/`,
  String.raw`[A-Za-z]:(?:\\|\/(?!\/))`,
  String.raw`\\\\`,
  String.raw`\/(?:Users|home|Volumes|private|var|tmp|mnt|media)\/`,
  // Any other folder, but not the slashes of a web address or of a fraction.
  String.raw`(?<![\w:/.\\])\/(?=[^\s/])`,
].join('|');
/** In quotes a path ends with the last quote of its line: names of folders and patients may hold quotes too. */
const QUOTED_PATH = new RegExp(String.raw`(['"\`])(?:${PATH_START}).*\1`, 'g');
/** Nothing tells where a bare path ends, since names hold blanks, brackets and quotes: the rest of its line goes. */
const BARE_PATH = new RegExp(`(?:${PATH_START}).*`, 'g');

/** File names tell patients' names, so no path may reach a problem report. */
export function withoutPaths(text: string): string {
  return text
    .replace(OWN_CODE, 'app')
    .replace(QUOTED_PATH, `$1${PATH_MARK}$1`)
    .replace(BARE_PATH, PATH_MARK)
    .slice(0, LONGEST_TEXT);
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
      const time = new Date().toISOString().slice(11, 19);
      lines.push(`${time} ${kind}: ${withoutPaths(text)}`);
      if (lines.length > KEPT_LINES) lines.shift();
    },
  };
}
