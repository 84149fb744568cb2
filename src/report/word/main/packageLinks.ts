/** The links between the parts of a Word package. */
import { posix } from 'node:path';
import { CONTENT_TYPES, type WordPackage } from './wordPackage.ts';

const LINK = /<(?:\w+:)?Relationship\s[^<>]*>(?:\s*<\/(?:\w+:)?Relationship>)?/g;
const TYPE_OF_PART = /<(?:\w+:)?Override\s[^<>]*>(?:\s*<\/(?:\w+:)?Override>)?/g;
/** Parts that a text shows at a place of its own; others, such as styles, belong to the whole document. */
const SHOWN_AT_A_PLACE =
  /\/(?:image|hyperlink|chart|diagram\w*|oleObject|package|control|aFChunk|subDocument|attachedTemplate|header|footer)$/i;

const attribute = (tag: string, name: string) => new RegExp(`\\s${name}=["']([^"']*)`).exec(tag)?.[1] ?? '';

/** "word/_rels/document.xml.rels" belongs to "word/document.xml". */
const ownerOf = (links: string) => links.replace(/(^|\/)_rels\/([^/]*)\.rels$/, '$1$2');

function targetOf(links: string, tag: string): string | undefined {
  if (attribute(tag, 'TargetMode') === 'External') return undefined;
  const target = attribute(tag, 'Target');
  return target.startsWith('/') ? target.slice(1) : posix.join(posix.dirname(ownerOf(links)), target);
}

/** Removes links that lead nowhere or that their text has lost, and the parts to which only these led. */
export function dropLostParts(parts: WordPackage): void {
  const lists = () => [...parts.keys()].filter((name) => name.endsWith('.rels'));
  for (let changed = true; changed; ) {
    changed = false;
    const lost = new Set<string>();
    for (const list of lists()) {
      const owner = String(parts.get(ownerOf(list)) ?? '');
      const kept = String(parts.get(list)).replace(LINK, (tag) => {
        const target = targetOf(list, tag);
        const isShown =
          !SHOWN_AT_A_PLACE.test(attribute(tag, 'Type')) || new RegExp(`["']${attribute(tag, 'Id')}["']`).test(owner);
        if (isShown && (target === undefined || parts.has(target))) return tag;
        if (target) lost.add(target);
        changed = true;
        return '';
      });
      parts.set(list, Buffer.from(kept));
    }
    const linked = new Set(
      lists().flatMap((list) => (String(parts.get(list)).match(LINK) ?? []).map((tag) => targetOf(list, tag))),
    );
    for (const name of lost)
      if (!linked.has(name)) {
        parts.delete(name);
        parts.delete(posix.join(posix.dirname(name), '_rels', `${posix.basename(name)}.rels`));
      }
  }
  const types = parts.get(CONTENT_TYPES);
  if (types)
    parts.set(
      CONTENT_TYPES,
      Buffer.from(
        String(types).replace(TYPE_OF_PART, (tag) => (parts.has(attribute(tag, 'PartName').slice(1)) ? tag : '')),
      ),
    );
}
