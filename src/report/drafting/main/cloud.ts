/** What drafting needs of the cloud model and of the dictation's recordings. No key ever passes through here. */
import type { ChatMessage, CloudWay } from '../../../base/records/drafts.ts';
import type { ProgramWindow } from '../../../platform/types.ts';

export interface ModelQuestion {
  kind: 'draft' | 'parse' | 'advise' | 'style';
  /** The Study Instance UID; the client makes the relay's report id from it. */
  study: string;
  title: string;
  messages: ChatMessage[];
  /** For the direct call; the relay has its own settings. */
  direct: { temperature: number; maxTokens: number; timeoutMs: number };
}

export interface ModelClient {
  mode(): Promise<CloudWay>;
  /** The doctor has accepted the current edition of the cloud notice. */
  acked(): Promise<boolean>;
  /** Never rejects. Errors: "off" without a key, "model" for a failed direct call, or the relay's own code. */
  ask(question: ModelQuestion): Promise<{ text?: string } | { error: string }>;
  /** The relay's transcript of µ-law sound; empty on any failure. */
  transcribe(audio: Uint8Array, study: string): Promise<string>;
}

interface Recordings {
  /** The sound of a kept recording, if it is this window's, of this study, and has not expired. */
  audioOf(take: number, window: ProgramWindow, study: string): Uint8Array | undefined;
  delete(take: number): void;
}

export interface DraftCloud {
  client: ModelClient;
  recordings: Recordings;
}
