/** Which section a fragment of dictation names, or clearly belongs to by similar ones. */
import type { SectionHeading } from '../../base/records/report.ts';
import { capitalised } from '../language/finishSentence.ts';
import { dPlain } from '../language/forms.ts';
import { reportReader } from '../placing/reportReader.ts';
import { indexByName } from './sections.ts';

export interface Route {
  /** −1 when the fragment names no section, or suits several. */
  to: number;
  /** The text to file: the fragment without the title that it began with. */
  body: string;
  /** The fragment began with the section's title and a colon. */
  explicit: boolean;
}

/** `from` is the section that the fragment stands in, or that was named last: «выбухание диска» is of its level. */
export type SectionRouter = (fragment: string, from?: number) => Route;

/** So probable a section has to be. */
const CLEARLY = 0.9;

/** Only by the title that a fragment begins with. */
export function headingReader(sections: SectionHeading[]): (fragment: string) => Route {
  const titles = indexByName(sections.map(({ t, k }) => (k === 'concl' ? [] : [dPlain(t)])));
  return (fragment) => {
    const colon = fragment.indexOf(':');
    const to = colon > 0 ? (titles.get(dPlain(fragment.slice(0, colon))) ?? -1) : -1;
    return { to, body: to < 0 ? fragment : fragment.slice(colon + 1).trim(), explicit: to >= 0 };
  };
}

/** A section's text without its own title, which the report writes before it: «Почки: киста», or a line of its own. */
export function withoutOwnHeading(sections: SectionHeading[], at: readonly number[], text: string): string {
  const readHeading = headingReader(sections);
  const bodyOf = (line: string): string => {
    const { to, body } = readHeading(line.includes(':') ? line : `${line}:`);
    return at.includes(to) ? capitalised(bodyOf(body)) : line;
  };
  const lines = text.split('\n').map(bodyOf);
  return lines.filter((line, i) => line || !text.split('\n')[i]).join('\n');
}

export function sectionRouter(sections: SectionHeading[]): SectionRouter {
  const readHeading = headingReader(sections);
  const reader = reportReader(sections);
  return (fragment, from = -1) => {
    const named = readHeading(fragment);
    if (named.explicit) return named;
    // A level tells it by itself.
    const [at, ...others] = reader.namedIn(fragment).filter((one) => reader.segments[one]);
    if (at !== undefined && !others.length) return { ...named, to: at };
    const [best] = reader.suits(fragment, { to: -1, segment: reader.segments[from] });
    return { ...named, to: best && best.share > CLEARLY ? Math.max(best.to, -1) : -1 };
  };
}
