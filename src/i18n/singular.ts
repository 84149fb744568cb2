/**
 * Russian avoids its three plural forms with words such as «изобр.», which fit any number. The English dictionary
 * writes the plural after a placeholder, and it is turned into the singular here when the number is 1.
 */
const REGULAR = 'image|slice|phase|file|frame|point|pixel|voxel|byte|item|window|viewport|template|region|label|level';
const IRREGULAR: Record<string, string> = { studies: 'study', echoes: 'echo', arteries: 'artery' };
const COUNTED = new RegExp(`^( (?:key |more )?)(?:(${REGULAR})s|(${Object.keys(IRREGULAR).join('|')}))\\b`);

/** `text` is what follows the number. */
export const afterOne = (text: string): string =>
  text.replace(COUNTED, (_, before, regular, irregular) => before + (regular ?? IRREGULAR[irregular]));
