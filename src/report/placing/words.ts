import { low } from '../../base/wordEdges.ts';

/** In lower case, also numbers. */
export const wordsOf = (text: string): string[] => low(text).match(/[а-яa-z]+(?:-[а-яa-z]+)*|\d+(?:[.,]\d+)?/g) ?? [];
