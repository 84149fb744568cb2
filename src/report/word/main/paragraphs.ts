/** The paragraphs of a Word document, and the labels by which a clinic's form is read. */
// no-i18n-file
import { groupBy } from '../../../dicom/grouping/lists.ts';
import { ancestorOf, attributeOf, findAll, innerText, type XmlElement } from './xml.ts';

export interface Paragraph {
  element: XmlElement;
  text: string;
  /** Its text in the form in which labels are compared. */
  label: string;
  /** The text box that it lies in. Its paragraphs lie inside another one, and are no part of the running text. */
  box?: XmlElement;
  /** The innermost table cell that it lies in. */
  cell?: XmlElement;
}

export const LABELS = { description: 'описание', concl: 'заключение', rec: 'рекомендации' };

const SUBJECT =
  '(?:\\s(?:врача|рентгенолога|врача-рентгенолога|специалиста|исследования|снимк\\S+|\\S+грамм\\S*|изображени\\S+|мрт|кт|мскт))*(?:\\s?/\\s?[a-z]+)?';
/** The spellings of each label. */
const SPELLINGS = [
  [LABELS.description, `(?:описание|протокол описания)${SUBJECT}`],
  [LABELS.concl, `(?:заключение|выводы?)${SUBJECT}`],
  [LABELS.rec, 'рекоменд(?:ации|ация|овано|уется)'],
].map(([label, source]) => ({
  label: label!,
  whole: new RegExp(`^${source}$`),
  inLine: new RegExp(`^[\\s•–-]*${source}\\s?(?::\\s*(?=\\S)|\\.\\s+(?=[А-ЯЁ]))`, 'i'),
}));

/** Where the text begins that follows a label of the report in the same line; 0 when there is none. */
export const afterReportLabel = (text: string): number =>
  SPELLINGS.map(({ inLine }) => inLine.exec(text)?.[0].length ?? 0).find(Boolean) ?? 0;

const SIGNATURE =
  /^(?:подпись|с уважением|(?:доктор|д-р)(?![а-яё])|м\.\s?п\.|мп$|(?:[а-яё]+(?:ий|ый)\s)?врач(?![а-яё])|(?:врач[\s-]*)?(?:рентгенолог|радиолог)(?![а-яё])|исполнитель|зав(?:\.|едующ)|(?:исследование|протокол|описание)\s(?:провел|провёл|выполнил|составил|описал)|описал[аи]?(?![а-яё])|с протоколом ознакомлен)|не является (?:[а-яё]+ )?диагнозом/;
const DATE_LINE = /^дата(?:\s(?:исследования|протокола|описания|заключения|выдачи))?(?:[\s:_.]*$|[\s:]+[\d«"_])/;

/** Where the report ends in a document: at the signature, or at a date that no further label of the report follows. */
export function endOfReport(labels: string[], from: number): number {
  const signature = labels.findIndex((label, i) => i >= from && SIGNATURE.test(label));
  const end = signature < 0 ? labels.length : signature;
  const closing = labels.slice(0, end).findLastIndex((label) => label === LABELS.concl || label === LABELS.rec);
  const date = labels.findIndex((label, i) => i >= Math.max(from, closing + 1) && i < end && DATE_LINE.test(label));
  return date < 0 ? end : date;
}

/** The first place of a label from `from` on; `end` when there is none before it. */
export function findLabel(labels: string[], wanted: string, from: number, end: number): number {
  const place = labels.indexOf(wanted, from);
  return place < 0 ? end : Math.min(place, end);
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

/** In lower case and without colons; each spelling of a label of the report as that label. */
export function labelOf(text: string): string {
  const line = text.toLowerCase().replace(/^[\s:]+|(?<![\s:.])[\s:.]+$/g, '');
  if (line.length > 100) return line;
  // Headings are often spaced out: "О П И С А Н И Е".
  const plain = /^(?:\S ){3,}\S$/.test(line) ? line.replaceAll(' ', '') : line.replace(/\s+/g, ' ');
  return SPELLINGS.find(({ whole }) => whole.test(plain))?.label ?? line;
}

/** The elements of a paragraph itself, without those of the text boxes that hang on it. */
export const ownElements = (paragraph: XmlElement, name: string): XmlElement[] => findAll(paragraph, name, 'w:p');

/** A paragraph's text in its pieces; a tab or a line break is "\t". */
export function textPieces(xml: string, paragraph: XmlElement): { element: XmlElement; text: string }[] {
  const runs = ownElements(paragraph, 'w:r').flatMap(({ children }) => children);
  return runs.flatMap((element) => {
    const text = signText(xml, element);
    return text === undefined ? [] : [{ element, text }];
  });
}

export function readParagraphs(xml: string, root: XmlElement): Paragraph[] {
  return findAll(root, 'w:p').map((element) => {
    const text = textPieces(xml, element)
      .map((piece) => piece.text)
      .join('');
    const holder = ancestorOf(element, 'w:tc', 'w:txbxContent');
    return {
      element,
      text,
      label: labelOf(cleanText(text)),
      box: ancestorOf(element, 'w:txbxContent'),
      cell: holder?.name === 'w:tc' ? holder : undefined,
    };
  });
}

/** The paragraphs parted into the running text and each text box. */
export const storiesOf = (paragraphs: readonly Paragraph[]): Paragraph[][] => [
  ...groupBy(paragraphs, ({ box }) => box).values(),
];

/** Where the report stands: in the running text, else in a text box, which Word stores twice for older readers. */
export function reportStories(paragraphs: readonly Paragraph[]): Paragraph[][] {
  const described = storiesOf(paragraphs).filter((story) => story.some(({ label }) => label === LABELS.description));
  const running = described.find(([first]) => !first!.box);
  return running ? [running] : described;
}
