import type { FoundMedia } from '../../base/records/program.ts';
import type { ImportResult } from '../../base/records/studies.ts';
import { el } from '../dom.ts';
import { loadPref } from '../preferences/preferences.ts';
import { copySummary } from '../wording/copySummary.ts';

const RESULT_MS = 6000;

const UNREADABLE = 'Не удалось прочитать носитель';

/** A disc brings programs of its own along, which nobody misses. */
function outcomeOf(result: ImportResult | null): string {
  if (!result || !(result.copied || result.skipped || result.failed)) return UNREADABLE;
  const isInDatabase = result.copied || result.skipped;
  return `${copySummary({ ...result, notDicom: 0 })}.${isInDatabase ? ' Исследования — в базе.' : ''}`;
}

/** The card that offers the studies of a stick or disc which was just connected. */
export function startMediaOffer(): void {
  let card: HTMLElement | null = null;
  let shownId = 0;
  /** What was begun tells how it ended, also when the volume was taken out meanwhile. */
  let isWorking = false;

  function hide(): void {
    card?.remove();
    card = null;
    isWorking = false;
  }

  function show({ id, name }: FoundMedia): void {
    if (loadPref('osr_media_offer', '1') === '0') return;
    hide();
    const note = el('p', { className: 'quiet', role: 'status' }, 'Скопировать их в базу Quillora?');
    const choices = el(
      'div',
      { className: 'media-choices' },
      el('button', { className: 'button primary', onclick: () => work('Копирование…', copy) }, 'Скопировать в базу'),
      el('button', { className: 'button', onclick: () => work('Открывается…', open) }, 'Открыть без копирования'),
    );
    const shown = el(
      'section',
      { className: 'card media-offer' },
      el('button', { className: 'button plain media-close', title: 'Не сейчас', onclick: hide }, '✕'),
      el('b', {}, `На носителе «${name.replace(/[<>&"]/g, '')}» есть исследования`),
      note,
      choices,
    );
    card = shown;
    shownId = id;
    document.body.append(shown);
    if (document.hidden || !document.hasFocus()) void api.media.notify(id);

    /** The card may have gone, or another stick's card come, while the answer was awaited. */
    const close = () => {
      if (card === shown) hide();
    };
    async function work(text: string, action: () => Promise<string>): Promise<void> {
      choices.hidden = true;
      note.textContent = text;
      isWorking = true;
      const result = await action().catch(() => UNREADABLE);
      note.textContent = result;
      if (result) setTimeout(close, RESULT_MS);
      else close();
    }
    async function open(): Promise<string> {
      const files = await api.media.files(id);
      if (files.length) await api.viewer.open(files);
      return '';
    }
    async function copy(): Promise<string> {
      return outcomeOf(await api.db.importPaths({ media: id }));
    }
  }

  api.media.onFound(show);
  api.media.onGone(({ id }) => {
    if (id === shownId && !isWorking) hide();
  });
}
