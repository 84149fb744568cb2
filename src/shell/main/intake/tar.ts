import { spawn } from 'node:child_process';
import { chmod, lstat, open, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { ArchiveError } from './archiveError.ts';

const TIME_LIMIT_MS = 15 * 60_000;
const OUTPUT_LIMIT = 512 * 1024;

/**
 * How the extractor says that it needs a pass phrase. Its messages follow the name of an entry and a colon, so
 * these are whole beginnings of messages: a file may well be called "password".
 */
const WANTS_PASSWORD =
  /(?:^|: )(?:Enter passphrase|Couldn't read passphrase|Passphrase required|Incorrect passphrase|Too many incorrect passphrases|The [a-z ]+ is encrypted|RAR encryption support|Crypto codec not supported|Encryption is not supported)/m;

/**
 * The archive is sound, but the tool was built without what packed it, or can't write its names: Windows' own lacks some
 * packers and knows only the letters of one old character set.
 */
const CANNOT =
  /(?:^|: )(?:[\w-]+ codec is unsupported|[\w-]+ compression not supported on this platform|Unsupported (?:ZIP )?compression method|Compression method not supported|Can't (?:initialize filter; unable to run|launch external) program|(?:Pathname|Linkname) can(?:'t|not) be converted|Archive entry has empty or unreadable filename)/m;

/** As the systems word it; names of entries stand before the colon. */
const NO_ROOM = /: (?:No space left on device|Disk quota exceeded)$/m;

function extractor(system: string): string {
  if (system === 'win32') return join(process.env.SystemRoot || 'C:\\Windows', 'System32', 'tar.exe');
  return system === 'darwin' ? '/usr/bin/tar' : 'bsdtar';
}

/**
 * Unpacks any archive but a ZIP with the system's own tool into an existing folder. Windows' tool understands on its
 * command line only the letters of one old character set, so there the archive is handed over open.
 */
export async function extractStudyArchive(
  system: string,
  archive: string,
  folder: string,
  signal?: AbortSignal,
): Promise<void> {
  const opened = system === 'win32' ? await open(archive) : null;
  try {
    await runExtractor(system, opened ? '-' : archive, folder, opened?.fd ?? 'ignore', signal);
  } finally {
    await opened?.close();
  }
  await checkTree(folder);
}

function runExtractor(
  system: string,
  archive: string,
  folder: string,
  input: number | 'ignore',
  signal?: AbortSignal,
): Promise<void> {
  return new Promise((resolve, reject) => {
    const tool = spawn(extractor(system), ['--no-same-owner', '--no-same-permissions', '-xkf', archive], {
      cwd: folder,
      // English messages, but names in any alphabet: in the plain C language the tool refuses Cyrillic ones.
      env: { ...process.env, LC_ALL: system === 'darwin' ? 'en_US.UTF-8' : 'C.UTF-8' },
      stdio: [input, 'ignore', 'pipe'],
      // A session without a terminal, or the tool would ask there for a pass phrase and wait.
      detached: system !== 'win32',
      windowsHide: true,
      timeout: TIME_LIMIT_MS,
      killSignal: 'SIGKILL',
    });
    const stop = () => tool.kill('SIGKILL');
    signal?.addEventListener('abort', stop);
    if (signal?.aborted) stop();
    let said = '';
    tool.stderr!.setEncoding('utf8').on('data', (text: string) => {
      said += text;
      if (said.length > OUTPUT_LIMIT) tool.kill('SIGKILL');
    });
    tool.on('error', (error: NodeJS.ErrnoException) =>
      reject(error.code === 'ENOENT' ? new ArchiveError('extractor missing') : error),
    );
    tool.on('close', (code) => {
      signal?.removeEventListener('abort', stop);
      if (signal?.aborted) reject(new ArchiveError('stopped'));
      else if (code === 0) resolve();
      else if (WANTS_PASSWORD.test(said)) reject(new ArchiveError('password'));
      else if (NO_ROOM.test(said)) reject(new ArchiveError('no room'));
      else if (CANNOT.test(said)) reject(new ArchiveError('extractor missing'));
      else reject(new ArchiveError('failed', said.slice(0, 1000) || 'the extractor was stopped'));
    });
  });
}

/** Only folders and plain files may come out of an archive: a link could lead a reader anywhere. */
async function checkTree(folder: string): Promise<void> {
  for (const name of await readdir(folder)) {
    const path = join(folder, name);
    const found = await lstat(path);
    if (found.isDirectory()) {
      // Archives of discs hold read-only folders, which could be neither read through nor removed later.
      if ((found.mode & 0o700) !== 0o700) await chmod(path, 0o755);
      await checkTree(path);
    } else if (!found.isFile() || found.nlink > 1) throw new ArchiveError('unsafe entry');
    else if ((found.mode & 0o400) === 0) await chmod(path, 0o644);
  }
}
