/*
 * Publishes `make` on globalThis, where other scripts reach it as `I18nCore.make`.
 */
import { make } from '../core.ts';

globalThis.I18nCore = { make };
