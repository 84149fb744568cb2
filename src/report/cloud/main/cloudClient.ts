/** The one way to the language model. Nothing is sent until the doctor has accepted the current cloud notice. */
import { join } from 'node:path';
import { memoizeLast } from '../../../base/memoizeLast.ts';
import type { ChatMessage, CloudWay, MessagesPreview } from '../../../base/records/drafts.ts';
import { installId } from '../../../services/main/installId.ts';
import { cloudAddresses } from '../../../services/main/maker.ts';
import { readRecord, writeWhole } from '../../../shell/main/files/wholeFile.ts';
import type { Program } from '../../../shell/main/program.ts';
import type { ModelQuestion } from '../../drafting/main/cloud.ts';
import { callModel, modelKey } from './directCall.ts';
import { aiAsk, aiTranscribe } from './relay.ts';

/**
 * Puts questions to the language model by one of two ways, picked again at each call: through the
 * relay when the addresses name one, otherwise straight to the provider with the user's own key. A
 * question first passes the check of the stored consent, and without it comes back as a preview of
 * its messages. Sound takes the relay or nothing, behind the same check. The bridge handlers at
 * the end let a window read the consent, give it, and learn which way is open.
 */
const MODEL = 'deepseek-v4.1-flash';

/** The relay may also get sound, so it has a notice of its own. */
const CLOUD_ACK = { relay: 'cloud-2026-12-04-server-voice', direct: 'cloud-2026-12-04' };

/**
 * These settings count on the direct way alone. The relay is sent no temperature or token limit,
 * and its own time limit applies there: 15 seconds for any kind but "draft".
 */
const ASSISTANT_CALLS = {
  parse: { temperature: 0.1, maxTokens: 800, timeoutMs: 12_000 },
  advise: { temperature: 0.2, maxTokens: 500, timeoutMs: 12_000 },
  style: { temperature: 0.2, maxTokens: 1200, timeoutMs: 12_000 },
};

/** Errors: "ack" (with the preview), "invalid" without a study, "off" without a key, "model", or the relay's own. */
export type ModelAnswer = { text: string } | { error: string; preview?: MessagesPreview };

function previewOf(messages: readonly ChatMessage[]): MessagesPreview {
  const of = (role: ChatMessage['role']) =>
    messages.flatMap((message) => (message.role === role ? [message.content] : [])).join('\n\n');
  return { user: of('user'), system: of('system') };
}

export const cloudClientOf = memoizeLast((program: Program) => {
  const { platform, log } = program;
  const addresses = () => cloudAddresses(platform.installed);
  const relay = async () => ({ base: addresses().relay, install: await installId(program) });
  // Consent is tied to the way in use. Someone who accepted the direct notice and later gets a
  // relay address has a stored edition that no longer matches, so the notice is due again.
  const edition = () => CLOUD_ACK[addresses().relay ? 'relay' : 'direct'];
  const consentFile = () =>
    (!platform.installed && process.env.OSTV_CLOUD_ACK) || join(platform.paths.userData, 'cloud-ack.json');
  // A missing or unreadable file reads as null, which matches no edition, so the failure counts as
  // no consent.
  const acked = async () => (await readRecord(consentFile()).catch(() => null))?.edition === edition();

  async function ask(question: ModelQuestion): Promise<ModelAnswer> {
    const { messages, direct, study } = question;
    if (!(await acked())) return { error: 'ack', preview: previewOf(messages) };
    // The relay knows a report by a hash of its study, so a question without one is turned down
    // here.
    if (addresses().relay) return study ? aiAsk(await relay(), question) : { error: 'invalid' };
    const keys = await modelKey();
    if (!keys) return { error: 'off' };
    // The fixed fields come after the spreads, so neither the key record nor the question's
    // settings can replace the address, model or messages.
    const answer = await callModel({ ...keys, ...direct, base: addresses().model, model: MODEL, messages });
    if ('text' in answer) return answer;
    log.record('model', answer.failure);
    return { error: 'model' };
  }

  return {
    ask,
    acked,
    acknowledge: () => writeWhole(consentFile(), JSON.stringify({ edition: edition(), at: Date.now() })),
    mode: async (): Promise<CloudWay> => (addresses().relay ? 'server' : (await modelKey()) ? 'local' : ''),
    transcribe: async (audio: Uint8Array, study: string): Promise<string> =>
      addresses().relay && (await acked()) ? aiTranscribe(await relay(), audio, study) : '',

    /** One question of the assistant, about a pathology of a region of the knowledge base. */
    askAssistant: (
      kind: keyof typeof ASSISTANT_CALLS,
      region: { name: string },
      pathology: { name: string },
      messages: ChatMessage[],
      study: string,
    ) => ask({ kind, study, title: `${region.name} · ${pathology.name}`, messages, direct: ASSISTANT_CALLS[kind] }),
  };
});

export function answerCloudRequests(program: Program): void {
  const client = cloudClientOf(program);
  program.bridge.handle('report.aiAcked', client.acked);
  program.bridge.handle('report.aiAck', () => client.acknowledge().then(() => true));
  program.bridge.handle('report.aiState', async () => {
    const via = await client.mode();
    return { net: via !== '', via };
  });
}
