/**
 * Word's XML as a tree of places in its text. A form is changed by edits of that text, so everything that no edit
 * touches stays byte for byte.
 */

export interface XmlElement {
  name: string;
  /** Of the whole element, and of what lies between its tags. */
  start: number;
  end: number;
  innerStart: number;
  innerEnd: number;
  parent?: XmlElement;
  children: XmlElement[];
}

/** Puts a text in the place of the characters from `start` up to `end`. */
export interface Edit {
  start: number;
  end: number;
  text: string;
}

/** Word's own documents stay far below; a deeper one would overflow the stack of whoever walks it. */
const DEEPEST = 200;
const TAG = /<(\/?)(w:\w+)(?=[\s/>])[^<>]*>/g;

/** The elements of WordprocessingML; those of other vocabularies are passed through. Fails when tags don't pair. */
export function parseXml(xml: string): XmlElement {
  const root: XmlElement = { name: '', start: 0, innerStart: 0, innerEnd: xml.length, end: xml.length, children: [] };
  const open = [root];
  for (const { 0: tag, 1: closing, 2: name = '', index: start } of xml.matchAll(TAG)) {
    const parent = open.at(-1)!;
    const end = start + tag.length;
    if (closing) {
      if (parent.name !== name) throw new Error('Damaged Word document');
      parent.innerEnd = start;
      parent.end = end;
      open.pop();
      continue;
    }
    const element = { name, start, innerStart: end, innerEnd: end, end, parent, children: [] };
    parent.children.push(element);
    if (!tag.endsWith('/>') && open.push(element) > DEEPEST) throw new Error('Damaged Word document');
  }
  if (open.length > 1 || !root.children.length) throw new Error('Damaged Word document');
  return root;
}

export const childOf = (element: XmlElement | undefined, name: string): XmlElement | undefined =>
  element?.children.find((child) => child.name === name);

/** In document order, leaving out what lies inside an element named `skipped`. */
export function findAll(element: XmlElement, name: string, skipped = '', found: XmlElement[] = []): XmlElement[] {
  for (const child of element.children) {
    if (child.name === name) found.push(child);
    if (child.name !== skipped) findAll(child, name, skipped, found);
  }
  return found;
}

/** The nearest element around this one that has one of the names. */
export function ancestorOf(element: XmlElement, ...names: string[]): XmlElement | undefined {
  let around = element.parent;
  while (around && !names.includes(around.name)) around = around.parent;
  return around;
}

export const outerXml = (xml: string, { start, end }: XmlElement): string => xml.slice(start, end);

const ENTITIES: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };
const LAST_CODE_POINT = 0x10ffff;

function decode(text: string): string {
  return text.replace(/&(?:(amp|lt|gt|quot|apos)|#(\d{1,7}|x[\da-fA-F]{1,6}));/g, (_found, name, number) =>
    name ? ENTITIES[name]! : String.fromCodePoint(Math.min(Number(`0${number}`), LAST_CODE_POINT)),
  );
}

export const innerText = (xml: string, { innerStart, innerEnd }: XmlElement): string =>
  decode(xml.slice(innerStart, innerEnd));

export function attributeOf(xml: string, { start, innerStart }: XmlElement, name: string): string {
  const [, , value = ''] = new RegExp(`\\s${name}=(["'])(.*?)\\1`).exec(xml.slice(start, innerStart)) ?? [];
  return decode(value);
}

/** Of two edits that overlap the outer one counts: what lay inside it is gone. */
export function applyEdits(xml: string, edits: readonly Edit[]): string {
  const isInsertion = ({ start, end }: Edit) => Number(start === end);
  const pieces: string[] = [];
  let done = 0;
  for (const edit of edits.toSorted((a, b) => a.start - b.start || isInsertion(b) - isInsertion(a) || b.end - a.end)) {
    if (edit.start < done) continue;
    pieces.push(xml.slice(done, edit.start), edit.text);
    done = edit.end;
  }
  return pieces.join('') + xml.slice(done);
}
