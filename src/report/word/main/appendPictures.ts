/** Key images at the end of a document, each under its caption. */
import { FRAME_ROOM } from '../frameLimits.ts';
import type { Picture } from './pictures.ts';
import { run } from './runs.ts';
import { CONTENT_TYPES, DOCUMENT, NAMESPACES, type WordPackage } from './wordPackage.ts';
import { childOf, parseXml } from './xml.ts';

/**
 * Adds pictures to a Word package held in memory. Each one needs four things that agree with one
 * another: the JPEG part, a relationship to it, its content type, and the paragraphs that refer to
 * the relationship. appendPictures first finds the place in the text and the ids already taken,
 * then prepares all entries, and writes the three shared parts last. A package without the
 * expected roots or body makes it throw.
 */
const RELATIONSHIPS = 'word/_rels/document.xml.rels';
const EMU_PER_INCH = 914_400;
const INCHES_PER_PIXEL = 1 / 96;

/** Adds empty elements at the end of a part's root, with the prefix of that root. */
function extend(xml: string, root: string, elements: string[]): Buffer {
  // The root may bear a prefix, as in "<x:Types>", and the added elements must then bear it too.
  // The lookahead keeps a longer name with the same beginning from matching.
  const [tag, prefix = ''] = new RegExp(`<(\\w+:)?${root}(?=[\\s/>])[^<>]*>`).exec(xml) ?? [];
  const endTag = `</${prefix}${root}>`;
  // A self-closing root is opened first, so that there is an end tag to insert before. The
  // replacement is a function because a "$" in a plain string would be read as a pattern.
  const opened = tag?.endsWith('/>') ? xml.replace(tag, () => `${tag.slice(0, -2)}>${endTag}`) : xml;
  const at = opened.lastIndexOf(endTag);
  if (!tag || at < 0) throw new Error('Invalid Word package');
  const added = elements.map((element) => `<${prefix}${element}/>`).join('');
  return Buffer.from(opened.slice(0, at) + added + opened.slice(at));
}

function pictureXml({ width, height, caption }: Picture, id: number, relationship: string): string {
  // The smallest ratio wins, so the picture fits the room both ways and is not enlarged beyond 96
  // pixels to the inch. For 960 × 720 that is 5.1 / 960, which gives 4663440 × 3497580 EMU, or 5.1
  // × 3.825 inches.
  const scale = EMU_PER_INCH * Math.min(FRAME_ROOM.width / width, FRAME_ROOM.height / height, INCHES_PER_PIXEL);
  const extent = `cx="${Math.round(width * scale)}" cy="${Math.round(height * scale)}"`;
  const named = `id="${id}" name="Quillora ${id}"`;
  // Declared on the drawing itself, since a clinic's form need not declare these prefixes at its
  // root.
  const namespaces = (['wp', 'a', 'pic', 'r'] as const).map((name) => `xmlns:${name}="${NAMESPACES[name]}"`);
  // keepNext holds the caption on the same page as the picture below it.
  return [
    `<w:p><w:pPr><w:keepNext/><w:jc w:val="center"/></w:pPr>${run(caption)}</w:p>`,
    '<w:p><w:pPr><w:jc w:val="center"/></w:pPr><w:r><w:drawing>',
    `<wp:inline ${namespaces.join(' ')} distT="0" distB="0" distL="0" distR="0">`,
    `<wp:extent ${extent}/><wp:docPr ${named}/>`,
    '<wp:cNvGraphicFramePr><a:graphicFrameLocks noChangeAspect="1"/></wp:cNvGraphicFramePr>',
    `<a:graphic><a:graphicData uri="${NAMESPACES.pic}"><pic:pic>`,
    `<pic:nvPicPr><pic:cNvPr ${named}/><pic:cNvPicPr/></pic:nvPicPr>`,
    `<pic:blipFill><a:blip r:embed="${relationship}"/><a:stretch><a:fillRect/></a:stretch></pic:blipFill>`,
    `<pic:spPr><a:xfrm><a:off x="0" y="0"/><a:ext ${extent}/></a:xfrm>`,
    '<a:prstGeom prst="rect"><a:avLst/></a:prstGeom></pic:spPr>',
    '</pic:pic></a:graphicData></a:graphic></wp:inline></w:drawing></w:r></w:p>',
  ].join('');
}

/** The page setup stays the last thing in the body. */
function endOfText(xml: string): number {
  const body = childOf(childOf(parseXml(xml), 'w:document'), 'w:body');
  // A self-closing body has no inside to insert into.
  if (!body || body.innerEnd === body.end) throw new Error('Missing document body');
  const last = body.children.at(-1);
  return last?.name === 'w:sectPr' ? last.start : body.innerEnd;
}

export function appendPictures(parts: WordPackage, pictures: readonly Picture[]): void {
  if (!pictures.length) return;
  const xml = String(parts.get(DOCUMENT));
  // Found before any part is set, so a document without a body is refused with the package
  // unchanged.
  const at = endOfText(xml);
  // A document without links gets an empty root, which extend then opens.
  const links = String(parts.get(RELATIONSHIPS) ?? `<Relationships xmlns="${NAMESPACES.relationships}"/>`);
  const usedIds = new Set([...links.matchAll(/\sId=["'](\w+)/g)].map(([, id]) => id));
  const drawings = [...xml.matchAll(/[<:]docPr\s(?:[^<>]{0,500}?\s)?id=["'](\d+)/g)];
  // Drawing ids should not repeat within a document. If 2 and 7 are in use, the new ones are 8, 9
  // and so on, and without drawings they begin at 1.
  const lastDrawing = drawings.reduce((most, [, id]) => Math.max(most, Number(id)), 0);

  let number = 0;
  const added = pictures.map((picture, i) => {
    // The number runs on from picture to picture and skips any whose id or file name is taken, as
    // in a form that was itself exported with pictures. If rIdQuillora1 is in use, the first
    // picture becomes number 2.
    do number++;
    while (usedIds.has(`rIdQuillora${number}`) || parts.has(`word/media/quillora-${number}.jpg`));
    const [id, target] = [`rIdQuillora${number}`, `media/quillora-${number}.jpg`];
    parts.set(`word/${target}`, picture.jpeg);
    return {
      link: `Relationship Id="${id}" Type="${NAMESPACES.r}/image" Target="${target}"`,
      type: `Override PartName="/word/${target}" ContentType="image/jpeg"`,
      paragraphs: pictureXml(picture, lastDrawing + 1 + i, id),
    };
  });
  const all = (key: keyof (typeof added)[number]) => added.map((one) => one[key]);
  parts.set(RELATIONSHIPS, extend(links, 'Relationships', all('link')));
  parts.set(CONTENT_TYPES, extend(String(parts.get(CONTENT_TYPES) ?? ''), 'Types', all('type')));
  // The position was measured in this very text, so xml must not be altered in between.
  parts.set(DOCUMENT, Buffer.from(xml.slice(0, at) + all('paragraphs').join('') + xml.slice(at)));
}
