/** Sends a study or a series to a PACS from a viewport's menu. */
import type { ImageRecord } from '../../base/records/images.ts';
import type { PacsNode, PacsProgress } from '../../base/records/network.ts';
import type { SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import { mayGoOn } from '../../database/opening/gaps.ts';
import { quoted, T } from '../../i18n/language.ts';
import { iconPath } from '../../kit/look/icons.ts';
import { Progress } from '../../kit/progress/progress.ts';
import { provide } from '../../kit/registry.ts';
import { showStatus } from '../../kit/status/status.ts';
import { imagesOf, studyOf } from '../../viewer/display/openStudies.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { gapsOf } from '../../viewer/studies/studyGaps.ts';
import { type Entry, entry, submenu } from '../../viewer/workspace/imageMenu/entries.ts';
import { loadPacsNodes, nodeName, pacsNodes, sendFiles, sendingTask } from '../shared/pacsNodes.ts';

/**
 * Makes the entry's type known to the registry; the function itself is put there by
 * `startPacsSend`.
 */
declare module '../../kit/registry.ts' {
  interface PageModules {
    sendToPacsEntry: typeof sendToPacsEntry;
  }
}

/** Every window hears of every sending, and shows only its own: the IDs of their nodes. */
const sendingToPacs = new Set<string>();

/**
 * `sendFiles` never rejects, so the node is taken out of the set and the progress task is finished
 * after a failure too.
 */
async function sendToPacs(nodeId: string, images: readonly ImageRecord[], what: string): Promise<void> {
  // Maps that were computed and not saved have no files.
  const files = [...new Set(images.flatMap(({ filePath }) => filePath || []))];
  // Images that share a file send it once: three images of one file count as one here and in the
  // progress total.
  const name = quoted(nodeName(nodeId));
  Progress.set(sendingTask(nodeId), `Отправка в ${name}`, 0, files.length);
  // Must come before the sending starts, or `showSending` would pass over its first reports.
  sendingToPacs.add(nodeId);
  const { ok, done, total, error } = await sendFiles(nodeId, files);
  sendingToPacs.delete(nodeId);
  // A request that failed outright has counts of its own: with 12 files it reads as 0 of 12,
  // followed by the error.
  const result = ok ? `${what}: ${done} изобр.` : `${done} из ${total} · ${error}`;
  Progress.finish(sendingTask(nodeId), result, !ok);
  showStatus(`Отправка в ${name}: ${result}`);
}

async function sendStudy(nodeId: string, study: StudyRecord): Promise<void> {
  // `gapsOf` may give one gap, a list or nothing; wrapping and flattening makes a list of each,
  // empty for nothing. Sending a single series doesn't ask this question.
  if (await mayGoOn([gapsOf(study.uid) ?? []].flat(), 'Отправить'))
    await sendToPacs(nodeId, imagesOf(study), 'исследование');
}

function showSending(progress: PacsProgress): void {
  if (progress.kind !== 'send') return;
  // Progress names its node by name and not by ID, so the name is looked up among the nodes this
  // window is sending to. Reports of other windows' sendings to other nodes find no match and are
  // dropped.
  const node = pacsNodes().find(({ id, name }) => name === progress.node && sendingToPacs.has(id));
  if (node) Progress.set(sendingTask(node.id), `Отправка в ${quoted(node.name)}`, progress.done, progress.total);
}

/**
 * Offers the whole study only when the series belongs to one that `studyOf` can find. The series
 * choice takes its images directly and needs no study.
 */
function nodeEntry({ id, name }: PacsNode, series: SeriesRecord): Entry {
  const study = studyOf(series);
  const onlySeries = `Только серию «${quoted(series.desc) || T('без описания')}»`;
  const choices = [
    study && entry(`send:study:${id}`, 'Всё исследование', () => sendStudy(id, study)),
    entry(`send:series:${id}`, onlySeries, () => sendToPacs(id, series.images, 'серия')),
  ];
  return submenu(`send:${id}`, name, choices, { literal: true });
}

function sendToPacsEntry({ series }: Viewport): Entry {
  // The menu is built without waiting, from the nodes as last loaded. With no series the list is
  // empty and the submenu disabled; with a series but no nodes it offers to add one.
  const nodes = series ? pacsNodes().map((node) => nodeEntry(node, series)) : [];
  const addNode = entry('pacs:nodes', 'Добавить узел PACS…', () => api.showBrowser('pacs-nodes'));
  return submenu('send', 'Отправить в PACS', nodes.length ? nodes : [addNode], {
    img: iconPath('pacs'),
    disabled: !series,
  });
}

export function startPacsSend(): void {
  provide('sendToPacsEntry', sendToPacsEntry);
  api.pacs.onProgress(showSending);
  // Nodes are edited in another window, so the list is read again whenever this one gets the focus
  // back, besides the first load at the start.
  addEventListener('focus', () => void loadPacsNodes());
  void loadPacsNodes();
}
