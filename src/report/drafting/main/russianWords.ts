// no-i18n-file: Russian letters
/** The Russian language's own words, in any form, from a spelling dictionary. It knows few names, and no rare ones. */
import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { low } from '../../../base/wordEdges.ts';
import { timeSlicer } from '../../../base/yielding.ts';

/** What a form adds to its base, once the base has lost `strip`. */
interface Ending {
  flag: string;
  strip: string;
  fits: RegExp;
}

interface Dictionary {
  /** By what they add. */
  endings: Map<string, Ending[]>;
  /**
   * A line for each base, with the flags of the endings that it takes; names have a capital. In parts that start and end
   * with a line break, so that the main process can do other work between two of them.
   */
  bases: string[];
}

const PART = 100_000;

const part = (text: string): string => (text === '0' ? '' : low(text));

function endingsOf(affixes: string): Map<string, Ending[]> {
  const endings = new Map<string, Ending[]>();
  const patterns = new Map<string, RegExp>();
  for (const line of affixes.split('\n')) {
    const [kind, flag, strip, add, pattern] = line.split(/\s+/);
    if (kind !== 'SFX' || !pattern) continue;
    const fits = patterns.get(pattern) ?? new RegExp(`${low(pattern)}$`);
    patterns.set(pattern, fits);
    const ending = { flag: flag!, strip: part(strip!), fits };
    const others = endings.get(part(add!));
    if (others) others.push(ending);
    else endings.set(part(add!), [ending]);
  }
  return endings;
}

async function readBases(file: string): Promise<string[]> {
  const text = await readFile(file);
  const slice = timeSlicer();
  const parts: string[] = [];
  for (let start = 0, end = 0; end < text.length; start = end) {
    const next = text.indexOf('\n', start + PART);
    end = next < 0 ? text.length : next;
    parts.push(`${text.toString('utf8', start, end).replaceAll('ё', 'е')}\n`);
    await slice();
  }
  return parts;
}

async function load(): Promise<Dictionary> {
  const folder = dirname(createRequire(import.meta.url).resolve('dictionary-ru'));
  const bases = await readBases(join(folder, 'index.dic'));
  return { endings: endingsOf(await readFile(join(folder, 'index.aff'), 'utf8')), bases };
}

let loading: Promise<Dictionary> | undefined;

function dictionary(): Promise<Dictionary> {
  loading ??= load().catch((error: unknown) => {
    loading = undefined;
    throw error;
  });
  return loading;
}

/** Each base that a word may be a form of, with the flag that the base then has. */
function basesOf(word: string, endings: Dictionary['endings']): [string, string][] {
  const bases: [string, string][] = [[word, '']];
  for (let length = 0; length < word.length; length++) {
    const stem = word.slice(0, word.length - length);
    for (const { flag, strip, fits } of endings.get(word.slice(stem.length)) ?? [])
      if (fits.test(stem + strip)) bases.push([stem + strip, flag]);
  }
  return bases;
}

/** Those of the words that the language has. All are in lower case with е for ё. */
export async function russianAmong(words: string[]): Promise<Set<string>> {
  const { endings, bases } = await dictionary();
  const candidates = new Map(
    words.filter((word) => /^[а-я]+$/.test(word)).map((word) => [word, basesOf(word, endings)]),
  );
  const wanted = [...new Set([...candidates.values()].flatMap((all) => all.map(([base]) => base)))].sort();
  if (wanted.length === 0) return new Set();
  // One pass over the text is quicker by far than a table of its 140,000 lines, and needs no memory.
  const flags = new Map<string, string>();
  const pattern = new RegExp(`\\n(${wanted.join('|')})(?:/(.*))?(?=\\n)`, 'g');
  const slice = timeSlicer();
  for (const lines of bases) {
    for (const [, base, those = ''] of lines.matchAll(pattern)) flags.set(base!, (flags.get(base!) ?? '') + those);
    await slice();
  }
  return new Set(
    [...candidates]
      .filter(([, all]) => all.some(([base, flag]) => flags.get(base)?.includes(flag)))
      .map(([word]) => word),
  );
}
