// no-i18n-file: spoken Russian
/** «Правая почка:» on a line of its own is what comes next spoken of. The title of a section is read by itself. */
import { dPlain } from '../../language/forms.ts';
import { isFormOf } from '../../language/nearWords.ts';
import { isStructure } from '../../placing/learned.ts';
import { textOf } from '../../placing/remarks.ts';
import { readerOf } from '../../placing/reportReader.ts';
import type { KnownSection } from '../../placing/reportSubjects.ts';
import { isPredicate } from '../../placing/wordForms.ts';
import { plainWords } from '../../placing/words.ts';

const SIDE = /^(лев|прав)[а-я]+$/i;
/** «Холедох» is something in the section of the gall bladder, but «лимфоузлы» are another name of «Лимфатические узлы». */
function sectionMeant(name: string, sections: readonly KnownSection[]): KnownSection | undefined {
  const stems = (text: string) => plainWords(text).map((word) => word.slice(0, 4));
  const called = sections.find(({ aliases = [] }) => aliases.some((alias) => dPlain(alias) === dPlain(name)));
  const title = stems(called?.t ?? '');
  return stems(name).every((stem) => title.includes(stem)) ? called : undefined;
}

const NAME = /^([^\n:]+):$/;

/** «Почка увеличена», «перикард не утолщён» and what speaks of another section have a subject of their own. */
function hasSubject(next: string, name: string, sections: readonly KnownSection[]): boolean {
  const own = plainWords(name);
  const isNamedAgain = plainWords(next).some((word) => isStructure(word) && own.some((one) => isFormOf(one, word)));
  const isOrgan = sections.some(({ t, aliases = [] }) =>
    [t, ...aliases].some((alias) => `${dPlain(next)} `.startsWith(`${dPlain(alias)} `)),
  );
  const [others, here] = [next, name].map(readerOf(sections).namedIn) as [readonly number[], readonly number[]];
  return isNamedAgain || isOrgan || (others.length > 0 && here.length > 0 && !others.some((at) => here.includes(at)));
}

/** «Не увеличена», but neither «затенены отдельные ячейки» nor «не увеличена, контуры ровные» */
const saysOfIt = ([first = '', ...others]: readonly string[]): boolean =>
  isPredicate(first) && !others.some(isStructure);

/** A text with a colon gets no commas by itself. */
export const withCommasBehindName = (text: string): string =>
  text.replace(/^([А-ЯЁ][^:,.]*: )([^:]+)$/, (_, name: string, rest: string) => name + textOf(rest));

export function withNamesJoined(said: string, sections: readonly KnownSection[]): string {
  const titles = sections.map(({ t }) => dPlain(t));
  let name = '';
  return said
    .split('\n')
    .flatMap((line) => {
      const [, next = ''] = NAME.exec(line) ?? [];
      const before = name;
      if (line.trim()) name = titles.includes(dPlain(next)) ? '' : next;
      if (name) return [];
      const isOfName = before && line.trim() && !next && !hasSubject(line, before, sections);
      if (!isOfName) return line;
      if (saysOfIt(plainWords(line))) return `${before} ${line}`;
      const section = sectionMeant(before, sections);
      if (section) return [`${section.t}:`, line];
      // «Слева: киста 6 мм»
      return `${before.replace(SIDE, (side) => (/^л/i.test(side) ? 'Слева' : 'Справа'))}: ${line}`;
    })
    .join('\n');
}
