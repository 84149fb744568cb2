/** The texts of a Word document as a template takes them. */
// no-i18n-file
import { LONGEST_TEXT } from '../../main/cleanParts.ts';
import {
  afterReportLabel,
  cleanText,
  LABELS,
  type Paragraph,
  readParagraphs,
  reportStories,
  signText,
} from '../../word/main/paragraphs.ts';
import { ancestorOf, attributeOf, childOf, parseXml, type XmlElement } from '../../word/main/xml.ts';

/** A drop-down list, of either age of Word, or a combo box as a choice; undefined for any other control. */
function choiceOf(xml: string, control: XmlElement): string | undefined {
  const properties = childOf(control, 'w:sdtPr') ?? control;
  const list = ['w:dropDownList', 'w:comboBox', 'w:ddList'].map((name) => childOf(properties, name)).find(Boolean);
  const options = (list?.children ?? [])
    .map((item) => attributeOf(xml, item, item.name === 'w:listEntry' ? 'w:val' : 'w:displayText').trim())
    .filter((option) => option && !/^выберите/i.test(option));
  return options.length > 1 ? `⟨${options.join('|')}⟩` : undefined;
}

function textIn(xml: string, element: XmlElement): string {
  const pieces = element.children.map((child) => {
    // Tab stops are no tabs, a text box has paragraphs of its own, and moved text stands where it went.
    if (['w:pPr', 'w:txbxContent', 'w:moveFrom'].includes(child.name)) return '';
    const choice = child.name === 'w:sdt' || child.name === 'w:ffData' ? choiceOf(xml, child) : undefined;
    return choice ?? signText(xml, child)?.replace('\t', ' ') ?? textIn(xml, child);
  });
  return pieces.join('');
}

/** «Заключение: патологии нет» has its label in the same line. */
function withBareLabel(text: string): string[] {
  const start = afterReportLabel(text);
  return start ? [text.slice(0, start).trimEnd(), text.slice(start)] : [text];
}

const TITLE = /^[A-ZА-ЯЁ][^:;.!?\d]{2,58}:?$/;
const rowOf = ({ cell }: Paragraph) => cell && ancestorOf(cell, 'w:tr');

/** In a table with a row for each organ, the first cell is the title of what the next one says. */
function joinedRows(paragraphs: { of: Paragraph; text: string }[]): string[] {
  const isTitle = (i: number): boolean => {
    const [before, one, next] = [paragraphs[i - 1], paragraphs[i]!, paragraphs[i + 1]];
    const row = rowOf(one.of);
    if (!row || !next || rowOf(next.of) !== row || next.of.cell === one.of.cell) return false;
    const isLabel = Object.values(LABELS).includes(next.of.label);
    return (!before || rowOf(before.of) !== row) && TITLE.test(one.text) && !isLabel;
  };
  return paragraphs.flatMap(({ text }, i) => {
    if (isTitle(i)) return [];
    return i && isTitle(i - 1) ? `${paragraphs[i - 1]!.text.replace(/:$/, '')}: ${text}` : text;
  });
}

/** Those that hold text, in their order. */
export function templateParagraphs(xml: string): string[] {
  const all = readParagraphs(xml, parseXml(xml));
  const story = reportStories(all)[0] ?? all.filter(({ box }) => !box);
  const texts = story.map((of) => ({ of, text: cleanText(textIn(xml, of.element).slice(0, LONGEST_TEXT)) }));
  return joinedRows(texts.filter(({ text }) => text)).flatMap(withBareLabel);
}
