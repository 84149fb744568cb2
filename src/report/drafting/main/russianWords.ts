// no-i18n-file: Russian letters
/** The Russian language's own words, in any form, from a spelling dictionary. It knows few names, and no rare ones. */
import { readFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { low } from '../../../base/wordEdges.ts';

/** What a form adds to its base, once the base has lost `strip`. */
interface Ending {
  flag: string;
  strip: string;
  fits: RegExp;
}

interface Dictionary {
  /** By what they add. */
  endings: Map<string, Ending[]>;
  /** A line for each base, with the flags of the endings that it takes; names have a capital. */
  bases: string;
}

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

async function load(): Promise<Dictionary> {
  const folder = dirname(createRequire(import.meta.url).resolve('dictionary-ru'));
  const [affixes, bases] = await Promise.all(
    ['index.aff', 'index.dic'].map((file) => readFile(join(folder, file), 'utf8')),
  );
  return { endings: endingsOf(affixes!), bases: `${bases!.replaceAll('ё', 'е')}\n` };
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
  for (const [, base, those = ''] of bases.matchAll(new RegExp(`\\n(${wanted.join('|')})(?:/(.*))?(?=\\n)`, 'g')))
    flags.set(base!, (flags.get(base!) ?? '') + those);
  return new Set(
    [...candidates]
      .filter(([, all]) => all.some(([base, flag]) => flags.get(base)?.includes(flag)))
      .map(([word]) => word),
  );
}
