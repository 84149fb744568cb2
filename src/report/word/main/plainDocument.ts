/** The document of a report that has no form. */
import { type PlainParagraph, paragraphText } from '../../plainReport.ts';
import { run } from './runs.ts';
import { CONTENT_TYPES, DOCUMENT, NAMESPACES, type WordPackage } from './wordPackage.ts';

/**
 * Goes before each part's XML in `plainDocument`, so the constants below must not carry a
 * declaration of their own.
 */
const DECLARATION = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>';
const FONT = 'Times New Roman';
/** Justified, with 6 pt after it. */
const PARAGRAPH = '<w:pPr><w:spacing w:after="120"/><w:jc w:val="both"/></w:pPr>';
/** A4 and its margins, in twentieths of a point. */
const PAGE =
  '<w:sectPr><w:pgSz w:w="11906" w:h="16838"/>' +
  '<w:pgMar w:top="1134" w:right="850" w:bottom="1134" w:left="1418" w:header="708" w:footer="708" w:gutter="0"/>' +
  '</w:sectPr>';

/**
 * The override gives the main part its own type; by its extension alone it would count as plain
 * `application/xml`.
 */
const TYPES =
  `<Types xmlns="${NAMESPACES.contentTypes}">` +
  '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>' +
  '<Default Extension="xml" ContentType="application/xml"/>' +
  `<Override PartName="/${DOCUMENT}" ` +
  'ContentType="application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml"/></Types>';
/**
 * Leads a reader from the package root to the main part.
 */
const RELATIONSHIPS =
  `<Relationships xmlns="${NAMESPACES.relationships}">` +
  `<Relationship Id="rId1" Type="${NAMESPACES.r}/officeDocument" Target="${DOCUMENT}"/></Relationships>`;

function paragraphXml(paragraph: PlainParagraph): string {
  const fonts = `<w:rFonts w:ascii="${FONT}" w:hAnsi="${FONT}" w:cs="${FONT}"/>`;
  // The size is in half-points, so 24 is 12 pt. The schema fixes the order: fonts, bold, size.
  const look = `<w:rPr>${fonts}${paragraph.bold ? '<w:b/>' : ''}<w:sz w:val="24"/></w:rPr>`;
  // Each line becomes a paragraph of its own: "A\n\nB" gives three, the middle one empty, and an
  // empty text still gives one.
  const lines = paragraphText(paragraph).split(/\r?\n/);
  return lines.map((line) => `<w:p>${PARAGRAPH}${run(line, look)}</w:p>`).join('');
}

export function plainDocument(paragraphs: PlainParagraph[]): WordPackage {
  // The section properties must be the last child of the body.
  const body = paragraphs.map(paragraphXml).join('') + PAGE;
  const parts = {
    [CONTENT_TYPES]: TYPES,
    '_rels/.rels': RELATIONSHIPS,
    [DOCUMENT]: `<w:document xmlns:w="${NAMESPACES.w}"><w:body>${body}</w:body></w:document>`,
  };
  // `Buffer.from` writes UTF-8, as the declaration says.
  return new Map(Object.entries(parts).map(([name, xml]) => [name, Buffer.from(DECLARATION + xml)]));
}
