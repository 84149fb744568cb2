// no-i18n-file: parts of patterns
/** Word edges for Russian and Latin text: `\b` of a regular expression knows no Cyrillic letters. */

/** The inside of a character class: every letter in either case. */
export const LETTERS = 'A-Za-zА-Яа-яЁё';

/** Pieces of a pattern: no letter stands directly before, or directly after. */
export const WORD_START = `(?<![${LETTERS}])`;
export const WORD_END = `(?![${LETTERS}])`;

/** A pattern that finds exactly this text. */
export const escapePattern = (text: string): string => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');

/** Finds a pattern only where it is not a part of a longer word. */
export const wholeWord = (pattern: string, flags = ''): RegExp =>
  new RegExp(`${WORD_START}(?:${pattern})${WORD_END}`, flags);

/** The form in which Russian texts are compared: lower case, ё written as е. */
export const low = (text: string): string => text.toLowerCase().replaceAll('ё', 'е');
