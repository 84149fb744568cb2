import { mkdir, readFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import type { PacsNode } from '../../../base/records/network.ts';
import { createQueue, setAside, writeWhole } from '../../../shell/main/files/wholeFile.ts';

/** The PACS nodes of this user, in the order in which the doctor sees them. */
export interface PacsNodes {
  load(): Promise<PacsNode[]>;
  byId(id: unknown): Promise<PacsNode | undefined>;
  /** Reads the list, lets `edit` make the new one and writes it; one change after another. */
  change(edit: (nodes: PacsNode[]) => PacsNode[]): Promise<PacsNode[]>;
}

/** A node in its stored form; null when it has no AE title or no address. */
export function sanitizeNode(record: unknown): PacsNode | null {
  if (typeof record !== 'object' || record === null) return null;
  const fields = record as Record<string, unknown>;
  const text = (value: unknown, length: number) =>
    String(value ?? '')
      .trim()
      .slice(0, length);
  const aeTitle = text(fields.aeTitle, 16)
    .toUpperCase()
    .replace(/[^A-Z0-9_ -]/g, '');
  const host = text(fields.host, 255).replace(/[^A-Za-z0-9.:_-]/g, '');
  if (!aeTitle || !host) return null;
  const port = Math.round(Number(fields.port));
  return {
    id: text(fields.id, 40) || `n${Date.now()}`,
    name: text(fields.name, 60) || aeTitle,
    aeTitle,
    retrieveMethod: fields.retrieveMethod === 'C-Get' ? 'C-Get' : 'C-Move',
    host,
    port: port >= 1 && port <= 65535 ? port : 104,
  };
}

export function createPacsNodes(file: string): PacsNodes {
  const inTurn = createQueue();

  /** Null when the file holds no list. */
  async function read(): Promise<PacsNode[] | null> {
    const text = await readFile(file, 'utf8').catch((error: NodeJS.ErrnoException) => {
      if (error.code === 'ENOENT') return '[]';
      throw error;
    });
    try {
      const list: unknown = JSON.parse(text);
      return Array.isArray(list) ? list.map(sanitizeNode).filter((node) => node !== null) : null;
    } catch {
      return null;
    }
  }
  /** A list that can't be read looks like no nodes; only a change would lose it, and that fails. */
  const load = async () => (await read().catch(() => null)) ?? [];

  return {
    load,
    byId: async (id) => (await load()).find((node) => node.id === id),
    change: (edit) =>
      inTurn(async () => {
        const stored = await read();
        if (!stored) await setAside(file);
        const nodes = edit(stored ?? []);
        await mkdir(dirname(file), { recursive: true });
        await writeWhole(file, JSON.stringify(nodes, null, 2));
        return nodes;
      }),
  };
}
