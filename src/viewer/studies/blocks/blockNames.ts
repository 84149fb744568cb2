/** What the names of axial blocks have in common, once the level of each block is taken out. */

/** Labels that the grouping adds to the parts of a series. */
const PART_LABELS = / · (?:Акс\.|Корон\.|Сагит\.|плоскость \d+|часть \d+\/\d+)/g;
const LEVELS = /\b(?:C|Th|T|L|S|D)\s?\d{1,2}\s*[-–]\s*(?:(?:C|Th|T|L|S|D)\s?)?\d{1,2}\b/gi;
/** A word edge knows Latin letters only. Earlier measurements are kept under names that were cleaned this way. */
const BLOCK_WORDS = /\b(?:blok|block|блок)\w*/gi;

export function cleanedName(description: string): string {
  const cleaned = [PART_LABELS, LEVELS, BLOCK_WORDS].reduce((text, part) => text.replace(part, ''), description);
  return cleaned.replace(/\s+/g, ' ').trim();
}

const LEVELS_ALONE = /(?:^|[\s_])(?:C|TH|T|L|S|D)\s?\d{1,2}\s*[-–]\s*(?:(?:C|TH|T|L|S|D)\s?)?\d{1,2}(?=$|[\s_])/g;
const BLOCK_ALONE = /(?:^|[\s_])(?:BLOCK|BLOK|БЛОК)\s*\d*(?=$|[\s_])/g;

export function blockName(text: string): string {
  const plain = text.toUpperCase().trim().replace(LEVELS_ALONE, ' ').replace(BLOCK_ALONE, ' ');
  return plain.replace(/[\s_]+/g, ' ').trim();
}
