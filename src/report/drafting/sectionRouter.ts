/** Which section a fragment of dictation names, or clearly belongs to by similar ones. */
import type { SectionHeading } from '../../base/records/report.ts';
import { dPlain } from '../language/forms.ts';
import { sectionFits } from '../placing/sectionFits.ts';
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

/** So well a fragment has to suit a section, and so much better than the next one. */
const SUITS = 1;
const CLEARLY = 1.5;

/** Only by the title that a fragment begins with. */
export function headingReader(sections: SectionHeading[]): (fragment: string) => Route {
  const titles = indexByName(sections.map(({ t, k }) => (k === 'concl' ? [] : [dPlain(t)])));
  return (fragment) => {
    const colon = fragment.indexOf(':');
    const to = colon > 0 ? (titles.get(dPlain(fragment.slice(0, colon))) ?? -1) : -1;
    return { to, body: to < 0 ? fragment : fragment.slice(colon + 1).trim(), explicit: to >= 0 };
  };
}

export function sectionRouter(sections: SectionHeading[]): SectionRouter {
  const readHeading = headingReader(sections);
  const fitsOf = sectionFits(sections);
  return (fragment, from = -1) => {
    const named = readHeading(fragment);
    if (named.explicit) return named;
    const [best, next] = fitsOf(fragment, fitsOf.segments[from]).fits;
    const isClear = best && best.score >= SUITS && best.score > CLEARLY * (next?.score ?? 0);
    return { ...named, to: isClear ? best.to : -1 };
  };
}
