/** Before anything goes to the language model the doctor reads the notice, and sees any text that may be personal. */
import './consent.css';
import type { MessagesPreview } from '../../base/records/drafts.ts';
import type { LegalDocument } from '../../base/records/program.ts';
import { el } from '../../kit/dom.ts';
import { action, answers, openBox } from '../elements/dialogs.ts';
import { previewText } from './previewText.ts';

export interface CloudPreview extends MessagesPreview {
  /** Nothing in the text looks like personal data. */
  clean?: boolean;
  /** The recording could go too. */
  voice?: boolean;
  /** Only a draft has a source, and only a draft can be made on this computer instead. */
  source?: 'raw' | 'sections';
}

/**
 * Closing the box counts as `cancel`. `local` can only come back where the preview has a `source`,
 * as the button for it is left out otherwise.
 */
export type Consent = 'send' | 'local' | 'cancel';

export const STAYS_HERE = 'Без отправки текста и звука в облако';

/**
 * Each sentence gets a span of its own, with a plain space before all but the first: `p('A.',
 * 'B.')` gives two spans and one space between them.
 */
const p = (...sentences: string[]) =>
  el('p', {}, ...sentences.flatMap((sentence, i) => [i > 0 && ' ', el('span', {}, sentence)]));

interface Question {
  title: string;
  content: (Node | false | undefined)[];
  send: string;
  footnote?: Node;
}

/**
 * Shows one question and waits for a button or for the box to be closed. A promise keeps its first
 * result, so whichever comes first decides.
 */
function ask({ source }: CloudPreview, { title, content, send, footnote }: Question): Promise<Consent> {
  return new Promise((resolve) => {
    // The promise is settled before the box closes. The other way round, an `onClose` that runs
    // during `close()` would turn the chosen answer into `cancel`. `box` is declared further down,
    // which works because this inner function runs only on a click.
    const answer = (consent: Consent) => () => {
      resolve(consent);
      box.close();
    };
    const primary = action(send, answer('send'), 'primary');
    const local = Object.assign(action('Собрать на компьютере', answer('local')), { title: STAYS_HERE });
    const buttons = answers(primary, ...(source ? [local] : []), action('Отмена', answer('cancel')));
    const box = openBox({
      title,
      className: 'rep-consent',
      content: [el('div', { className: 'rep-scroll' }, ...content), buttons, ...(footnote ? [footnote] : [])],
      onClose: () => resolve('cancel'),
    });
    primary.focus();
  });
}

const legalLink = (name: string, document: LegalDocument) =>
  el('button', { type: 'button', className: 'link', onclick: () => void api.legal.open(document) }, name);

/**
 * With `clean` set, `cloudGate` shows no text after this notice, so the button just acknowledges
 * it; otherwise the button announces the dialog that comes next. Paragraphs whose condition fails
 * stay in the list as `false` or `undefined`, which `Question.content` allows.
 */
const notice = ({ clean, voice, source }: CloudPreview): Question => ({
  title: 'Обработка диктовки и текста в облаке',
  send: clean ? 'Понятно' : 'Проверить отправляемый текст',
  content: [
    p(
      'Запрещено передавать персональные данные любых физических лиц, включая ваши собственные, сведения о пациентах, позволяющие прямо или косвенно установить их личность, и информацию, охраняемую врачебной или иной тайной. Проверьте весь текст и шаблон. Удаления ФИО недостаточно.',
    ),
    voice &&
      p(
        'При облачной сборке свободной диктовки программа может отправить запись звука через сервер разработчика во внешний сервис, где её распознает медицинская модель речи.',
        'Аудио передаётся до удаления персональных данных из текста. Не произносите данные пациентов. Снимки и поля карточки исследования не передаются.',
      ),
    p('Выберите «Собрать на компьютере», чтобы обработать диктовку локально.'),
    source &&
      p(
        'AI исправляет ошибки распознавания и подбирает разделы. Quillora сверяет ответ с диктовкой и собирает протокол.',
      ),
    el(
      'p',
      {},
      legalLink('Лицензионный договор', 'license'),
      ' / ',
      legalLink('Политика конфиденциальности', 'privacy'),
    ),
  ],
});

/**
 * A `pre` keeps the line breaks and runs of spaces, so the doctor reads the text laid out as it
 * is.
 */
const verbatim = (text: string) => el('pre', { className: 'no-i18n' }, text);

/**
 * Shows the text in full, while the instructions in `system` are folded away under a summary.
 * Without a `source` the wording speaks of a template too, and neither line about the origin
 * appears.
 */
const outgoingText = (preview: CloudPreview): Question => ({
  title: 'Отправляемый текст',
  send: 'Отправить',
  content: [
    preview.source
      ? p('AI получит только текст ниже. Проверьте, что в нём нет данных пациента.')
      : p('Проверьте весь текст и шаблон: в нём не должно быть данных пациента.'),
    preview.source === 'sections' && p('Источник: текст из разделов описания.'),
    preview.source === 'raw' && p('Источник: поле «Надиктовано».'),
    verbatim(previewText(preview)),
    el('details', {}, el('summary', {}, 'Указания помощнику (одинаковые для всех)'), verbatim(preview.system)),
  ],
  footnote: el(
    'small',
    { className: 'quiet' },
    'Нажимая кнопку «Отправить», пользователь подтверждает, что ознакомлен с условиями оферты, включая запрет на передачу AI-помощнику персональных данных и иных сведений, охраняемых законом или врачебной тайной, и что проверил текст до отправки. Результаты расчетов и обработки текста проверяет пользователь. За нарушение этих обязанностей пользователь несет ответственность в соответствии с законодательством Российской Федерации.',
  ),
});

/** The acceptance is recorded only when the doctor has passed every dialog with the choice to send. */
export async function cloudGate(preview: CloudPreview): Promise<Consent> {
  const accepted = await api.report.aiAcked();
  // A question that isn't needed is `false` here and passes as `send`. With the notice accepted
  // and a clean text, no dialog opens at all; a missing `clean` counts as not clean, so the text
  // is shown.
  for (const question of [!accepted && notice, !preview.clean && outgoingText]) {
    const consent = question ? await ask(preview, question(preview)) : 'send';
    // The first other answer ends the loop, so after `local` or `cancel` in the notice the text is
    // never shown and nothing is recorded. The notice then comes again next time.
    if (consent !== 'send') return consent;
  }
  // Awaited before `send` is returned: if recording the acceptance fails, the error goes to the
  // caller in place of a consent.
  if (!accepted) await api.report.aiAck();
  return 'send';
}

/** For the assistant, whose request came back with a preview. */
export const gate = async (preview: MessagesPreview): Promise<boolean> => (await cloudGate(preview)) === 'send';
