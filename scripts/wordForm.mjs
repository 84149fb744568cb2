import { createWriteStream, mkdirSync, readFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { pipeline } from 'node:stream/promises';
import yazl from 'yazl';

const WORD = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main';
const RELATIONS = 'http://schemas.openxmlformats.org/package/2006/relationships';
const OFFICE = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
const TYPES = 'http://schemas.openxmlformats.org/package/2006/content-types';
const MAIN = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml';
const HEAD = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>';

/** Half points of text size by the page's element. */
const SIZES = { h1: 32, h2: 24, p: 22 };

/**
 * Makes a Word form out of the article of a page, so that the form and the page never differ. The article
 * may hold headings and paragraphs of plain text.
 */
export async function writeWordForm(pageFile, target) {
  const article = readFileSync(pageFile, 'utf8').match(/<article>(.*)<\/article>/s)[1];
  const paragraphs = [...article.matchAll(/<(h1|h2|p)>(.*?)<\/\1>/gs)].map(([, tag, text]) => {
    const bold = tag === 'p' ? '' : '<w:b/>';
    const middle = tag === 'h1' ? '<w:jc w:val="center"/>' : '';
    const look = `<w:rPr>${bold}<w:sz w:val="${SIZES[tag]}"/></w:rPr>`;
    const line = text.replace(/\s+/g, ' ').trim();
    return `<w:p><w:pPr><w:spacing w:after="160"/>${middle}</w:pPr><w:r>${look}<w:t xml:space="preserve">${line}</w:t></w:r></w:p>`;
  });
  // A4 with margins of 2 cm, in twentieths of a point.
  const page =
    '<w:sectPr><w:pgSz w:w="11906" w:h="16838"/><w:pgMar w:top="1134" w:right="1134" w:bottom="1134" w:left="1134" w:header="0" w:footer="0" w:gutter="0"/></w:sectPr>';
  const parts = {
    '[Content_Types].xml': `<Types xmlns="${TYPES}"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Override PartName="/word/document.xml" ContentType="${MAIN}"/></Types>`,
    '_rels/.rels': `<Relationships xmlns="${RELATIONS}"><Relationship Id="rId1" Type="${OFFICE}/officeDocument" Target="word/document.xml"/></Relationships>`,
    'word/document.xml': `<w:document xmlns:w="${WORD}"><w:body>${paragraphs.join('')}${page}</w:body></w:document>`,
  };

  const zip = new yazl.ZipFile();
  for (const [name, content] of Object.entries(parts)) zip.addBuffer(Buffer.from(HEAD + content), name);
  zip.end();
  mkdirSync(dirname(target), { recursive: true });
  await pipeline(zip.outputStream, createWriteStream(target));
}
