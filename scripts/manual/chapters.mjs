// Reads the manual's sources (see manual/README.md) into chapters made of blocks.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { labelsIn } from './labels.mjs';

export const SOURCES = fileURLToPath(new URL('../../manual', import.meta.url));
export const LANGUAGES = ['ru', 'en', 'ka'];

const STEP = /^!\[\]\(([^)]+)\) +(.*)$/;
const CLIP = /^!\[(.+)\]\((.+)\.webp\)$/;
const joined = (lines) => lines.map((line) => line.trim()).join(' ');

/** An item runs on to the next line that begins with `mark`. */
function itemsOf(lines, mark) {
  const items = [];
  for (const line of lines)
    if (mark.test(line)) items.push([line.replace(mark, '')]);
    else items.at(-1).push(line);
  return items.map(joined);
}

function numbered(lines) {
  const items = itemsOf(lines, /^\d+\. /);
  const steps = items.map((item) => STEP.exec(item));
  if (!steps.every(Boolean)) return { kind: 'ol', texts: items };
  return { kind: 'steps', pictures: steps.map((step) => `${step[1]}.jpg`), texts: steps.map((step) => step[2]) };
}

function table([head, , ...body]) {
  const cellsOf = (line) =>
    line
      .trim()
      .split(/(?<!\\)\|/)
      .slice(1, -1);
  const rows = [head, ...body].map((line) => cellsOf(line).map((cell) => cell.trim().replaceAll('\\|', '|')));
  return { kind: 'table', columns: rows.map((row) => row.length), texts: rows.flat() };
}

/** Every block has its `texts` in page order, so the search index and the checks need not know its kind. */
function blockOf(lines) {
  const [first] = lines;
  const heading = /^(#{1,3}) (.*)$/.exec(first);
  if (heading) return { kind: `h${heading[1].length}`, texts: [heading[2]] };
  if (first.startsWith('- ')) return { kind: 'ul', texts: itemsOf(lines, /^- /) };
  if (/^\d+\. /.test(first)) return numbered(lines);
  if (first.startsWith('|')) return table(lines);
  if (first.startsWith('> ')) return { kind: 'note', texts: [joined(lines.map((line) => line.replace(/^> ?/, '')))] };
  const clip = CLIP.exec(joined(lines));
  if (clip) return { kind: 'clip', pictures: [`${clip[2]}.jpg`, `${clip[2]}.webp`], texts: [clip[1]] };
  return { kind: 'p', texts: [joined(lines)] };
}

export function parseBlocks(source) {
  return source
    .replaceAll('\r', '')
    .replace(/^#{1,3} .*$/gm, '\n$&\n')
    .trim()
    .split(/\n\s*\n/)
    .map((block) => blockOf(block.split('\n')));
}

/** One source file, its labels as the program shows them in that language. */
export function readSource(language, name, translateLabels = labelsIn(language)) {
  const file = `${language}/${name}.md`;
  const source = readFileSync(join(SOURCES, file), 'utf8');
  const [title, ...blocks] = parseBlocks(source).map((block) => ({
    ...block,
    texts: block.texts.map(translateLabels),
  }));
  return { file, source, title: title.texts[0], blocks };
}

/** The chapters of one language in reading order. */
export function readChapters(language) {
  const translateLabels = labelsIn(language);
  const parts = JSON.parse(readFileSync(join(SOURCES, 'contents.json'), 'utf8'));
  return parts.flatMap((part) =>
    part.chapters.map((name) => ({
      ...readSource(language, name, translateLabels),
      number: Number.parseInt(name, 10),
      part: part.title[language],
    })),
  );
}
