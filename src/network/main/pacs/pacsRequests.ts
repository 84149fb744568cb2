/** What windows ask about PACS nodes and of them. */
import { join } from 'node:path';
import * as v from 'valibot';
import type { PacsNode, PacsSendResult, SendCounts } from '../../../base/records/network.ts';
import { isUid } from '../../../dicom/file/uids.ts';
import { createPacsNodes, sanitizeNode } from './nodes.ts';
import { loadClient, type PacsSetting } from './studyTransfer.ts';
import { createTransfers } from './transfers.ts';

const NO_NODE = 'Узел не найден';

/**
 * A field that is no string counts as empty, so it doesn't spoil the rest of the query.
 */
const Text = v.fallback(v.string(), '');
/**
 * `history` has no fallback of its own: a value that is no boolean turns the whole query into
 * `{}`. Fields not named here, `studyUid` among them, are dropped.
 */
const Query = v.fallback(
  v.partial(
    v.object({
      patientName: Text,
      nameLike: Text,
      patientId: Text,
      dateFrom: Text,
      dateTo: Text,
      modality: Text,
      accession: Text,
      birth: Text,
      history: v.boolean(),
    }),
  ),
  {},
);

/** A changed node keeps its place; a new one comes last. */
const withNode = (nodes: PacsNode[], node: PacsNode) =>
  nodes.some(({ id }) => id === node.id) ? nodes.map((one) => (one.id === node.id ? node : one)) : [...nodes, node];

/** Gives what stops the transfers that run. */
export function answerPacsRequests(setting: PacsSetting): () => Promise<void> {
  const { program, ourAe } = setting;
  const { bridge } = program;
  const nodes = createPacsNodes(join(program.platform.paths.userData, 'pacs-nodes.json'));
  const transfers = createTransfers(setting);

  /** Earlier records name the node only, which tells it as long as no other has that name. */
  function sourceOf(studyUid: string, list: PacsNode[]): PacsNode | undefined {
    const transfer = isUid(studyUid) && program.studies.get(studyUid)?.transfer;
    if (!transfer) return undefined;
    // An id decides alone, so a renamed node is still found. By name, two nodes called «Архив»
    // leave the source undecided, and the study gets none.
    const meant = list.filter(({ id, name }) => (transfer.nodeId ? id === transfer.nodeId : name === transfer.from));
    return transfer.nodeId || meant.length === 1 ? meant[0] : undefined;
  }

  /** By the window that asked and its node. */
  const sendings = new Set<{ asker: unknown; id: unknown; stop: AbortController }>();

  // Repeated paths are sent once, and those that `program.files` doesn't have are left out. If
  // none remain, no association is opened.
  async function send(id: unknown, paths: unknown, signal: AbortSignal): Promise<PacsSendResult> {
    const node = await nodes.byId(id);
    const files = Array.isArray(paths) ? [...new Set(paths)].filter((path) => program.files.has(path)) : [];
    if (!node || !files.length) return { ok: false, error: 'Нечего отправлять' };
    const tell = (counts: SendCounts) =>
      bridge.broadcast('pacs.onProgress', { kind: 'send', node: node.name, ...counts });
    return (await loadClient()).send(node, await ourAe(), files, tell, signal);
  }

  bridge.handle('pacs.nodes', nodes.load);
  // The window gets the node back in its stored form, since cleaning may have changed it or given
  // it an id.
  bridge.handle('pacs.saveNode', async (_source, typed) => {
    const node = sanitizeNode(typed);
    if (!node) return { error: 'Нужны AE Title и адрес PACS' };
    return { node, nodes: await nodes.change((list) => withNode(list, node)) };
  });
  bridge.handle('pacs.deleteNode', (_source, id) => nodes.change((list) => list.filter((node) => node.id !== id)));
  bridge.handle('pacs.echo', async (_source, id) => {
    const node = await nodes.byId(id);
    return node ? (await loadClient()).echo(node, await ourAe()) : { ok: false, error: NO_NODE };
  });
  bridge.handle('pacs.find', async (_source, id, query) => {
    const node = await nodes.byId(id);
    if (!node) return { studies: [], error: NO_NODE };
    return (await loadClient()).find(node, await ourAe(), v.parse(Query, query));
  });
  bridge.handle('pacs.retrieve', async (_source, id, studyUid, images) => {
    const node = await nodes.byId(id);
    if (!node || !isUid(studyUid)) return { ok: false, error: 'Неверный запрос' };
    // Whatever the window passes becomes a whole number from 0 up: «12.4» gives 12, while -3 and
    // «abc» give 0.
    return transfers.retrieve(node, studyUid, Math.max(0, Math.round(Number(images)) || 0));
  });
  bridge.handle('pacs.stop', (_source, studyUid) => {
    if (isUid(studyUid)) transfers.stop(studyUid);
    return null;
  });
  bridge.handle('pacs.sources', async ({ window }) => {
    const list = await nodes.load();
    const sources: Record<string, string> = {};
    // Only studies of the asking window are looked up; one whose node can't be told is left out of
    // the answer.
    for (const studyUid of program.windows.studiesOf(window)) {
      const node = sourceOf(studyUid, list);
      if (node) sources[studyUid] = node.name;
    }
    return sources;
  });
  bridge.handle('pacs.refresh', async ({ window }, uid) => {
    // Takes the UID from the window's own list, so a study that this window doesn't show can't be
    // refreshed from it.
    const studyUid = program.windows.studiesOf(window).find((shown) => shown === uid);
    const node = studyUid && sourceOf(studyUid, await nodes.load());
    if (!node) return { ok: false, error: 'Источник PACS для исследования не найден' };
    return transfers.refresh(node, studyUid, window);
  });
  bridge.handle('pacs.send', ({ window: asker }, id, paths) => {
    // Registered before the sending starts, so a stop reaches it even while the node is still
    // being read. `finally` removes it whether the sending succeeds or fails.
    const sending = { asker, id, stop: new AbortController() };
    sendings.add(sending);
    return program.work.track(send(id, paths, sending.stop.signal).finally(() => sendings.delete(sending)));
  });
  bridge.handle('pacs.stopSending', ({ window }, node) => {
    // Stops each sending of this window to this node. Those of other windows to the same node go
    // on.
    for (const { asker, id, stop } of sendings) if (asker === window && id === node) stop.abort();
    return null;
  });
  // Handed to the caller uncalled. It covers retrievals and refreshes; sendings have their own
  // controllers above.
  return transfers.stopAll;
}
