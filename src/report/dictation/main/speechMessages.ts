/** What the main process and the speech engine's process tell each other. */
import type { RecognisedText } from '../../../base/records/speech.ts';

export type ToEngine = { samples: Float32Array } | { finish: true };

export type FromEngine = { phrase: RecognisedText } | { speaking: boolean } | { finished: true };

/**
 * Written to standard error once the models are loaded. The library tells of a broken detector only there, so this
 * line has to take the same way to arrive after its complaint.
 */
export const LOADED = 'quillora: speech models loaded';
