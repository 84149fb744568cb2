/*
 * Opens the help in a single window, reused until it is closed. Each request looks on the disk for
 * what was shipped, picks the entry page by language, and turns the section into a chapter page or
 * an anchor. A locked program refreshes its gate and opens nothing.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { ProgramWindow } from '../../../platform/types.ts';
import type { Program } from '../program.ts';
import { isPageAt } from './ownPages.ts';

const MANUAL = '/help/manual/';

/** Opens the manual, or the one-page guide where the program came without a manual. */
export function createManual(program: Program): (section?: string) => void {
  const { platform, language, state } = program;
  const isShipped = (page: string) => existsSync(join(platform.paths.resources, 'pages', page));
  let window: ProgramWindow | null = null;

  /** The page to start with, and where the help window may go from there. */
  function findGuide(): { page: string; home: string } {
    const { code } = language;
    const folder = code === 'ru' ? MANUAL : `${MANUAL}${code}/`;
    const entry = `${folder}index.html`;
    // Both the marker and this language's entry must be there. The window may then move within the
    // whole manual; with the one-page guide, `home` is that page alone.
    if (isShipped(`${MANUAL}ready`) && isShipped(entry)) return { page: entry, home: MANUAL };
    const translated = `/help/index.${code}.html`;
    const page = code !== 'ru' && isShipped(translated) ? translated : '/help/index.html';
    return { page, home: page };
  }

  /** "ch43" is the manual's chapter 43, a page of its own beside the entry page. */
  function findChapter(entry: string, section: string): string | null {
    const number = /^ch(\d{1,3})$/.exec(section)?.[1];
    // From "/help/manual/en/index.html", "ch07" leads to "/help/manual/en/7.html". A section of
    // another form makes "NaN.html", which the check of `number` rejects.
    const page = entry.replace(/[^/]+$/, `${Number(number)}.html`);
    return number && isShipped(page) ? page : null;
  }

  return (section = '') => {
    if (state.locked) {
      void program.gate.refresh(false);
      return;
    }
    const { page, home } = findGuide();
    const chapter = home === MANUAL ? findChapter(page, section) : null;
    const address = chapter ?? (section ? `${page}#${section}` : page);

    if (window) {
      // Without a section, an open window keeps the page the reader had reached.
      if (section) window.load(address);
      if (window.minimised) window.restore();
      window.show();
      window.focus();
      return;
    }
    const created = platform.createWindow({
      role: 'help',
      page: address,
      title: language.T('Руководство — Quillora (Квиллора)'),
      width: 1060,
      height: 860,
      background: '#1d1e20',
      show: true,
      bridge: true,
      scripts: true,
      mayNavigate: (next) => isPageAt(next, home),
    });
    created.on('closed', () => {
      window = null;
    });
    window = created;
  };
}
