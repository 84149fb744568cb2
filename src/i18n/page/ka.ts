/*
 * Adds the Georgian texts to `I18N`, whether or not it exists yet.
 */
import { ka } from '../ka.ts';

globalThis.I18N = { ...globalThis.I18N, ka };
