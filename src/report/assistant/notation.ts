/** The two small notations of the region files: placeholders in sentences, and conditions. */

/** `{sign}`, `{sign.short}` or `{size}`; the first group is what stands between the braces. */
export const PLACEHOLDER = /\{([^}]+)\}/g;

export interface Comparison {
  /** A sign's id, or `size`. */
  name: string;
  operator: '==' | '!=' | '>=' | '<=' | '<' | '>';
  /** "none": nothing is chosen, and nothing is typical. */
  value: number | 'none';
}

/** The comparisons that must all hold; null stands for one that cannot be read. None means "always". */
export function comparisonsOf(condition = ''): (Comparison | null)[] {
  if (condition === '' || condition === 'always') return [];
  return condition.split('&&').map((part) => {
    const found = /^\s*([a-z]\w*)\s*(==|!=|>=|<=|<|>)\s*(none|\d+(?:\.\d+)?)\s*$/i.exec(part);
    if (!found) return null;
    const value = found[3] === 'none' ? 'none' : Number(found[3]);
    return { name: found[1]!, operator: found[2] as Comparison['operator'], value };
  });
}
