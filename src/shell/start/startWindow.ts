/*
 * Draws the start window from the state that the gate reports. startWindow fills the language row
 * once, then passes the first state and each later one to show, which replaces the whole content
 * with what contentOf builds for that state. Nothing is kept between states except the links to
 * the documents, which are added once.
 */
import { ADDRESSES, SUPPORT_MAIL } from '../../base/records/addresses.ts';
import type { LanguageCode, StartState } from '../../base/records/program.ts';
import { currentLanguage, LANGS, setLang } from '../../i18n/language.ts';
import { byId, el } from '../../kit/dom.ts';

const SHORT_NAMES: Record<LanguageCode, string> = { ru: 'RU', en: 'EN', ka: 'GE' };
const LANGUAGES = Object.entries(LANGS) as [code: LanguageCode, name: string][];

export async function startWindow(): Promise<void> {
  const row = byId('languages');
  for (const [code, name] of LANGUAGES) {
    // A click on the language already in use does nothing.
    const current = code === currentLanguage();
    const onclick = () => {
      if (!current) setLang(code);
    };
    row.append(
      el(
        'button',
        { className: 'button plain', title: name, ariaPressed: String(current), onclick },
        SHORT_NAMES[code],
      ),
    );
  }
  // Listening starts before the question is asked, so a change that comes while the answer is
  // awaited is not missed.
  api.gate.onStatus(show);
  const state = await api.gate.status();
  if (state) show(state);
}

function show(state: StartState): void {
  byId('state').replaceChildren(...contentOf(state));
  // In the 'lang' state the content offers the languages itself, so the row would show them twice.
  // The documents wait until a language is chosen.
  byId('languages').hidden = state.state === 'lang';
  if (state.state !== 'lang') showDocuments();
}

function contentOf(state: StartState): HTMLElement[] {
  const support = link(SUPPORT_MAIL, ADDRESSES.mail);
  support.classList.add('no-i18n');
  // There is no default case: under strict type checks a new state without its own return fails to
  // compile.
  switch (state.state) {
    case 'lang':
      return [
        el('p', { className: 'no-i18n' }, 'Выберите язык · Choose language · აირჩიეთ ენა'),
        el(
          'div',
          { className: 'choices no-i18n' },
          ...LANGUAGES.map(([code, name]) =>
            el('button', { className: 'button', lang: code, onclick: () => setLang(code) }, name),
          ),
        ),
      ];
    case 'blocked':
      return [
        el('p', {}, state.text || 'Доступ к программе закрыт.'),
        ...(state.installId ? [el('p', { className: 'quiet selectable' }, `Номер установки: ${state.installId}`)] : []),
        el('button', { className: 'button', onclick: () => void api.gate.retry() }, 'Проверить ещё раз'),
        el('p', { className: 'quiet' }, 'Если это ошибка, напишите в поддержку: ', support),
      ];
    case 'update':
      return [
        el('b', {}, 'Нужно обновить Quillora'),
        el('p', {}, state.text),
        el(
          'p',
          { className: 'quiet lines' },
          `У вас версия ${state.version}, нужна ${state.min} или новее.\nБаза, измерения и заметки сохранятся.`,
        ),
        ...updateButton(),
      ];
    // An empty list clears the place, since replaceChildren without arguments removes what was
    // there.
    case 'ok':
      return [];
  }
}

/** With a place for what came of it. The strip below tells of the download and of failures. */
function updateButton(): HTMLElement[] {
  const button = el('button', { className: 'button primary' }, 'Обновить');
  const result = el('p', { className: 'quiet', role: 'status' });
  button.onclick = async () => {
    // Disabled until the answer is there, so a second click cannot start another search.
    button.disabled = true;
    button.textContent = 'Ищу новую версию…';
    result.textContent = '';
    await api.control.update();
    // No status at all counts as 'none'. The button is then offered again with its first text, and
    // the line below says that no new version is out yet. After 'error' only the button's text
    // changes.
    const state = (await api.update.status())?.state ?? 'none';
    button.disabled = false;
    button.textContent = state === 'error' ? 'Попробовать снова' : 'Обновить';
    if (state === 'none') result.textContent = 'Новая версия ещё не опубликована. Попробуйте позже.';
  };
  return [button, result];
}

/** The documents stay once they are shown, whatever state follows. */
function showDocuments(): void {
  const place = byId('documents');
  // show runs for each state, so without this check the links would pile up.
  if (place.hasChildNodes()) return;
  place.append(
    link('Лицензионный договор', 'legal:license'),
    ' · ',
    link('Политика конфиденциальности', 'legal:privacy'),
  );
}

/**
 * A button and not an anchor: the address, such as 'legal:license', goes to the gate, which opens
 * it. As a const it exists only once the module has loaded, which is enough for the functions
 * above that use it.
 */
const link = (text: string, address: string) =>
  el('button', { className: 'link', onclick: () => void api.gate.open(address) }, text);
