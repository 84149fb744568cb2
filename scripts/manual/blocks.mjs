// A chapter's blocks as markup.
import { LABEL } from './labels.mjs';

/**
 * Group 1 is the link's text, group 2 the chapter's number. The check of links reads group 2 by
 * its place.
 */
export const CHAPTER_LINK = /\[([^\]]+)\]\(#(\d+)\)/g;

/**
 * One pass over the text, so the & of a reference that it has just made isn't escaped again: "<"
 * gives "&#60;".
 */
export const escaped = (text) => text.replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`);

/**
 * Escaping comes first, or it would turn the tags added after it into visible text. It leaves
 * backticks, asterisks and brackets alone, so the patterns still match.
 */
export const inline = (text) =>
  escaped(text)
    .replace(/`([^`]+)`/g, '<kbd>$1</kbd>')
    .replace(LABEL, '<span class="ui">$1</span>')
    .replace(CHAPTER_LINK, '<a href="$2.html">$1</a>');

const wrapped = (tag, texts) => texts.map((text) => `<${tag}>${inline(text)}</${tag}>`).join('');
const firstOn = (index) => (index ? '' : ' class="on"');

function table({ columns, texts }) {
  // A copy, because splice empties the list as it deals out the rows: columns [2, 2] take texts 1
  // and 2 for the head, then 3 and 4.
  const cells = [...texts];
  const rows = columns.map((count, row) => `<tr>${wrapped(row ? 'td' : 'th', cells.splice(0, count))}</tr>`);
  return `<div class="tw"><table>${rows.join('\n')}</table></div>`;
}

function steps({ pictures, texts }, { pictureFolder }) {
  const stage = pictures.map((file, i) => `<img${firstOn(i)} src="${pictureFolder}/${file}" loading="lazy" alt="">`);
  const list = texts.map((text, i) => `<li${firstOn(i)}><b>${i + 1}</b><span>${inline(text)}</span></li>`);
  return `<figure class="play"><div class="stage">${stage.join('')}</div><div class="bar"><i></i></div>
<ol class="steps">${list.join('\n')}</ol></figure>`;
}

const clip = ({ pictures: [poster, recording], texts }, { pictureFolder, words }) =>
  `<figure class="manual-clip"><img src="${pictureFolder}/${poster}" data-recording="${pictureFolder}/${recording}" alt="">
<figcaption>${wrapped('span', texts)}<button type="button" data-stop="${words.stop}" aria-pressed="false">${words.play}</button></figcaption></figure>`;

/**
 * Only steps and clips read `page`; the guide calls this without it. Headings and paragraphs reach
 * the last line, where their kind is the tag itself.
 */
export function blockMarkup(block, page) {
  const { kind, texts } = block;
  if (kind === 'table') return table(block);
  if (kind === 'steps') return steps(block, page);
  if (kind === 'clip') return clip(block, page);
  if (kind === 'note') return `<p class="note">${inline(texts[0])}</p>`;
  return kind === 'ul' || kind === 'ol' ? `<${kind}>${wrapped('li', texts)}</${kind}>` : wrapped(kind, texts);
}
