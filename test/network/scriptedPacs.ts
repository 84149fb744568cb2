/** A PACS that does what a test tells it to, also what no sound archive would. */
import { onTestFinished } from 'vitest';
import type { PacsNode } from '../../src/base/records/network.ts';
import { dicomText } from '../../src/dicom/file/dicomText.ts';
import { type Association, type Message, readWhole } from '../../src/network/main/dimse/association.ts';
import { COMMAND, STATUS } from '../../src/network/main/dimse/command.ts';
import { encodeIdentifier, readElements } from '../../src/network/main/dimse/dataSets.ts';
import { listen } from '../../src/network/main/dimse/listen.ts';
import { byTag, KEY, type Keys } from '../../src/network/main/pacs/client/keys.ts';
import { SYNTAXES } from '../studies/file.ts';
import { makeStudy } from '../studies/study.ts';
import { dataSetOf } from './dcmtk.ts';
import { MR_IMAGE } from './networkRig.ts';

/**
 * `keys` holds just the known keys whose tags the request's identifier carries, so one the client
 * left out reads as undefined. `match` sends one response with an identifier, Pending unless
 * another status is given. A script has to await it, because the final response goes out as soon
 * as the script returns.
 */
interface PacsRequest {
  field: number;
  keys: Keys;
  association: Association;
  message: Message;
  match(keys: Keys, status?: number): Promise<void>;
}

/** The script gives the final response; nothing means Success. */
type Script = (request: PacsRequest) => Promise<{ status: number; completed?: number; failed?: number } | undefined>;

/**
 * The port is 0, so the system picks a free one and the returned node carries it. Call this inside
 * a running test: `onTestFinished` ties the closing of the listener to that test and cannot be
 * used outside of one.
 */
export async function scriptedPacs(script: Script, admits = true): Promise<PacsNode> {
  const listener = await listen({
    host: '127.0.0.1',
    port: 0,
    timeouts: { associationMs: 60_000, pduMs: 60_000 },
    transferSyntaxes: [SYNTAXES.explicit, SYNTAXES.implicit],
    admits: () => admits,
    // The association is aborted, which the client reports.
    failed: () => {},
    async serve(association) {
      // Requests of one association are answered strictly in turn: the next is received once the
      // final response to this one is out. A falsy `next` ends the loop.
      for (let next = await association.receive(); next; next = await association.receive()) {
        // `match` closes over this constant. `next` is reassigned by the loop, and inside a
        // closure TypeScript would no longer know that it is set.
        const message = next;
        const set = await readElements([await readWhole(message.data)]);
        const named = Object.entries(KEY).filter(([, tag]) => tag in set.elements);
        const keys = Object.fromEntries(named.map(([name, tag]) => [name, dicomText(set, tag)]));
        const match = (found: Keys, status: number = STATUS.pending) =>
          association.respond(message, { status }, [encodeIdentifier(byTag(found))]);
        const final = await script({ field: message.command.field, keys, association, message, match });
        await association.respond(message, final ?? { status: STATUS.success });
      }
    },
  });
  onTestFinished(listener.close);
  return { id: 'p', name: 'Архив', aeTitle: 'PACS', retrieveMethod: 'C-Get', host: '127.0.0.1', port: listener.port };
}

const NAMES = ['T1 SAG', 'T2 AX', 'FLAIR'];

/**
 * Serves the study 1.2 with three series by C-GET. `delivered` is how many images of each it gets out. Before each image it
 * waits for `next`.
 */
export async function studyPacs(
  slices: number,
  delivered: number[],
  listsSeries = true,
  next: (completed: number, association: Association) => unknown = () => {},
) {
  const series = NAMES.map((description, i) => ({ uid: `1.2.${i + 1}`, description, slices, rows: 8 }));
  /** As the archive has them now. */
  const told = { patient: { name: 'Иванов^Иван', id: '77', birth: '19600102' }, description: 'Голова' };
  // Made anew for each retrieve, so a test that changes the returned `told` gets images that agree
  // with the changed answers to a search.
  const makeFiles = () => makeStudy({ uid: '1.2', ...told, date: '20240305', series });
  /** The series of every retrieve, or "study". */
  const retrieves: string[] = [];

  const node = await scriptedPacs(async ({ field, keys, association, message, match }) => {
    const { patient, description: studyDescription } = told;
    // The one study is given for any search at this level, whatever else the keys ask for.
    if (field === COMMAND.find && keys.level === 'STUDY') {
      const imagesInStudy = `${series.length * slices}`;
      const study = { studyUid: '1.2', studyDate: '20240305', studyDescription, imagesInStudy };
      await match({ ...study, patientName: patient.name, patientId: patient.id, birth: patient.birth });
    } else if (field === COMMAND.find && listsSeries)
      for (const { uid, description } of series)
        await match({ seriesUid: uid, seriesDescription: description, imagesInSeries: `${slices}` });
    // Undefined becomes Success in `scriptedPacs`. With `listsSeries` off, a search for series
    // thus ends well with no match at all.
    if (field !== COMMAND.get) return undefined;

    retrieves.push(keys.seriesUid ?? 'study');
    // Without a series UID each series equals itself and all are asked for: [0, 1, 2]. The UID
    // 1.2.2 gives [1], an unknown one nothing.
    const asked = series.flatMap(({ uid }, i) => ((keys.seriesUid ?? uid) === uid ? i : []));
    const files = await makeFiles();
    const sent = asked.flatMap((i) => files.filter((file) => file.series === i).slice(0, delivered[i]));
    const context = association.contextFor(MR_IMAGE, SYNTAXES.explicit)!;
    // Counts what the archive has, not what it gets out. With 4 slices and `delivered` [4, 2, 0],
    // a retrieve of the study has a total of 12, completes 6 and reports 6 failed.
    const total = asked.length * slices;
    let completed = 0;
    for (const { bytes } of sent) {
      await next(completed, association);
      const { status } = await association.request(context, { field: COMMAND.store, sopInstance: '1' }, [
        dataSetOf(bytes),
      ]);
      // An image that the client refuses stays among the remaining ones, and so ends up in
      // `failed`.
      if (status === STATUS.success) completed++;
      await association.respond(message, { status: STATUS.pending, completed, remaining: total - completed });
    }
    return { status: completed < total ? STATUS.someFailed : STATUS.success, completed, failed: total - completed };
  });
  return { node, retrieves, delivered, told };
}
