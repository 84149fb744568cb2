/** The maker's relay: questions to the language model, and sound to a speech recogniser. */
import { createHash } from 'node:crypto';
import { promisify } from 'node:util';
import { gzip } from 'node:zlib';
import { version } from '../../../../package.json';
import { isRecord } from '../../../base/isRecord.ts';
import { answerText } from '../../../shell/main/answers.ts';
import type { ModelQuestion } from '../../drafting/main/cloud.ts';

export interface Relay {
  /** Ends in "/ai/". */
  base: string;
  install: string;
}

/** 15 minutes at 16 kHz and one byte a sample. */
export const MAX_SOUND = 14_400_000;

/** In bytes; the longest report is a fraction of it. */
export const LONGEST_ANSWER = 4 * 1024 ** 2;

const LIMITS_MS = { draft: 58_000, question: 15_000, transcript: 60_000 };

/** What a recogniser writes for sounds that are no speech. */
const NOISE_MARKS = /* no-i18n */ /\[[^\]]*\]|\([^)]*(?:смех|гудок|шум|музыка)[^)]*\)/gi;

/** Names a report to the relay without telling the study's UID. */
const ridOf = (study: string): string => createHash('sha256').update(`quillora-ai:${study}`).digest('hex').slice(0, 32);

/** A network failure, the time limit and an unreadable answer all give an empty answer. */
async function post(url: string, headers: Record<string, string>, body: Uint8Array | string, limitMs: number) {
  const answer = await fetch(url, {
    method: 'POST',
    redirect: 'error',
    signal: AbortSignal.timeout(limitMs),
    headers: { ...headers, 'X-Quillora-App': version },
    body: body as Uint8Array<ArrayBuffer> | string,
  })
    .then(async (reply) => ({ ok: reply.ok, said: JSON.parse(await answerText(reply, LONGEST_ANSWER)) as unknown }))
    .catch(() => null);
  const { text, error } = isRecord(answer?.said) ? answer.said : ({} as Record<string, unknown>);
  return answer?.ok && typeof text === 'string'
    ? { text }
    : { error: (typeof error === 'string' && error) || 'offline' };
}

export async function aiAsk({ base, install }: Relay, { study, kind, title, messages }: ModelQuestion) {
  const json = JSON.stringify({ rid: ridOf(study), kind, title, messages, install });
  const headers = { 'Content-Type': 'application/json' };
  return kind === 'draft'
    ? post(`${base}ask`, { ...headers, 'Content-Encoding': 'gzip' }, await promisify(gzip)(json), LIMITS_MS.draft)
    : post(`${base}ask`, headers, json, LIMITS_MS.question);
}

/** Empty on any failure: the local transcript serves then. */
export async function aiTranscribe({ base, install }: Relay, audio: Uint8Array, study: string): Promise<string> {
  if (audio.length === 0 || audio.length > MAX_SOUND) return '';
  const headers = {
    'Content-Type': 'application/octet-stream',
    'X-Quillora-Install': install,
    'X-Quillora-Report': ridOf(study),
  };
  const { text = '' } = await post(`${base}transcribe`, headers, audio, LIMITS_MS.transcript);
  return text.replace(NOISE_MARKS, ' ').replace(/\s+/g, ' ').trim();
}
