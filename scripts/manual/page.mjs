// The frame that every chapter page has, and a language's entry page.
import { blockMarkup, escaped, inline } from './blocks.mjs';
import { WORDING } from './wording.mjs';

/**
 * As connect-src is 'none', a page can't fetch anything: the search index has to come as a script
 * file. Inline scripts don't run either, while inline styles do.
 */
const CONTENT_POLICY =
  "default-src 'none'; script-src 'self'; style-src 'self' 'unsafe-inline'; font-src 'self'; img-src 'self' data:; " +
  "connect-src 'none'; object-src 'none'; base-uri 'none'; form-action 'none'; frame-src 'none'";

/** Russian lies in the manual's own folder, with what all languages share. */
export const folderOf = (language) => (language === 'ru' ? '' : `${language}/`);
/**
 * The way from a language's page up to the manual's folder, where the style sheet, the script and
 * the pictures are shared.
 */
const pathToTop = (language) => (language === 'ru' ? '' : '../');

/** `pages` leads from the page to the folder of the program's pages. */
export const head = (
  language,
  title,
  { pages = `${pathToTop(language)}../../`, sheet = `${pathToTop(language)}manual.css` } = {},
) => `<!doctype html>
<html lang="${language}" data-theme="dark"><head><meta charset="utf-8"><meta name="google" content="notranslate">
<meta http-equiv="Content-Security-Policy" content="${CONTENT_POLICY}">
<title>${escaped(title)}</title><link rel="icon" href="${pages}quillora.png">
<link rel="stylesheet" href="${sheet}">`;

function sideColumn(language, chapters, chapter) {
  const words = WORDING[language];
  const languages = Object.entries(WORDING).map(([code, { name }]) => {
    // Up to the manual's folder, then down: from an English page chapter 3 is "../ka/3.html" in
    // Georgian and "../3.html" in Russian. This relies on a chapter having the same number in
    // every language.
    const address = `${pathToTop(language)}${folderOf(code)}${chapter.number}.html`;
    return `<a href="${address}" lang="${code}"${code === language ? ' aria-current="page"' : ''}>${name}</a>`;
  });
  const links = chapters.map(({ number, title, part }, i) => {
    // A part's name stands above its first chapter only. The first chapter has none before it, so
    // it gets a heading; chapters of one part must follow each other, or the name would repeat.
    const heading = part === chapters[i - 1]?.part ? '' : `<div class="part">${escaped(part)}</div>`;
    const classes = number === chapter.number ? 'ch cur' : 'ch';
    return `${heading}<a class="${classes}" href="${number}.html"><i>${number}</i>${escaped(title)}</a>`;
  });
  return `<aside><a class="wordmark" href="index.html"><b>Q</b>UILLOR<b>A</b><small>${words.manual} · Version 1</small></a>
<div class="languages" role="group" aria-label="${words.languages}">${languages.join('')}</div>
<div class="search"><input type="search" placeholder="${words.search}" aria-label="${words.search}"></div>
<div class="found" hidden></div><nav>${links.join('\n')}</nav></aside>`;
}

/**
 * The first and last chapters lack a neighbour; an empty span takes the link's place, so the row
 * has two children on every page.
 */
function footLinks(words, before, after) {
  const link = (chapter, attributes, line) =>
    `<a${attributes} href="${chapter.number}.html">${line}<b>${escaped(chapter.title)}</b></a>`;
  const left = before ? link(before, '', `← ${words.chapter} ${before.number}`) : '<span></span>';
  const right = after ? link(after, ' class="r"', `${words.chapter} ${after.number} →`) : '<span></span>';
  return `<div class="next">${left}${right}</div>`;
}

/**
 * `place` is the chapter's index in `chapters`, not its number; the neighbours for the links at
 * the foot are found by it.
 */
export function chapterPage(language, chapters, place) {
  const chapter = chapters[place];
  const words = WORDING[language];
  const page = { words, pictureFolder: `${pathToTop(language)}pictures` };
  // The lead is set apart because it goes under the title with a style of its own; the rest become
  // the body.
  const [lead, ...blocks] = chapter.blocks;
  // The first list is the summary. It is recognised below as the same object, so later lists stay
  // ordinary.
  const summary = blocks.find(({ kind }) => kind === 'ul');
  const body = blocks.map((block) => {
    const markup = blockMarkup(block, page);
    return block === summary ? `<div class="short"><b>${words.summary}</b>${markup}</div>` : markup;
  });
  // `head` leaves the head element open, so each page closes it itself and can add to it first, as
  // the entry page does with its refresh.
  return `${head(language, `${chapter.title} · ${words.manual} Quillora`)}</head><body>
${sideColumn(language, chapters, chapter)}
<main><div class="kicker">${words.chapter} ${chapter.number} · ${escaped(chapter.part)}</div>
<h1>${escaped(chapter.title)}</h1><p class="lead">${inline(lead.texts[0])}</p>
${words.pictureNote ? `<p class="note">${words.pictureNote}</p>` : ''}
${body.join('\n')}
${footLinks(words, chapters[place - 1], chapters[place + 1])}</main>
<script src="search.js"></script><script src="${pathToTop(language)}manual.js"></script></body></html>
`;
}

/**
 * Has no content of its own: it leads on to chapter 1 at once, without a script.
 */
export const entryPage = (language) => `${head(language, `${WORDING[language].manual} Quillora`)}
<meta http-equiv="refresh" content="0; url=1.html"></head><body></body></html>
`;
