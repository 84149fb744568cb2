// Holds the manual's sources against the program and against each other. Each check gives its faults, a line each.
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { collectTexts } from '../texts/collect.mjs';
import { CHAPTER_LINK } from './blocks.mjs';
import { LANGUAGES, parseBlocks, readChapters, SOURCES } from './chapters.mjs';
import { readGuide } from './guide.mjs';
import { bareLabel, LABEL } from './labels.mjs';

const MOST_STEPS = 10;
/**
 * Ё and ё are named apart because they lie outside the ranges А-Я and а-я.
 */
const RUSSIAN = /[А-Яа-яЁё]/;

const allChapters = () => LANGUAGES.flatMap(readChapters);
/**
 * Parses the source anew because `blocks` holds labels already translated, while the dictionary is
 * searched by the Russian ones. The title's text is included here.
 */
const textsOf = ({ source }) => parseBlocks(source).flatMap(({ texts }) => texts);
const found = (chapter, pattern, group) =>
  textsOf(chapter).flatMap((text) => [...text.matchAll(pattern)].map((match) => match[group]));
const picturesOf = ({ blocks }) => blocks.flatMap(({ pictures = [] }) => pictures);
/**
 * A fault repeated within one file is given once. The check may return a list or be a generator,
 * since Set takes either.
 */
const faultsOf = (check, sources = allChapters()) =>
  sources.flatMap((one) => [...new Set(check(one))].map((line) => `${one.file}: ${line}`));

function programSource() {
  const folder = join(SOURCES, '../src');
  const files = readdirSync(folder, { recursive: true }).filter((name) => /(?<!\.test)\.(ts|html)$/.test(name));
  // With the dictionaries' folder in the text, a label that stands only there would pass for one
  // used in the code.
  const code = files.filter((name) => !name.startsWith('i18n'));
  return code.map((name) => readFileSync(join(folder, name), 'utf8')).join('\n');
}

/** A label such as "MIP" is in no dictionary; it must stand in the code as a text of its own. */
export function unknownLabels() {
  const labels = new Set([...collectTexts().keys()].map(bareLabel));
  const source = programSource();
  // The text need only begin with the label, right after a quote or a tag's end: "MIP" is found in
  // 'MIP' and in >MIP<.
  const inCode = (label) => ["'", '`', '"', '>'].some((opening) => source.includes(opening + label));
  // A label with any Russian letter must be in the collected texts, compared without the signs
  // around it; others are sought in the code.
  const known = (label) => (RUSSIAN.test(label) ? labels.has(bareLabel(label)) : inCode(label));
  return faultsOf(
    (chapter) => found(chapter, LABEL, 1).filter((label) => !known(label)),
    [...allChapters(), ...LANGUAGES.map(readGuide)],
  );
}

export function brokenLinks() {
  // The Russian chapters set the numbers that links in every language may use.
  const numbers = new Set(readChapters('ru').map(({ number }) => String(number)));
  const pictures = readdirSync(join(SOURCES, 'pictures'));
  const shown = new Set(allChapters().flatMap(picturesOf));
  // Three kinds of fault: links to no chapter, pictures that aren't in the folder, and pictures in
  // the folder that no chapter shows.
  return [
    ...faultsOf((chapter) => found(chapter, CHAPTER_LINK, 2).filter((number) => !numbers.has(number))),
    ...faultsOf((chapter) => picturesOf(chapter).filter((file) => !pictures.includes(file))),
    ...pictures.filter((file) => !shown.has(file)).map((file) => `${file}: shown nowhere`),
  ];
}

export function malformedChapters() {
  const russian = new Map(readChapters('ru').map((chapter) => [chapter.number, chapter]));
  // Pictures and heading levels in page order as one string, such as "a.jpg,b.jpg h2,h3", so that
  // two chapters compare with a plain !==.
  const outline = (chapter) =>
    `${picturesOf(chapter)} ${chapter.blocks.map(({ kind }) => kind).filter((kind) => kind[0] === 'h')}`;
  return faultsOf(function* (chapter) {
    const { blocks, source, number } = chapter;
    // The title is already taken off `blocks`, so the first one left must be the lead.
    if (!source.startsWith('# ') || blocks[0].kind !== 'p') yield 'no title and lead';
    // More paragraphs may follow the lead, but the first block of another kind must be the summary
    // list. A chapter of paragraphs alone is a fault too.
    if (blocks.find(({ kind }) => kind !== 'p')?.kind !== 'ul') yield 'no summary after the lead';
    for (const { kind, texts, columns } of blocks) {
      if (kind === 'steps' && texts.length > MOST_STEPS) yield `more than ${MOST_STEPS} steps`;
      if (columns?.some((count) => count !== columns[0])) yield `uneven table: ${texts[0]}`;
      for (const text of texts) {
        // Well-formed markup is taken out first, so any asterisks, backtick or link sign still
        // there was left unclosed or misplaced. Angle brackets are sought in the full text, so
        // they count even between backticks.
        const plain = text
          .replace(/`[^`]+`/g, '')
          .replace(LABEL, '')
          .replace(CHAPTER_LINK, '');
        if (/[<>]/.test(text) || /\*\*|`|\]\(|^#/.test(plain)) yield `stray markup: ${text.slice(0, 80)}`;
      }
    }
    if (outline(chapter) !== outline(russian.get(number))) yield 'other pictures or headings than the Russian chapter';
  });
}
