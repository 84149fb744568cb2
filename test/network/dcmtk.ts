/** DCMTK's tools as peers: other people's code judges what we put on the wire. */
import { execFile, spawn, spawnSync } from 'node:child_process';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, onTestFinished, vi } from 'vitest';
import { testFolder } from '../programRig.ts';
import { freePort } from './freePort.ts';

/** Without it every image waits for a delayed acknowledgement. */
const env = { ...process.env, TCP_NODELAY: '1' };

/** Runs a client against a port on loopback. */
export function scu(tool: string, port: number, options: string[] = [], files: string[] = []) {
  return new Promise<{ ok: boolean; output: string }>((resolve) => {
    const args = [...options, '127.0.0.1', String(port), ...files];
    execFile(tool, args, { env, maxBuffer: 2 ** 26 }, (error, stdout, stderr) =>
      resolve({ ok: !error, output: stdout + stderr }),
    );
  });
}

const canConfine = () => spawnSync('unshare', ['-rn', 'ip', 'link', 'set', 'lo', 'up']).status === 0;

/** Where the system allows no namespaces, the server runs in the open for the seconds of its test. */
async function startServer(command: string[], port: number, backPort = 0): Promise<void> {
  const sockets = testFolder();
  const script = fileURLToPath(new URL('confined.mjs', import.meta.url));
  const confining = [process.execPath, script, join(sockets, 'in'), join(sockets, 'out'), `${port}`, `${backPort}`];
  const [file, ...args] = canConfine() ? [...confining, ...command] : command;
  const server = spawn(file!, args, { env, stdio: 'ignore' });
  onTestFinished(() => void server.kill());
  await vi.waitFor(async () => expect((await scu('echoscu', port, ['-aec', 'PACS'])).ok).toBe(true));
}

/** Keeps what it gets bit for bit in its folder. */
export async function startStorescp(...options: string[]): Promise<{ port: number; folder: string }> {
  const [port, folder] = [await freePort(), testFolder()];
  await startServer(['storescp', '--bit-preserving', '-od', folder, ...options, `${port}`], port);
  return { port, folder };
}

/** An empty archive with the AE title PACS, which knows QUILLORA at our receiver's port. */
export async function startDcmqrscp(receiverPort: number): Promise<number> {
  const [port, folder] = [await freePort(), testFolder()];
  mkdirSync(join(folder, 'db'));
  const config = [
    `NetworkTCPPort = ${port}\nMaxPDUSize = 16384\nMaxAssociations = 16`,
    `HostTable BEGIN\nus = (QUILLORA, 127.0.0.1, ${receiverPort})\nHostTable END`,
    'VendorTable BEGIN\nVendorTable END',
    `AETable BEGIN\nPACS ${join(folder, 'db')} RW (100, 256mb) ANY\nAETable END\n`,
  ];
  writeFileSync(join(folder, 'config'), config.join('\n'));
  await startServer(['dcmqrscp', '-c', join(folder, 'config')], port, receiverPort);
  return port;
}

/** A file without its own head. */
export function dataSetOf(file: string | Uint8Array): Buffer {
  const bytes = typeof file === 'string' ? readFileSync(file) : Buffer.from(file);
  return bytes.subarray(144 + bytes.readUInt32LE(140));
}
