import { DATA_MARKS } from './dataMarks.ts';
import { afterOne } from './singular.ts';

/**
 * The program is written in Russian, and a Russian text is its own key. `make` turns a dictionary into the
 * translation function of one language. It copes with composed texts: it tries the whole text, then templates
 * with numbered placeholders, then the pieces between fixed separators, each piece by the same rules.
 */
export interface Translate {
  (text: string): string;
  /** What is no text comes back as it is. */
  <V>(value: V): V;
}

const RUSSIAN = /[А-Яа-яЁё]/;
/** With the words up to the next one. */
const PLACEHOLDER = /\{([0-9]+)\}([^{]*)/g;
const SEPARATORS = [' · ', ' — ', ': ', ', ', '. '];
/** Templates and pieces are tried down to this depth; below it a text is only looked up whole. */
const DEEPEST = 4;
/** A key with less fixed text than this would fit almost anything, so its placeholders take numbers alone. */
const LEAST_FIXED_TEXT = 3;
const NUMBER_ONLY = /^[0-9\s.,/+-]*$/;
const CACHE_SIZE = 8000;
const MARKED_DATA = new RegExp(`${DATA_MARKS[0]}[^${DATA_MARKS[1]}]*${DATA_MARKS[1]}`, 'g');
/** Stand for marked data while the text around it is translated. */
const STAND_INS = /[\uE000-\uE0FF]/g;
const FIRST_STAND_IN = 0xe000;

interface Template {
  /** The fixed text before, between and after the placeholders. */
  fixed: string[];
  fixedLength: number;
  value: string;
  /** Its place among all templates, which are tried in order. */
  order: number;
}

export function make(dictionary: Record<string, string> = {}): Translate {
  const exact = new Map<string, string>();
  const templates: Template[] = [];
  /** One for each depth: a piece met deep inside a text is taken less far apart than when it comes by itself. */
  const caches = Array.from({ length: DEEPEST + 2 }, () => new Map<string, string>());

  for (const [key, value] of Object.entries(dictionary ?? {})) {
    if (!value) continue;
    const fixed = key.split(/\{[0-9]+\}/);
    if (fixed.length === 1) exact.set(key, value);
    else templates.push({ fixed, fixedLength: fixed.join('').length, value, order: 0 });
  }
  templates.sort((a, b) => b.fixedLength - a.fixedLength);
  templates.forEach((template, order) => {
    template.order = order;
  });
  const templatesFor = indexTemplates(templates);

  function translate(text: string, depth: number): string {
    if (!RUSSIAN.test(text)) return text;
    const cache = caches[depth]!;
    const known = cache.get(text);
    if (known !== undefined) return known;

    const trimmed = text.trim();
    const key = trimmed.replace(/\s+/g, ' ');
    const translation = lookUp(key, depth);
    const start = text.indexOf(trimmed);
    const result = translation === key ? text : text.slice(0, start) + translation + text.slice(start + trimmed.length);
    if (cache.size > CACHE_SIZE) cache.clear();
    cache.set(text, result);
    return result;
  }

  function lookUp(key: string, depth: number): string {
    const whole = exact.get(key);
    if (whole !== undefined) return whole;
    if (depth > DEEPEST) return key;

    const found = firstMatch(templatesFor(key), key);
    if (found)
      return found.template.value.replace(PLACEHOLDER, (_, i, words) => {
        const value = found.values[Number(i)] ?? '';
        return translate(value, depth + 1) + (value === '1' ? afterOne(words) : words);
      });
    for (const separator of SEPARATORS) {
      const pieces = key.split(separator);
      const translated = pieces.map((piece) => (pieces.length > 1 ? translate(piece, depth + 1) : piece));
      if (translated.some((piece, i) => piece !== pieces[i])) return translated.join(separator);
    }
    return key;
  }

  function translateAround(text: string): string {
    const data = text.match(MARKED_DATA);
    if (!data) return translate(text, 0);
    let count = 0;
    const marked = text.replace(MARKED_DATA, () => String.fromCharCode(FIRST_STAND_IN + count++));
    return translate(marked, 0).replace(STAND_INS, (sign) => data[sign.charCodeAt(0) - FIRST_STAND_IN] ?? sign);
  }

  return ((value: unknown) => (typeof value === 'string' ? translateAround(value) : value)) as Translate;
}

/** Sorts the templates out by the character that a text must begin or end with; few are left to try. */
function indexTemplates(templates: Template[]): (key: string) => Template[][] {
  const lists = new Map<string, Template[]>();
  for (const template of templates) {
    const first = template.fixed[0]!.at(0);
    const last = template.fixed.at(-1)!.at(-1);
    const name = first ? `${first}…` : last ? `…${last}` : '…';
    lists.set(name, [...(lists.get(name) ?? []), template]);
  }
  return (key) => [`${key.at(0)}…`, `…${key.at(-1)}`, '…'].flatMap((name) => [lists.get(name) ?? []]);
}

function firstMatch(lists: Template[][], key: string): { template: Template; values: string[] } | undefined {
  let best: { template: Template; values: string[] } | undefined;
  for (const list of lists)
    for (const template of list) {
      if (best && best.template.order < template.order) break;
      const values = match(template, key);
      if (values) best = { template, values };
    }
  return best;
}

/**
 * The texts that stand for a template's placeholders, or null. Each placeholder ends at the first place where
 * the next fixed text begins; the last fixed text must end the key.
 */
function match({ fixed, fixedLength }: Template, key: string): string[] | null {
  const first = fixed[0]!;
  const last = fixed.at(-1)!;
  if (key.length < fixedLength || !key.startsWith(first) || !key.endsWith(last)) return null;
  const end = key.length - last.length;
  const values: string[] = [];
  let position = first.length;
  for (let i = 1; i < fixed.length - 1; i++) {
    const next = fixed[i]!;
    const found = key.indexOf(next, position);
    if (found < 0 || found + next.length > end) return null;
    values.push(key.slice(position, found));
    position = found + next.length;
  }
  values.push(key.slice(position, end));
  return fixedLength >= LEAST_FIXED_TEXT || values.every((value) => NUMBER_ONLY.test(value)) ? values : null;
}
