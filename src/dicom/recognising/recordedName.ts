/** False for an empty name and for what removing the identity puts in place of one. */
export function hasRecordedName(name: string): boolean {
  return !/^(ANON|ANONYMI[SZ]ED|DE[- ]?IDENTIFIED)?$/i.test(name.trim());
}
