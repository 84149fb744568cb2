import gt from 'semver/functions/gt.js';
import valid from 'semver/functions/valid.js';

/** "1.11" means 1.11.0. */
function full(version: string): string {
  if (/^\d+$/.test(version)) return `${version}.0.0`;
  return /^\d+\.\d+$/.test(version) ? `${version}.0` : version;
}

/** False as well when either is no version. */
export function newer(candidate: string, installed: string): boolean {
  const [a, b] = [valid(full(candidate)), valid(full(installed))];
  return a !== null && b !== null && gt(a, b);
}

/** A semantic version as it is written in file names: no "v", no blanks. */
export const isNormalVersion = (version: string): boolean => valid(version) === version;

/** The release as doctors know it. "Version" is part of the name in every language. */
export function publicName(number: unknown, codename: unknown): string {
  if (!/^[\d.]{1,8}$/.test(String(number))) return '';
  const isNamed = typeof codename === 'string' && /^[\w -]{1,20}$/.test(codename);
  return isNamed ? `Version ${number} «${codename}»` : `Version ${number}`;
}
