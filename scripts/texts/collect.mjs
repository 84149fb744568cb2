// Finds every Russian text that the program may show, in the form in which the translation looks it up.
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { textsInCode } from './code.mjs';
import { textsInMarkup } from './markup.mjs';

const ROOT = fileURLToPath(new URL('../..', import.meta.url));
const RUSSIAN = /[А-Яа-яЁё]/;

/** Written in each language, or the translations themselves; and the page for patients, which stays Russian. */
const APART = /^src\/(i18n|pages\/legal)\/|pictureViewer\.html$/;
/** Data that is shown as it is. Other data files hold word lists and the like. */
const SHOWN_DATA = ['src/shell/main/output/whatsnew.json'];

function textsInData(json) {
  const texts = [];
  JSON.parse(json, (_, value) => {
    if (typeof value === 'string') texts.push({ text: value });
    return value;
  });
  return texts;
}

function textsIn(file) {
  const source = () => readFileSync(join(ROOT, file), 'utf8');
  if (SHOWN_DATA.includes(file)) return textsInData(source());
  if (file.endsWith('.html')) return textsInMarkup(source()).map((text) => ({ text }));
  if (/(?<!\.test|\.d)\.ts$/.test(file)) return textsInCode(source(), file);
  return [];
}

/** Each text with the place where it was found first. Paragraphs are shown, and so translated, each by itself. */
export function collectTexts() {
  const places = new Map();
  const files = readdirSync(join(ROOT, 'src'), { recursive: true }).map((name) => `src/${name.replaceAll('\\', '/')}`);
  for (const file of files.filter((name) => !APART.test(name)).sort())
    for (const { text, line } of textsIn(file))
      for (const paragraph of text.split(/\n\s*\n/)) {
        const key = paragraph.trim().replace(/\s+/g, ' ');
        if (RUSSIAN.test(key) && !places.has(key)) places.set(key, line ? `${file}:${line}` : file);
      }
  return places;
}
