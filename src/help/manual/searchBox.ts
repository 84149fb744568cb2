// no-i18n-file: every language of the manual has pages of its own.
import { type ManualIndexEntry, type Match, searchManual } from './search.ts';

/**
 * Bounds the links built at each keystroke.
 */
const LIMIT = 40;

const RUSSIAN = {
  none: 'Ничего не нашлось',
  more: (shown: number, more: number) => `Показано ${shown}, ещё ${more}. Уточните слово.`,
};
/**
 * Keyed by the lang attribute of the page. A language without an entry here gets the Russian
 * texts.
 */
const TRANSLATED: Record<string, typeof RUSSIAN> = {
  en: { none: 'No results found', more: (shown, more) => `Showing ${shown}, ${more} more. Refine your search.` },
  ka: {
    none: 'ვერაფერი მოიძებნა',
    more: (shown, more) => `ნაჩვენებია ${shown}, კიდევ ${more}. დააზუსტეთ საძიებო სიტყვა.`,
  },
};

/**
 * Sets the text as textContent, so a chapter's words are never read as markup.
 */
const line = (tag: 'b' | 'em', textContent: string) => Object.assign(document.createElement(tag), { textContent });

function linkTo({ entry, snippet }: Match): HTMLElement {
  const link = Object.assign(document.createElement('a'), { href: `${entry.n}.html` });
  link.append(line('b', `${entry.n}. ${entry.t}`), line('em', snippet));
  return link;
}

/**
 * An empty list gives one line saying so. Beyond the limit a last line counts the rest: 43 matches
 * give 40 links and a note of 3 more.
 */
function foundLines(matches: Match[]): HTMLElement[] {
  const texts = TRANSLATED[document.documentElement.lang] ?? RUSSIAN;
  if (!matches.length) return [line('em', texts.none)];
  const links = matches.slice(0, LIMIT).map(linkTo);
  return matches.length > LIMIT ? [...links, line('em', texts.more(LIMIT, matches.length - LIMIT))] : links;
}

/** Shows the matches of what is typed in place of the side navigation. */
export function bindSearchBox(): void {
  const box = document.querySelector<HTMLInputElement>('.search input');
  const found = document.querySelector<HTMLElement>('.found');
  const navigation = document.querySelector('nav');
  // A page that lacks one of the three parts simply has no search.
  if (!box || !found || !navigation) return;
  box.addEventListener('input', () => {
    // The index is read anew at each input, so it may be loaded after this script. Until then it
    // counts as empty.
    const matches = searchManual((globalThis as { MANUAL?: ManualIndexEntry[] }).MANUAL ?? [], box.value);
    found.replaceChildren(...(matches ? foundLines(matches) : []));
    found.hidden = !matches;
    // Null, for too short a query, brings the navigation back. An empty list is still truthy, so
    // it keeps the navigation hidden and shows that nothing was found.
    navigation.hidden = Boolean(matches);
  });
}
