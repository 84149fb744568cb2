/** Writing text into paragraphs in the style that they have. */
import { xmlText } from '../../main/xmlText.ts';
import type { PlainParagraph } from '../../plainReport.ts';
import { ownElements, textPieces } from './paragraphs.ts';
import { applyEdits, childOf, type Edit, findAll, outerXml, type XmlElement } from './xml.ts';

const textElement = (text: string) => `<w:t xml:space="preserve">${xmlText(text)}</w:t>`;

export const run = (text: string, properties = ''): string => `<w:r>${properties}${textElement(text)}</w:r>`;

/** Without the end of a section, which must not be repeated with each new paragraph. */
export function paragraphProperties(xml: string, paragraph: XmlElement): string {
  const properties = childOf(paragraph, 'w:pPr');
  if (!properties) return '';
  const at = properties.start;
  const cuts = findAll(properties, 'w:sectPr').map(({ start, end }) => ({
    start: start - at,
    end: end - at,
    text: '',
  }));
  return applyEdits(outerXml(xml, properties), cuts);
}

/** The properties of a paragraph's characters, bold or not whatever they are there. */
function characterProperties(xml: string, paragraph: XmlElement, bold = false): string {
  const properties = ownElements(paragraph, 'w:rPr').find(({ parent }) => parent?.name === 'w:r');
  const kept = (properties?.children ?? []).filter(({ name }) => name !== 'w:b' && name !== 'w:bCs');
  const pieces = kept.map((child) => outerXml(xml, child));
  // The standard fixes the order: style and fonts, then bold.
  if (bold) pieces.splice(kept.filter(({ name }) => name === 'w:rStyle' || name === 'w:rFonts').length, 0, '<w:b/>');
  return pieces.length ? `<w:rPr>${pieces.join('')}</w:rPr>` : '';
}

/** In the style of a sample; each line of a text is a paragraph, and titles are bold. */
export function newParagraphs(xml: string, sample: XmlElement, lines: PlainParagraph[]): string {
  const properties = paragraphProperties(xml, sample);
  const [usual, bold] = [characterProperties(xml, sample), characterProperties(xml, sample, true)];
  const paragraphs = lines.flatMap(({ title, text }) =>
    text.split(/\r?\n/).map((piece, i) => {
      const heading = title && i === 0 ? run(`${title}: `, bold) : '';
      return `<w:p>${properties}${heading}${run(piece, usual)}</w:p>`;
    }),
  );
  return paragraphs.join('');
}

/** The text goes into the first piece of text and the others are emptied, so that runs and fields around it stay. */
export function setText(xml: string, paragraph: XmlElement, text: string): Edit[] {
  const pieces = ownElements(paragraph, 'w:t');
  if (pieces.length) return pieces.map(({ start, end }, i) => ({ start, end, text: textElement(i ? '' : text) }));
  const { start, innerStart, innerEnd, end } = paragraph;
  if (innerStart === end) return [{ start, end, text: `<w:p>${run(text)}</w:p>` }];
  return [{ start: innerEnd, end: innerEnd, text: run(text, characterProperties(xml, paragraph)) }];
}

/** Edits stretches of a paragraph's text, as `textPieces` reads it; each keeps the style that it begins in. */
export function editText(xml: string, paragraph: XmlElement, edits: readonly Edit[]): Edit[] {
  const pieces = textPieces(xml, paragraph);
  if (!edits.length) return [];
  if (!pieces.some(({ element, text }) => element.name === 'w:t' && text.trim()))
    return setText(xml, paragraph, edits.map(({ text }) => text).join(''));
  let next = 0;
  return pieces.flatMap(({ element, text }) => {
    const from = next;
    next += text.length;
    const isInside = ({ start, end }: Edit) =>
      start === end ? start > from && start <= next : start < next && end > from;
    const inside = edits.filter(isInside).map((edit) => ({
      start: Math.max(0, edit.start - from),
      end: edit.end - from,
      text: edit.start >= from ? edit.text : '',
    }));
    if (!inside.length) return [];
    return [
      {
        start: element.start,
        end: element.end,
        text: element.name === 'w:t' ? textElement(applyEdits(text, inside)) : '',
      },
    ];
  });
}
