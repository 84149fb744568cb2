/*
 * Adds the English texts to the global dictionaries, keeping languages already there.
 */
import { en } from '../en.ts';

globalThis.I18N = { ...globalThis.I18N, en };
