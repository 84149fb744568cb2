/** The dialog in which the doctor writes to the maker. */
import { ADDRESSES, MESSENGER_NAME, SUPPORT_MAIL } from '../../base/records/addresses.ts';
import {
  type ContactKey,
  PROBLEM_KINDS,
  PROBLEM_LIMITS,
  type ProblemReportRequest,
  type SupportInfo,
} from '../../base/records/program.ts';
import { type Modal, openModal } from '../../kit/dialogs/modal.ts';
import { el } from '../../kit/dom.ts';

type Kind = ProblemReportRequest['kind'];

const KIND_NAMES: Record<Kind, string> = { bug: 'Что-то не работает', question: 'Вопрос', idea: 'Идея' };

/**
 * The one open dialog of this page, or null. Closing it must reset this, or the next call would
 * focus a dialog that is gone.
 */
let shown: Modal | null = null;

/**
 * The choice lives in this closure. The caller gets a function instead of a value, so that it
 * reads the kind chosen at the moment of sending.
 */
function kindChoice() {
  let chosen: Kind = 'bug';
  const buttons = PROBLEM_KINDS.map((kind) =>
    el('button', { type: 'button', value: kind, onclick: () => choose(kind) }, KIND_NAMES[kind]),
  );
  function choose(kind: Kind): void {
    chosen = kind;
    for (const button of buttons) button.ariaPressed = String(button.value === kind);
  }
  // Marks the first choice as pressed and gives the other buttons their unpressed state. It has to
  // come after the buttons exist.
  choose(chosen);
  return { element: el('fieldset', { className: 'fseg' }, ...buttons), chosen: () => chosen };
}

function otherWays(): HTMLElement {
  // The page hands over a key and no address; what it opens is decided on the other side of the
  // api.
  const link = (key: ContactKey, text: string) =>
    el(
      'button',
      {
        type: 'button',
        className: `link${key === 'mail' ? ' no-i18n' : ''}`,
        onclick: () => void api.openContact(key),
      },
      text,
    );
  const site = link('site', `сайт ${new URL(ADDRESSES.site).host}`);
  const links = [site, ' · ', link('mail', SUPPORT_MAIL), ' · ', link('messenger', MESSENGER_NAME)];
  return el('p', { className: 'quiet' }, 'Ещё можно:', ' ', ...links);
}

/**
 * Turns the open dialog into a receipt. The form's elements leave the page here, so nothing can be
 * sent twice from it.
 */
function showThanks({ element, close }: Modal, id: string | number, hasContact: boolean): void {
  const next = hasContact
    ? 'Мы свяжемся с вами по указанному контакту.'
    : 'Если нужен ответ, напишите ещё раз и оставьте контакт.';
  const done = el('button', { type: 'button', className: 'button primary', onclick: close }, 'Закрыть');
  element.querySelector('h2')!.textContent = 'Отправлено, спасибо!';
  element
    .querySelector('.support-body')!
    .replaceChildren(
      el('p', { className: 'selectable' }, `Сообщение №${id} получено.`, ' ', next),
      el('div', { className: 'answers' }, done),
    );
  // The form has gone together with whatever had the focus, so the keyboard needs a new place.
  done.focus();
}

/**
 * Builds the form and its modal. The info may be null; then the contact is empty and both boxes
 * are ticked.
 */
function openDialog(info: SupportInfo | null, window: string): Modal {
  const kind = kindChoice();
  const text = el('textarea', {
    className: 'field',
    rows: 6,
    maxLength: PROBLEM_LIMITS.text,
    placeholder:
      'Что вы делали и что пошло не так. Например: открыла исследование, нажала «Наложить», окно стало серым',
  });
  const contact = el('input', {
    className: 'field',
    maxLength: PROBLEM_LIMITS.contact,
    value: info?.contact ?? '',
    placeholder: `Как с вами связаться: имя и телефон или ${MESSENGER_NAME}`,
  });
  const attachLog = el('input', { type: 'checkbox', checked: true });
  // Only a stored false unticks it; a missing setting counts as a yes.
  const autoErrors = el('input', { type: 'checkbox', checked: info?.autoErrors !== false });
  const result = el('output', { className: 'support-result' });
  const button = el('button', { type: 'button', className: 'button primary', onclick: send }, 'Отправить');

  function tell(words: string, failed: boolean): void {
    result.textContent = words;
    result.classList.toggle('failed', failed);
  }

  // The answer goes into this dialog's own elements, so one that was opened since is not touched.
  async function send(): Promise<void> {
    // Stays disabled until the answer is there, so a second click can't send the same report
    // again.
    button.disabled = true;
    tell('Отправка…', false);
    // Read before the wait. If the doctor edits the contact meanwhile, the thanks still speak of
    // the contact that was sent.
    const request = { kind: kind.chosen(), text: text.value, contact: contact.value, window };
    // A failed call becomes null and so ends in the same branch as a refusal, with the general
    // words because it brings no error text of its own.
    const answer = await api.support
      .send({ ...request, attachLog: attachLog.checked, autoErrors: autoErrors.checked })
      .catch(() => null);
    // After a failure the text is still in the form and can be sent again.
    button.disabled = false;
    if (answer && 'ok' in answer) showThanks(modal, answer.id, request.contact !== '');
    else tell(answer?.error || 'Не удалось отправить', true);
  }

  const body = el(
    'div',
    { className: 'support-body' },
    kind.element,
    text,
    contact,
    el('label', {}, attachLog, 'Приложить журнал ошибок программы (без данных пациентов)'),
    el('label', {}, autoErrors, 'Сообщать о сбоях автоматически'),
    el('p', { className: 'quiet' }, 'Снимки, имена и папки пациентов не отправляются.'),
    otherWays(),
    el('div', { className: 'answers' }, result, button),
  );
  const onClose = () => {
    shown = null;
  };
  // The send function uses this constant although it stands above it. That works because it runs
  // on a click, long after this line.
  const modal = openModal({ title: 'Сообщить о проблеме', className: 'support-dialog', content: [body], onClose });
  // Typing must not reach key listeners further up the page, where a letter could count as a
  // shortcut.
  for (const type of ['keydown', 'keyup']) modal.element.addEventListener(type, (event) => event.stopPropagation());
  return modal;
}

/** `window` tells the maker from which kind of window the report comes. */
export async function openSupportDialog(window: string): Promise<void> {
  // With a dialog already open nothing is fetched and the form keeps what was typed; the call just
  // moves the focus.
  const info = shown ? null : await api.support.info();
  // A second call may have opened it during the wait.
  shown ??= openDialog(info, window);
  // After a successful sending the dialog may still show its thanks, which have no text field.
  // Then the focus stays where it is.
  shown.element.querySelector('textarea')?.focus();
}
