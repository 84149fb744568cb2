/*
 * Picks the release notes newer than a given version and words their title and headings.
 */
import type { ReleaseNotes } from '../base/records/program.ts';

type Entry = ReleaseNotes['list'][number];

/**
 * The first part that differs decides, compared as numbers: 1.10.0 against 1.9.0 gives 0, 1, 0, so
 * it is newer. Equal versions are not.
 */
function newer(a: string, b: string): boolean {
  const [first, second] = [a.split('.'), b.split('.')];
  const differences = [0, 1, 2].map((part) => Number(first[part]) - Number(second[part]));
  return (differences.find(Boolean) ?? 0) > 0;
}

export const entriesSince = ({ list }: ReleaseNotes, seen: string): Entry[] =>
  list.filter(({ version }) => newer(version, seen));

export function titleOf({ version, publicVersion, codename }: ReleaseNotes): string {
  const name = publicVersion ? `Version ${publicVersion}` : version;
  const fullName = codename ? `${name} «${codename}»` : name;
  return `Что нового в Quillora ${fullName}`;
}

/** Empty for an entry that is shown alone. */
export function headingOf(entry: Entry, shown: readonly Entry[]): string {
  if (shown.length < 2) return '';
  if (!entry.public) return `Версия ${entry.version}`;
  // Only the entries shown matter: once 1.5.0 has been seen, 1.5.1 is plain «Version 2».
  const isShared = shown.some((other) => other !== entry && other.public === entry.public);
  return isShared ? `Version ${entry.public} · ${entry.version}` : `Version ${entry.public}`;
}
