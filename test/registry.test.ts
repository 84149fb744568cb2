/*
 * Joins all sources into one text and checks by pattern that every name found in a `use` call is
 * also found in a `provide` call.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';

const SOURCES = join(import.meta.dirname, '../src');

const code = readdirSync(SOURCES, { recursive: true, encoding: 'utf8' })
  .filter((file) => /(?<!\.test)\.ts$/.test(file))
  .map((file) => readFileSync(join(SOURCES, file), 'utf8'))
  .join('\n');

/**
 * Sees only a single-quoted name directly behind the bracket; one held in a variable goes
 * unnoticed.
 */
const namesIn = (call: string) =>
  new Set(Array.from(code.matchAll(new RegExp(String.raw`\b${call}\(\s*'(\w+)'`, 'g')), ([, name]) => name!));

// A call to a name that nobody provides does nothing and says nothing.
test('every name that is used has a provider', () => {
  const provided = namesIn('provide');
  expect([...namesIn('use')].filter((name) => !provided.has(name))).toEqual([]);
});
