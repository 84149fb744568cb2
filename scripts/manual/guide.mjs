// The one-page guide that the help window shows when the manual is missing. It has no script.
import { cpSync } from 'node:fs';
import { join } from 'node:path';
import { blockMarkup, escaped, inline } from './blocks.mjs';
import { readSource, SOURCES } from './chapters.mjs';
import { head } from './page.mjs';
import { WORDING } from './wording.mjs';

/**
 * Splits a heading such as "Opening {#open}" into its name and anchor. Every second-level heading
 * of the guide needs the anchor: without it the match is null and building the page throws.
 */
const SECTION = /^(.*) \{#(\w+)\}$/;

export const readGuide = (language) => readSource(language, 'guide');

export function guidePage(language) {
  const { title, blocks } = readGuide(language);
  const [subtitle, lead, ...rest] = blocks;
  const contents = [];
  // Fills `contents` while it goes through the blocks, so it must run before the page's text is
  // put together.
  const body = rest.map((block) => {
    const [text] = block.texts;
    // A block with pictures shrinks to its first one, with its first text as the alternative: a
    // clip shows its still poster, as nothing here could play it.
    if (block.pictures) return `<img src="pictures/${block.pictures[0]}" alt="${escaped(text)}">`;
    if (block.kind !== 'h2') return blockMarkup(block);
    const [, name, anchor] = SECTION.exec(text);
    contents.push(`<a href="#${anchor}">${escaped(name)}</a>`);
    // The heading's own link is already in `contents`, so the length is its number, from 1.
    return `<h2 id="${anchor}">${contents.length}. ${escaped(name)}</h2>`;
  });
  return `${head(language, title, { pages: '../', sheet: '../document.css' })}</head><body id="top">
<header><h1>${escaped(title)}</h1><p class="quiet">${inline(subtitle.texts[0])}</p></header>
<p class="notice">${inline(lead.texts[0])}</p><nav>${contents.join('\n')}</nav>
${body.join('\n')}
<footer><a href="#top">↑ ${WORDING[language].top}</a></footer></body></html>
`;
}

export function copyGuidePictures(folder) {
  // The Russian guide alone decides which files are copied, so the guides in other languages must
  // show the same ones.
  for (const file of readGuide('ru').blocks.flatMap(({ pictures = [] }) => pictures))
    cpSync(join(SOURCES, 'pictures', file), join(folder, 'pictures', file));
}
