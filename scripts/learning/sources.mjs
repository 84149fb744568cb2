import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

const FILES = [
  'dictations.txt',
  '../../src/report/placing/normal-examples.json',
  '../../src/report/placing/routing-examples.json',
];

/** Changes with what the report learns from. */
export function sourcesDigest() {
  const hash = createHash('sha256');
  for (const file of FILES) hash.update(readFileSync(fileURLToPath(new URL(file, import.meta.url))));
  return hash.digest('hex').slice(0, 16);
}
