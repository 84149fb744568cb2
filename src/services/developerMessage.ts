/** The maker's message to all doctors. It stays until it is acknowledged in one window. */
import type { ControlStatus } from '../base/records/program.ts';
import { el } from '../kit/dom.ts';
import { loadPref, savePref } from '../kit/preferences/preferences.ts';

const SEEN = 'kvt_control_seen';

export function startDeveloperMessage(): void {
  const strip = el('div', { id: 'control-msg', className: 'card maker-strip top', role: 'status', hidden: true });
  document.body.append(strip);

  function show(status: ControlStatus | null): void {
    const { message = '', messageId = '' } = status?.state === 'ok' ? status : {};
    // Any status but 'ok' leaves the message empty, so a block or a forced update hides the strip
    // as well. An id that was acknowledged stays hidden until the maker sends another id.
    strip.hidden = !message || messageId === loadPref(SEEN, '');
    if (strip.hidden) return;
    const onclick = () => {
      savePref(SEEN, messageId);
      strip.hidden = true;
    };
    strip.replaceChildren(
      el('div', {}, el('b', {}, 'Сообщение от разработчика'), el('p', { className: 'selectable no-i18n' }, message)),
      el('button', { type: 'button', className: 'button primary', onclick }, 'Понятно'),
    );
  }

  // Listening starts before the first question, so a change in between is not lost. Showing one
  // status twice does no harm, because the strip's content is replaced.
  api.control.onStatus(show);
  void api.control.status().then(show);
}
