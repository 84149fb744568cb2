// no-i18n-file: words of Russian reports
/** What a sentence tells of findings, and which sections these concern. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import { resemblesNormal, saysNormal } from '../placing/normal.ts';
import type { ReportReader } from '../placing/reportReader.ts';

/** «Желудочки расширены, борозды тоже» says the same of both. */
const CLAUSE_END = /(?<=,)(?!\d|[^,]* тоже(?![а-яё]))/;

export const clausesOf = (text: string): string[] => text.split(CLAUSE_END);

/** «Канал 15 мм» is normal, and by its words so would be «канал 7 мм». */
const SIZE = /\d [см]м/;
export const tellsNothing = (text: string): boolean => saysNormal(text) && !SIZE.test(text);
/** «Борозды по возрасту» is normal, too, but they may well be wide. */
const FOR_AGE = /возраст[ау]/;

/** «Печень увеличена, селезёнка обычная» tells of the liver. */
export const foundIn = memoizeByText((text) => {
  const clauses = clausesOf(text);
  const tells = (clause: string) => !resemblesNormal(clause) || SIZE.test(clause) || FOR_AGE.test(clause);
  return clauses.filter((clause) => clauses.length === 1 || tells(clause)).join('');
});

/** «Диск низкий, грыжи нет» says more that is normal, and denies all the same that the disc is as high as the others. */
export const deniesNothing = (text: string): boolean => tellsNothing(foundIn(text)) && !FOR_AGE.test(text);

/** For each section how probable it is that some clause speaks of it. What the report has no section for may belong to any. */
export function concerns(found: string, reader: Pick<ReportReader, 'suits'>): number[] {
  const shares: number[] = [];
  for (const clause of clausesOf(found)) {
    const suited = reader.suits(clause);
    const known = 1 - (suited.find(({ to }) => to === -1)?.share ?? 0);
    for (const { to, share } of suited) if (to >= 0) shares[to] = Math.max(shares[to] ?? 0, share / known);
  }
  return shares;
}
