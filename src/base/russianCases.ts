// no-i18n-file: Russian endings
/** The nominatives that a Russian name in any case may belong to. All words are in lower case with е for ё. */

/** An ending of some case, and those that the nominative may have in its place. */
const ENDINGS: [endings: string, nominatives: string][] = [
  ['а у ом ем е ым', ''],
  ['ы и е у ой ей ою ею', 'а'],
  ['и е ю ей ею', 'я'],
  ['я ю ем е и', 'й ь'],
  ['ью', 'ь'],
  ['ья ью ьем ье', 'ей'],
  ['ой ую ою', 'ая'],
  ['ей юю ею', 'яя'],
  ['ого его ому ему ым им ом ем', 'ый ий ой'],
];
const LONGEST_ENDING = 3;

const nominativesBy = new Map<string, string[]>();
for (const [endings, nominatives] of ENDINGS)
  for (const ending of endings.split(' '))
    nominativesBy.set(ending, [...(nominativesBy.get(ending) ?? []), ...nominatives.split(' ')]);

/** «Льва» is of «Лев», «Павла» of «Павел», «Зайца» of «Заяц». */
const LOST_VOWEL = /^(.*[^аеиоуыэюя])([^аеиоуыэюяьй])$/;
const withLostVowel = (stem: string): string[] => {
  const [, start, last] = LOST_VOWEL.exec(stem) ?? [];
  return start ? ['е', 'о', 'я'].map((vowel) => start.replace(/[ьй]$/, '') + vowel + last) : [];
};

/** The word itself comes first. */
export function nominativesOf(word: string): string[] {
  const found = [word];
  for (let length = 1; length <= LONGEST_ENDING && word.length - length >= 2; length++) {
    const stem = word.slice(0, -length);
    const nominatives = nominativesBy.get(word.slice(-length)) ?? [];
    found.push(...nominatives.map((ending) => stem + ending));
    if (nominatives.includes('')) found.push(...withLostVowel(stem));
  }
  return found;
}

const ADJECTIVE_ENDING = 'ый|ий|ой|ая|яя|ое|ее|ые|ие|ого|его|ому|ему|ую|юю|ым|им|ом|ем|ых|их|ыми|ими';
const ADJECTIVE = new RegExp(`^(.{3,}?)(?:${ADJECTIVE_ENDING})$`);

/** The pattern of all forms of an adjective; nothing for other words. */
export function adjectiveForms(word: string): string | undefined {
  const stem = ADJECTIVE.exec(word)?.[1];
  return stem && `${stem}(?:${ADJECTIVE_ENDING})`;
}
