/** Reports to the maker: those that the doctor writes, and automatic ones of failures. */
import { join } from 'node:path';
import * as v from 'valibot';
import { version } from '../../../../package.json';
import { PROBLEM_KINDS, PROBLEM_LIMITS, type ProblemReportAnswer } from '../../../base/records/program.ts';
import { answerText, NoAnswer } from '../../../shell/main/answers.ts';
import { withoutPaths } from '../../../shell/main/log/supportLog.ts';
import type { Program } from '../../../shell/main/program.ts';
import { installId } from '../installId.ts';
import { makerAddresses, movedAddress } from '../maker.ts';
import { appFacts, postToMaker, TOO_MANY } from '../postToMaker.ts';
import { storedRecord } from '../storedRecord.ts';
import { updateFailureCode } from './failureCode.ts';

const SHORTEST_TEXT = 3;
const LONGEST_LOG = 6000;
const LONGEST_ANSWER = 64 * 1024;
const KEY_LENGTH = 200;
/** In one run. Attempts are counted apart, so that a computer without network gives up. */
const MOST_AUTOMATIC = 3;
const MOST_ATTEMPTS = 2 * MOST_AUTOMATIC;
/**
 * Matched against the message of a failed send. The server's refusals are worded in Russian below
 * and don't match, so they reach the doctor as they are.
 */
const NO_NETWORK = /fetch failed|ERR_|ENOTFOUND|ECONN|timeout/i;

/**
 * Takes a value of any type and cuts it instead of refusing it. A request that is an object can
 * therefore fail only by its kind or its text.
 */
const shortText = (longest: number) =>
  v.pipe(
    v.optional(v.unknown(), ''),
    v.transform((value) => String(value ?? '').slice(0, longest)),
  );

const Request = v.object({
  kind: v.picklist(PROBLEM_KINDS),
  text: v.pipe(v.string(), v.trim(), v.minLength(SHORTEST_TEXT)),
  contact: shortText(PROBLEM_LIMITS.contact),
  window: shortText(20),
  attachLog: v.optional(v.unknown()),
  autoErrors: v.optional(v.unknown()),
});

interface Report {
  kind: string;
  text: string;
  contact?: string;
  window?: string;
  withLog: boolean;
}

/** Gives the number under which the maker keeps the report. */
async function post(program: Program, { kind, text, contact = '', window = '', withLog }: Report) {
  // Cut from the front, so the latest lines survive.
  const log = withLog ? program.log.lines.join('\n').slice(-LONGEST_LOG) : '';
  const reply = await postToMaker(makerAddresses().support, {
    kind,
    text: text.slice(0, PROBLEM_LIMITS.text),
    contact,
    install: await installId(program),
    app: { ...(await appFacts(program.platform.system)), window },
    log,
  });
  // This status is not ok either, so it has to be tested before the general refusal.
  if (reply.status === TOO_MANY) throw new Error('Слишком много сообщений подряд, попробуйте через 10 минут');
  if (!reply.ok) throw new Error(`Сервер ответил ${reply.status}`);
  return numberIn(await answerText(reply, LONGEST_ANSWER));
}

/** A service that doesn't answer in JSON is another one, whatever its status. */
function numberIn(answer: string): number | string {
  try {
    // JSON without a usable id, such as null or 7, gives an empty number, and the report still
    // counts as sent.
    const { id } = JSON.parse(answer) ?? {};
    return typeof id === 'number' || typeof id === 'string' ? id : '';
  } catch {
    throw new NoAnswer('the answer is no JSON');
  }
}

export function createSupport(program: Program) {
  const { platform, bridge, log } = program;
  const file = storedRecord(join(platform.paths.userData, 'support.json'), ({ autoErrors }) => autoErrors === false);
  /** The failures that were reported in this run, or are being. */
  const sentAuto = new Set<string>();
  let autoTries = 0;

  function settings() {
    const { contact, autoErrors } = file.read();
    // Automatic reports are on until a stored false says otherwise; a missing or damaged file
    // leaves them on.
    return { contact: typeof contact === 'string' ? contact : '', autoErrors: autoErrors !== false };
  }

  function reportCrash(text: string, withLog = true): void {
    // A development run reports nothing by itself unless the variable names a valid address for
    // the service.
    if (!platform.installed && !movedAddress('OSTV_SUPPORT_URL')) return;
    const key = withoutPaths(text).slice(0, KEY_LENGTH);
    // The set holds reports that went out or are under way, so a repeat is dropped while the first
    // is still being sent. A failed one leaves the set and frees its place, but its attempt stays
    // counted: without network the seventh call ends here.
    if (sentAuto.has(key) || sentAuto.size >= MOST_AUTOMATIC || autoTries >= MOST_ATTEMPTS) return;
    if (!settings().autoErrors) return;
    autoTries++;
    // Added before the post starts; added after it, a burst of the same error would go out several
    // times.
    sentAuto.add(key);
    const told = key.length < SHORTEST_TEXT ? /* no-i18n */ 'Сбой без описания' : key;
    // Logging this failure would only crowd out the one that matters.
    post(program, { kind: 'crash', text: told, withLog }).catch(() => sentAuto.delete(key));
  }

  async function send(request: unknown): Promise<ProblemReportAnswer> {
    const { success, output } = v.safeParse(Request, request);
    if (!success) return { error: 'Опишите, что случилось (хотя бы пару слов)' };
    // Saved before sending, so the contact and the choice are kept even if the report doesn't get
    // through. A failed write doesn't hold the report back.
    await file.write({ contact: output.contact, autoErrors: output.autoErrors !== false });
    try {
      return { ok: true, id: await post(program, { ...output, withLog: output.attachLog === true }) };
    } catch (error) {
      const { message } = error as Error;
      log.record('support', message);
      const unreached = error instanceof NoAnswer || NO_NETWORK.test(message);
      return {
        error: unreached ? 'Нет связи с сервером. Проверьте интернет и попробуйте ещё раз' : message,
      };
    }
  }

  return {
    reportCrash,
    updateFailure(stage: string, error: unknown): void {
      const code = updateFailureCode(error);
      log.record('update', `${stage}: ${code}`);
      // Goes through the same limits as crashes, so update failures use up the same three places.
      // The text is built from stage and code alone, such as 'update: check · ENOTFOUND', and no
      // log goes with it.
      reportCrash(`update: ${stage} · ${code}`, false);
    },
    start(): void {
      bridge.handle('support.info', () => ({ ...settings(), logLines: log.lines.length, version }));
      bridge.handle('support.send', (_source, request) => send(request));
      bridge.handle('support.auto', async (_source, on) => {
        // The stored record is spread first so that the contact survives the switch.
        await file.write({ ...file.read(), autoErrors: Boolean(on) });
        // Read back instead of echoed: if the disk refuses the write, an "off" still holds for
        // this run, while an "on" falls back to what the file says.
        return settings().autoErrors;
      });
    },
  };
}
