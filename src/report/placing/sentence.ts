/** Puts what was said in several breaths into one sentence. */
import { capitalised } from '../language/finishSentence.ts';

const uncapitalised = (text: string) =>
  /^[А-ЯЁ](?:[а-яё]|\s)/.test(text) ? text[0]!.toLowerCase() + text.slice(1) : text;

export const joined = (remark: string, joint: string, fragment: string): string =>
  capitalised(remark.replace(/[.;\s]+$/, '') + joint + uncapitalised(fragment.trim()));

/** «Небольшой выпот и» · «киста Бейкера» */
export const LINK_AT_END = /[\s,;–—-]+(?:и|а|но)?\s*$/i;
/** «А на L5-S1 экструзия» */
export const LINK_AT_START = /^(?:и|а|но) (?=[а-яё]{2}|[a-z])/i;
