/**
 * Types the search through code; values inside a text become {0}, {1}.
 */
export function textsInCode(source: string, name: string): { text: string; line: number }[];
