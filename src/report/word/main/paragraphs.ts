/** The paragraphs of a Word document, and the labels by which a clinic's form is read. */
// no-i18n-file
import { ancestorOf, attributeOf, findAll, innerText, type XmlElement } from './xml.ts';

export interface Paragraph {
  element: XmlElement;
  /** Its text in the form in which labels are compared. */
  label: string;
  /** The text box that it lies in. Its paragraphs lie inside another one, and are no part of the running text. */
  box?: XmlElement;
  /** The innermost table cell that it lies in. */
  cell?: XmlElement;
}

export const LABELS = { description: 'описание', concl: 'заключение', rec: 'рекомендации' };

export const endsBody = (label: string): boolean =>
  label === 'дата' || label === 'подпись' || label.startsWith('врач-рентгенолог');

/** The first place of a label from `from` on; `end` when there is none before it. */
export function findLabel(labels: string[], wanted: string | typeof endsBody, from: number, end: number): number {
  for (let i = from; i < end; i++) if (typeof wanted === 'string' ? labels[i] === wanted : wanted(labels[i]!)) return i;
  return end;
}

/** Signs that a run holds as elements of their own. */
const SIGNS: Record<string, string> = {
  'w:tab': '\t',
  'w:ptab': '\t',
  'w:br': '\t',
  'w:cr': '\t',
  'w:noBreakHyphen': '-',
  'w:softHyphen': '',
};
/** The places of common signs in the font Symbol. */
const SYMBOLS: Record<number, string> = {
  45: '−',
  109: 'µ',
  162: '′',
  163: '≤',
  173: '↑',
  175: '↓',
  176: '°',
  177: '±',
  178: '″',
  179: '≥',
  180: '×',
  183: '•',
  187: '≈',
};

/** What an element of a run reads as; undefined for one that is no text. */
export function signText(xml: string, element: XmlElement): string | undefined {
  if (element.name === 'w:t') return innerText(xml, element);
  if (element.name === 'w:sym') return SYMBOLS[Number.parseInt(attributeOf(xml, element, 'w:char'), 16) & 0xff] ?? '';
  return SIGNS[element.name];
}

/** With plain blanks and hyphens, and without what Word writes into an empty control. */
export const cleanText = (text: string): string =>
  text
    .replace(/[\u00a0\u2000-\u200a\u202f]/g, ' ')
    .replace(/[\u00ad\u200b-\u200f\u202a-\u202e\u2060\ufeff]/g, '')
    .replace(/[\u2010\u2011]/g, '-')
    .replace(/[\uf020-\uf0ff]/g, (sign) => SYMBOLS[sign.charCodeAt(0) & 0xff] ?? '')
    .replace(/Место для ввода текста\.?/g, '')
    .trim();

export const labelOf = (text: string): string => text.toLowerCase().replace(/^[\s:]+|(?<![\s:])[\s:]+$/g, '');

/** The elements of a paragraph itself, without those of the text boxes that hang on it. */
export const ownElements = (paragraph: XmlElement, name: string): XmlElement[] => findAll(paragraph, name, 'w:p');

export function readParagraphs(xml: string, root: XmlElement): Paragraph[] {
  return findAll(root, 'w:p').map((element) => {
    const texts = ownElements(element, 'w:t').map((text) => innerText(xml, text));
    const holder = ancestorOf(element, 'w:tc', 'w:txbxContent');
    return {
      element,
      label: labelOf(cleanText(texts.join(''))),
      box: ancestorOf(element, 'w:txbxContent'),
      cell: holder?.name === 'w:tc' ? holder : undefined,
    };
  });
}

/** The paragraphs parted into the running text and each text box. */
export function storiesOf(paragraphs: readonly Paragraph[]): Paragraph[][] {
  const stories = new Map<XmlElement | undefined, Paragraph[]>();
  for (const paragraph of paragraphs) {
    if (!stories.has(paragraph.box)) stories.set(paragraph.box, []);
    stories.get(paragraph.box)!.push(paragraph);
  }
  return [...stories.values()];
}

/** Where the report stands: in the running text, else in a text box, which Word stores twice for older readers. */
export function reportStories(paragraphs: readonly Paragraph[]): Paragraph[][] {
  const described = storiesOf(paragraphs).filter((story) => story.some(({ label }) => label === LABELS.description));
  const running = described.find(([first]) => !first!.box);
  return running ? [running] : described;
}
