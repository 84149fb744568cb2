/** The texts of a Word document as a template takes them. */
// no-i18n-file
import { LONGEST_TEXT } from '../../main/cleanParts.ts';
import { cleanText, readParagraphs, reportStories } from '../../word/main/paragraphs.ts';
import { attributeOf, childOf, innerText, parseXml, type XmlElement } from '../../word/main/xml.ts';

/** A drop-down list or a combo box as a choice; undefined for any other control. */
function choiceOf(xml: string, control: XmlElement): string | undefined {
  const properties = childOf(control, 'w:sdtPr');
  const list = childOf(properties, 'w:dropDownList') ?? childOf(properties, 'w:comboBox');
  const options = (list?.children ?? [])
    .map((item) => attributeOf(xml, item, 'w:displayText').trim())
    .filter((option) => option && !/^выберите/i.test(option));
  return options.length > 1 ? `⟨${options.join('|')}⟩` : undefined;
}

function textIn(xml: string, element: XmlElement): string {
  const pieces = element.children.map((child) => {
    if (child.name === 'w:t') return innerText(xml, child);
    if (child.name === 'w:tab' || child.name === 'w:br') return ' ';
    // Tab stops are no tabs, and a text box has paragraphs of its own.
    if (child.name === 'w:pPr' || child.name === 'w:txbxContent') return '';
    return (child.name === 'w:sdt' && choiceOf(xml, child)) || textIn(xml, child);
  });
  return pieces.join('');
}

/** Those that hold text, in their order. */
export function templateParagraphs(xml: string): string[] {
  const all = readParagraphs(xml, parseXml(xml));
  const story = reportStories(all)[0] ?? all.filter(({ box }) => !box);
  return story.map(({ element }) => cleanText(textIn(xml, element).slice(0, LONGEST_TEXT))).filter(Boolean);
}
