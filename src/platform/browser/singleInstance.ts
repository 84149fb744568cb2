import { createHash } from 'node:crypto';
import { access, chmod, constants, mkdir, rmdir, stat, unlink } from 'node:fs/promises';
import { connect, createServer, type Server } from 'node:net';
import { tmpdir, userInfo } from 'node:os';
import { join } from 'node:path';

/** A copy that runs answers at once, however busy it is with pictures. */
const ANSWER_MS = 3000;

/** Longer than any start needs to find its place. */
const CLAIM_MS = 10_000;

/** Arguments are paths; no command line is longer. */
const LONGEST_MESSAGE = 4_000_000;

/**
 * Listens for later starts of this user's program. Gives null when another copy does so already; that one has then
 * received this start's arguments.
 */
export async function claimSingleInstance(
  userData: string,
  args: string[],
  onSecondStart: (args: string[]) => void,
): Promise<Server | null> {
  const address = await meetingPlace(userData);
  const until = performance.now() + CLAIM_MS;
  do {
    const server = await listen(address, onSecondStart);
    if (server) return server;
    if (await handOver(address, args)) return null;
    if (process.platform !== 'win32') await clearAway(address);
  } while (performance.now() < until);
  throw new Error('Another copy of the program holds its place but does not answer');
}

/**
 * Removes the socket that a crashed copy left behind. Only one of several starts at once may do so, and it looks once
 * more before: another may have cleared and taken the place by now. The others wait a moment.
 */
async function clearAway(address: string): Promise<void> {
  const lock = `${address}.lock`;
  try {
    await mkdir(lock);
  } catch {
    const { mtimeMs } = await stat(lock).catch(() => ({ mtimeMs: Date.now() }));
    // Also one of a time to come: the clock may have been set back.
    if (Math.abs(Date.now() - mtimeMs) > CLAIM_MS) await rmdir(lock).catch(() => {});
    await pause(30);
    return;
  }
  try {
    // A socket exists a moment before it answers.
    await pause(100);
    if (!(await isAlive(address))) await unlink(address).catch(() => {});
  } finally {
    await rmdir(lock);
  }
}

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** Whether somebody answers at a socket. */
export function isAlive(address: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address, () => {
      resolve(true);
      socket.destroy();
    });
    socket.on('error', () => resolve(false));
  });
}

/** In a folder that only this user can enter: whoever can write there may open files in the program. */
async function meetingPlace(userData: string): Promise<string> {
  const name = createHash('sha256').update(userData).digest('hex').slice(0, 16);
  if (process.platform === 'win32') return `\\\\.\\pipe\\quillora-${userInfo().username}-${name}`;
  // The path of a socket may have 100 characters only, which a user-data folder can exceed.
  const socket = join(userData, 'running');
  if (Buffer.byteLength(socket) < 100 && (await takesFiles(userData))) return socket;
  const folder = join(tmpdir(), `quillora-${process.getuid!()}`);
  await mkdir(folder, { recursive: true, mode: 0o700 });
  await chmod(folder, 0o700);
  return join(folder, name);
}

/** The program also starts where its folder can only be read. */
const takesFiles = (folder: string) =>
  mkdir(folder, { recursive: true })
    .then(() => access(folder, constants.W_OK))
    .then(
      () => true,
      () => false,
    );

function listen(address: string, onSecondStart: (args: string[]) => void): Promise<Server | null> {
  return new Promise((resolve, reject) => {
    const server = createServer((socket) => {
      let text = '';
      socket.setEncoding('utf8');
      socket.on('error', () => {});
      socket.on('data', (part: string) => {
        text += part;
        if (text.length > LONGEST_MESSAGE) socket.destroy();
        if (!text.endsWith('\n')) return;
        socket.end('taken\n');
        const args = readArguments(text);
        if (args) onSecondStart(args);
      });
    });
    server.on('error', (error: NodeJS.ErrnoException) => (error.code === 'EADDRINUSE' ? resolve(null) : reject(error)));
    server.listen(address, () => resolve(server));
  });
}

function readArguments(text: string): string[] | null {
  try {
    const args: unknown = JSON.parse(text);
    return Array.isArray(args) && args.every((arg) => typeof arg === 'string') ? args : null;
  } catch {
    return null;
  }
}

/** False when nobody took the arguments. */
function handOver(address: string, args: string[]): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address, () => socket.write(`${JSON.stringify(args)}\n`));
    socket.setTimeout(ANSWER_MS, () => socket.destroy());
    socket.on('data', () => {
      resolve(true);
      socket.destroy();
    });
    socket.on('error', () => {});
    socket.on('close', () => resolve(false));
  });
}
