// Makes the manual's pages and search indexes from the same sources, so that they never disagree.
import { cpSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { LANGUAGES, readChapters, SOURCES } from './chapters.mjs';
import { copyGuidePictures, guidePage } from './guide.mjs';
import { chapterPage, entryPage, folderOf } from './page.mjs';

function searchIndex(chapters) {
  const entries = chapters.map(({ number, title, blocks }) => {
    // The texts keep their markup signs, such as the asterisks around labels. They are in lower
    // case with single spaces, so only a query in lower case can match; the title stays as
    // written.
    const text = blocks.flatMap(({ texts }) => texts).join(' ');
    return JSON.stringify({ n: number, t: title, x: text.replace(/\s+/g, ' ').trim().toLowerCase() });
  });
  // Sets a global, since the chapter pages load the index with a script tag, before manual.js.
  return `window.MANUAL = [${entries.join(', ')}];\n`;
}

/**
 * Chapters go into "manual" below the help folder, the guides into the help folder itself, as
 * index.html for Russian and index.en.html for English.
 */
export function writeManual(helpFolder) {
  const target = join(helpFolder, 'manual');
  for (const language of LANGUAGES) {
    const folder = join(target, folderOf(language));
    const chapters = readChapters(language);
    mkdirSync(folder, { recursive: true });
    // The file is named by the chapter's number, while the page is built from its index in the
    // list.
    for (const [place, { number }] of chapters.entries())
      writeFileSync(join(folder, `${number}.html`), chapterPage(language, chapters, place));
    writeFileSync(join(folder, 'index.html'), entryPage(language));
    writeFileSync(join(folder, 'search.js'), searchIndex(chapters));
    writeFileSync(join(helpFolder, language === 'ru' ? 'index.html' : `index.${language}.html`), guidePage(language));
  }
  copyGuidePictures(helpFolder);
  cpSync(join(SOURCES, 'pictures'), join(target, 'pictures'), { recursive: true });
  // Last: it tells the help window that the manual is whole.
  writeFileSync(join(target, 'ready'), '');
}
