/** Whether two names may be one person's, who is written in other alphabets, with initials or without a patronymic. */
import { type NamePart, partsOf } from './nameParts.ts';

/** A name may be written in several alphabets, with "=" between them. */
const alphabetsOf = (name: string): string[] => name.split('=').filter((written) => /\p{L}/u.test(written));

const plain = (name: string): string =>
  name
    .replace(/[\s^]+/g, ' ')
    .trim()
    .toUpperCase();

/** Letter by letter in one of the alphabets: the other may have been left out. */
export function isSameName(a: string, b: string): boolean {
  const others = alphabetsOf(b).map(plain);
  return plain(a) === plain(b) || alphabetsOf(a).some((name) => others.includes(plain(name)));
}

const sounding = ({ word, sound }: NamePart): string => sound || word;

function isLike(a: NamePart, b: NamePart): boolean {
  const [one, other] = [sounding(a), sounding(b)];
  return a.word.length > 1 && b.word.length > 1 ? one === other : one[0] === other[0];
}

/** Each word needs one of its own in the longer name; whole words choose first. */
function fits(name: NamePart[], longer: NamePart[]): boolean {
  const open = [...longer];
  return name
    .toSorted((a, b) => b.word.length - a.word.length)
    .every((part) => {
      const at = open.findIndex((other) => isLike(part, other));
      return at >= 0 && open.splice(at, 1).length > 0;
    });
}

export function mayBeSameName(a: string, b: string): boolean {
  const [names, others] = [a, b].map((name) => alphabetsOf(name).map(partsOf)) as [NamePart[][], NamePart[][]];
  return names.some((name) =>
    others.some((other) => (name.length > other.length ? fits(other, name) : fits(name, other))),
  );
}
