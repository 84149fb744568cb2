/*
 * Keeps a strip in step with the state of the update: each report rebuilds its content, and a
 * state without content hides it.
 */
import type { UpdateState } from '../../base/records/program.ts';
import { el } from '../../kit/dom.ts';

/** Shows how far the new version is. States without a word for the doctor hide the strip. */
export function followUpdate(strip: HTMLElement): void {
  api.update.onStatus((state) => {
    const content = contentOf(state);
    strip.replaceChildren(...content);
    strip.hidden = content.length === 0;
  });
}

function contentOf(state: UpdateState): HTMLElement[] {
  const title = (text: string) => el('b', {}, text);
  const button = (text: string, onclick: () => void) => el('button', { className: 'button primary', onclick }, text);
  switch (state.state) {
    case 'downloading':
      // Before the first figure arrives the percentage is missing and shown as 0.
      return [title(`Загрузка ${state.version}… ${state.percent ?? 0}%`)];
    case 'ready':
      // A manual update ends with the user moving the program by hand, so the button only opens
      // the image; otherwise it installs.
      return state.manual
        ? [
            title('Новая версия загружена'),
            el('span', {}, 'Перетащите Quillora в «Программы»'),
            button('Открыть образ', () => void api.update.start()),
          ]
        : [title('Новая версия загружена'), button('Перезапустить и обновить', () => void api.update.install())];
    case 'error':
      // Being offline is checked first, as it explains a failure at whatever stage. Only then does
      // the stage choose the words.
      if (state.offline) return [title('Нет связи с сервером. Проверьте интернет и попробуйте ещё раз')];
      if (state.stage === 'check') return [title('Не удалось проверить обновления')];
      return state.stage === 'open'
        ? [title('Не удалось открыть образ обновления')]
        : [title('Не удалось загрузить обновление'), el('span', {}, 'Проверьте интернет и попробуйте ещё раз')];
    default:
      return [];
  }
}
