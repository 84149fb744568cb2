import type { TagEntry } from '../../base/records/headers.ts';
import { el } from '../../kit/dom.ts';
import { provide } from '../../kit/registry.ts';
import { plainText } from './plainText.ts';
import { noticeRow, rowsOf } from './rows.ts';
import { queryOf } from './search.ts';

/** The images that the window goes through. */
interface TagContext {
  /** The files of the images in the series' order. */
  files: string[];
  index: number;
  /** The series' name. */
  label: string;
  /** Moves the caller's image along. */
  onStep?(index: number): void;
}

/** Shows every element of an image's file. */
export interface TagWindow {
  show(context: TagContext): void;
  close(): void;
}

declare module '../../kit/registry.ts' {
  interface PageModules {
    Tags: TagWindow;
  }
}

const COPIED_MS = 1500;
/** Rows that are shown at once; more follow when the doctor scrolls on. */
const PIECE = 300;
/** Pixels below the visible rows at which more are added. */
const AHEAD = 2000;
const STEPS: Record<string, number> = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 };

/** None until the page has started it. */
export let tagWindow: TagWindow | undefined;

export function startTagWindow(): void {
  let context: TagContext = { files: [], index: 0, label: '' };
  let entries: TagEntry[] = [];
  let error = '';
  /** Settles when the elements of the present image are there. */
  let loading = Promise.resolve();
  const open = new Set<string>();
  /** The rows that are not shown yet. */
  let rest: Iterator<HTMLTableRowElement> = [][Symbol.iterator]();

  const search = el('input', {
    type: 'search',
    className: 'field',
    placeholder: 'Поиск: тег, название, значение (например, 0018,0081 или TE)',
    spellcheck: false,
    oninput: () => render(),
  });
  search.setAttribute('aria-label', 'Поиск');
  const copy = el(
    'button',
    { type: 'button', className: 'button', title: 'Скопировать все теги текстом', onclick: copyAll },
    'Скопировать',
  );
  const closing = el(
    'button',
    { type: 'button', className: 'button plain close', title: 'Закрыть (Esc)', onclick: close },
    '✕',
  );
  const arrow = (sign: string, title: string, by: number) =>
    el('button', { type: 'button', className: 'button plain', title, onclick: () => step(by) }, sign);
  const previous = arrow('◀', 'Предыдущий снимок (←)', -1);
  const next = arrow('▶', 'Следующий снимок (→)', 1);
  const series = el('span', { className: 'no-i18n' });
  const place = el('span');
  const rows = el('tbody', { onclick: toggle });
  const columns = ['Тег', 'Название', 'VR', 'Значение'].map((name) => el('th', { scope: 'col' }, name));
  const dialog = el(
    'dialog',
    { className: 'card tag-window' },
    el('header', {}, el('h2', {}, 'Метаданные DICOM'), search, copy, closing),
    el('nav', {}, previous, el('p', { className: 'source' }, series, place), next),
    el(
      'div',
      { className: 'table', onscroll: showMore },
      el('table', { className: 'tags-table' }, el('thead', {}, el('tr', {}, ...columns)), rows),
    ),
  );
  dialog.onpointerdown = ({ target }) => {
    // The dialog itself is only hit beside its content.
    if (target === dialog) close();
  };

  /** The window's keys are its own: the page's never see them. */
  function takeKey(event: KeyboardEvent): void {
    if (!dialog.open || document.querySelector('dialog.qz-confirm[open]')) return;
    event.stopImmediatePropagation();
    if (event.type !== 'keydown' || event.ctrlKey || event.metaKey || event.altKey) return;
    const by = event.target === search ? undefined : STEPS[event.key];
    if (event.key === 'Escape') close();
    else if (by) step(by);
    else return;
    event.preventDefault();
  }
  for (const type of ['keydown', 'keyup'] as const) addEventListener(type, takeKey, true);

  function show(shown: TagContext): void {
    context = { ...shown };
    // Most windows never need it in their page.
    if (!dialog.isConnected) document.body.append(dialog);
    if (!dialog.open) dialog.showModal();
    search.focus();
    search.select();
    showPlace();
    load();
  }

  function close(): void {
    dialog.close();
  }

  function step(by: number): void {
    const { files, index: from } = context;
    const index = from + by;
    if (index < 0 || index >= files.length) return;
    context.index = index;
    showPlace();
    // Frames of one file have the same elements.
    if (files[index] !== files[from]) load();
    context.onStep?.(index);
  }

  function showPlace(): void {
    const { files, index, label } = context;
    series.textContent = label;
    place.textContent = files.length > 1 ? ` · снимок ${index + 1} из ${files.length}` : '';
    previous.disabled = index <= 0;
    next.disabled = index >= files.length - 1;
  }

  function load(): void {
    rows.ariaBusy = 'true';
    const asked = read(context.files[context.index] ?? '').then((answer) => {
      // Elements of an image that was passed meanwhile belong under another heading.
      if (loading !== asked) return;
      ({ entries, error } = answer);
      rows.ariaBusy = 'false';
      // The doctor compares the same place of several images.
      render(Math.max(PIECE, rows.childElementCount));
    });
    loading = asked;
  }

  async function read(file: string): Promise<{ entries: TagEntry[]; error: string }> {
    try {
      const answer = await api.dicomTags(file);
      if (Array.isArray(answer)) return { entries: answer, error: '' };
      return { entries: [], error: answer?.error ?? '' };
    } catch (failure) {
      return { entries: [], error: failure instanceof Error ? failure.message : String(failure) };
    }
  }

  /** Shows `least` rows or more. */
  function render(least = PIECE): void {
    rest = error
      ? [noticeRow(`Не удалось прочитать файл: ${error}`, 'error')][Symbol.iterator]()
      : rowsOf(entries, { query: queryOf(search.value), open });
    rows.replaceChildren(...nextRows(least));
    if (!rows.childElementCount) rows.append(noticeRow('Ничего не найдено', 'quiet'));
  }

  function nextRows(count: number): HTMLTableRowElement[] {
    const piece: HTMLTableRowElement[] = [];
    for (let next = rest.next(); !next.done; next = rest.next()) {
      piece.push(next.value);
      if (piece.length === count) break;
    }
    return piece;
  }

  function showMore({ currentTarget }: Event): void {
    const { scrollHeight, scrollTop, clientHeight } = currentTarget as HTMLElement;
    if (scrollHeight - scrollTop - clientHeight < AHEAD) rows.append(...nextRows(PIECE));
  }

  function toggle({ target }: MouseEvent): void {
    const path = (target as Element).closest<HTMLElement>('.sequence')?.dataset.path;
    if (!path) return;
    if (!open.delete(path)) open.add(path);
    render(rows.childElementCount + PIECE);
    rows.querySelector<HTMLElement>(`[data-path="${path}"] button`)?.focus({ preventScroll: true });
  }

  async function copyAll(): Promise<void> {
    await loading;
    await api.net.copy(plainText(entries));
    copy.textContent = 'Скопировано';
    setTimeout(() => {
      copy.textContent = 'Скопировать';
    }, COPIED_MS);
  }

  tagWindow = { show, close };
  provide('Tags', tagWindow);
}
