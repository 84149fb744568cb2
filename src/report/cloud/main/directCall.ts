/** The language model at its provider, with the user's own key. Neither key nor folder id may get into any text. */
import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { ChatMessage } from '../../../base/records/drafts.ts';
import { answerText, refusePage } from '../../../shell/main/answers.ts';
import { LONGEST_ANSWER } from './relay.ts';

export interface ModelKey {
  key: string;
  folder: string;
}

interface ModelCall extends ModelKey {
  base: string;
  model: string;
  messages: ChatMessage[];
  temperature: number;
  maxTokens: number;
  timeoutMs: number;
}

/** These would think aloud at length before they answer. */
const REASONING_FAMILIES = /^(qwen|deepseek|gpt-oss)/;

/** The keys file holds the folder id and, on the next line, the key. It is read anew at every use. */
export async function modelKey(): Promise<ModelKey | null> {
  if (process.env.OSTV_NO_AI_KEY) return null;
  const text = await readFile(join(homedir(), '.quillora-keys', 'tavrel.txt'), 'utf8').catch(() => '');
  const [folder, key] = text
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean);
  return folder && key ? { key, folder } : null;
}

/** A failure is told by its status or its kind alone: a provider's refusal and a header's error both quote the key. */
export async function callModel(call: ModelCall): Promise<{ text: string } | { failure: string }> {
  const { base, key, folder, model, messages, temperature, maxTokens, timeoutMs } = call;
  try {
    const reply = refusePage(
      await fetch(`${base}chat/completions`, {
        method: 'POST',
        redirect: 'error',
        signal: AbortSignal.timeout(timeoutMs),
        headers: {
          'Content-Type': 'application/json',
          Authorization: `Api-Key ${key}`,
          'OpenAI-Project': folder,
          'x-folder-id': folder,
          'x-data-logging-enabled': 'false',
        },
        body: JSON.stringify({
          model: `gpt://${folder}/${model}`,
          messages,
          temperature,
          max_tokens: maxTokens,
          ...(REASONING_FAMILIES.test(model) && { reasoning_effort: 'none' }),
        }),
      }),
    );
    const body = await answerText(reply, LONGEST_ANSWER);
    if (!reply.ok) return { failure: `HTTP ${reply.status}` };
    const text: unknown = JSON.parse(body)?.choices?.[0]?.message?.content;
    return { text: typeof text === 'string' ? text : '' };
  } catch (error) {
    return { failure: (error as Error).name };
  }
}
