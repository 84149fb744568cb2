/** The open finding as the report, its sections and its history show it. */
import { isRecord } from '../../../base/isRecord.ts';
import type { LiveDraftEntry } from '../../../base/records/assistant.ts';
import { el } from '../../../kit/dom.ts';
import { asOneStep, documentEvents } from '../../document/changes.ts';
import { textOf } from '../../editor/markup.ts';
import { sectionFor } from '../../editor/sections.ts';
import type { ConfirmedContent } from '../../editor/sectionText.ts';
import { panel, shownReport } from '../../editor/state.ts';
import { tell, ui, words } from '../../elements/elements.ts';
import { assistInsert } from '../../history/assistInsert.ts';
import type { FreePhrase } from '../choices.ts';
import { type Sentence, sentenceText } from '../compose.ts';
import { waiting } from '../conclusion.ts';
import { SIZE } from '../conditions.ts';
import { composeBeside, ownWords, textSoFar } from '../textSoFar.ts';
import { addAction, assistant, current, namesOf, redraw, removeEntry, setLive, settle } from './liveDraft.ts';
import { wholeConclusion } from './wholeConclusion.ts';

const marked = (className: string, title: string, onclick: () => void, text: Node | string) =>
  el('span', { className, title, onclick }, text);

/**
 * `id` names the sign whose options the click brings up. Without one, the click leaves `openRow`
 * as it is and shows the same hint.
 */
function waitingPiece(text: Node | string, id = ''): HTMLElement {
  function showRow(): void {
    // Set before the redraw, so that whatever draws the column on that event finds the new row,
    // and the query below looks for options after it.
    if (id) assistant.openRow = id;
    redraw();
    ui.slots.assistantColumn.querySelector('.assist-options')?.scrollIntoView({ behavior: 'smooth', block: 'nearest' });
    tell(
      id === SIZE
        ? 'Размеров пока нет: измерьте на снимке или продиктуйте'
        : 'Здесь нет типичного варианта: выберите в списке помощника или отметьте «не описывать»',
    );
  }
  return marked('assist-waiting', 'Здесь нужен ваш выбор: щелчок покажет пункт', showRow, text);
}

/**
 * `of` and `i` go unchanged into both actions, which is how an entry points at its phrase. With
 * `instead` «a» and `t` «b», an unconfirmed phrase shows a, then b highlighted, then the remove
 * button; once confirmed it shows b and the button.
 */
function ownPhrase({ t, ok, of, i, instead }: FreePhrase): HTMLElement[] {
  const confirm = () => {
    addAction({ k: 'freeok', of, i });
    tell('Фраза подтверждена вами');
  };
  const own = (text: string) => el('span', { title: 'Ваши слова' }, words(text));
  return [
    ...(instead && !ok ? [own(instead)] : []),
    ok ? own(t) : marked('rep-offered', 'Так нейросеть записала ваши слова. Щелчок подтверждает', confirm, words(t)),
    removeMark('Убрать эту фразу', () => addAction({ k: 'freedel', of, i })),
  ];
}

export const removeMark = (title: string, onclick: () => void): HTMLElement =>
  el('button', { type: 'button', className: 'assist-remove', title, onclick }, '✕');

/**
 * The order of the checks matters: a free phrase has its own controls whatever its state, and an
 * empty or skipped sentence leaves no trace. What passes all the checks is an offered sentence.
 */
function piecesOf(sentence: Sentence): Node[] {
  const text = sentenceText(sentence);
  if (sentence.free) return ownPhrase(sentence.free);
  if (!text || sentence.state === 'skip') return [];
  if (sentence.state === 'ok') return [words(text)];
  // A sentence may mix states, so only parts in the sentence's own state are taken. In an offered
  // sentence with sign A already ok and signs B and C offered, the ids are B and C, and the click
  // doesn't confirm A again.
  const ids = sentence.parts.flatMap(({ id, state }) => (id && state === sentence.state ? id : []));
  // Only one row can be open, so the click leads to the first undecided sign. Without any id the
  // default of `waitingPiece` applies.
  if (sentence.state === 'none') return [waitingPiece(words(text), ids[0])];
  // All ids go into one entry, so removing that entry from the history takes back the whole
  // sentence.
  const confirm = () => {
    addAction({ k: 'ok', ids }, 'подтверждено предложение');
    tell('Предложение подтверждено вами');
  };
  return [marked('rep-offered', 'Типичная картина. Щелчок подтверждает это предложение', confirm, words(text))];
}

/** What the doctor has confirmed of it, as a part of the finished report. */
export function confirmedContent(): ConfirmedContent | undefined {
  const finding = current();
  if (!finding) return undefined;
  const { pathology, choices } = finding;
  // An offered conclusion isn't confirmed, so `concl` and `rec` stay undefined until the choice is
  // «ok». `settle` makes the same test and takes its text from `textSoFar` too, so the two have to
  // change together.
  const accepted = choices.concl === 'ok' ? wholeConclusion(finding.region, finding) : undefined;
  return {
    section: sectionFor(namesOf(finding)),
    text: textSoFar(pathology, choices),
    concl: accepted?.text,
    rec: accepted?.rec,
  };
}

/** Items that wait for the doctor's decision. */
export function undecidedItems(): number {
  const finding = current();
  // An offered conclusion counts as one more item: with 3 waiting in the finding the result is 4.
  // With no finding open it is 0 or 1.
  const isOffered = finding ? finding.choices.concl === 'offer' : conclusionAlone() !== null;
  return (finding ? waiting(finding.pathology, finding.choices).all : 0) + Number(isOffered);
}

/** The conclusion that was asked for while no finding was open, until the doctor dictates his own. */
function conclusionAlone() {
  const [{ region }, report] = [assistant, shownReport()];
  const at = report?.sections.findIndex(({ k }) => k === 'concl') ?? -1;
  // `settle` leaves a draft with an empty `p` when the conclusion was still offered, and that is
  // what is recognised here. Any text in the conclusion section ends the offer.
  if (!region || !isRecord(report?.live) || report.live.p !== '' || textOf(report.sections[at]?.said ?? ''))
    return null;
  const worded = wholeConclusion(region, null);
  const accept = () => {
    // Inserting the text and closing the offer form one step, so that a single undo takes back
    // both.
    asOneStep(() => {
      assistInsert([report.sections[at]!.t], '', worded);
      setLive(null, 'restarted');
      documentEvents.emit('concluded', panel.shown!);
    });
    tell('Заключение принято вами');
  };
  // `ok` is false here in every case, because accepting writes the text at once and ends the offer
  // instead of marking it accepted.
  return { of: null, concl: { ...worded, ok: false, accept, remove: () => setLive(null, 'restarted') } };
}

/** With the sections that it may go to, the best first. */
export function draftInReport() {
  // Builds new nodes at each call. The view is a fragment, which is emptied when it is put into
  // the page, so one result can't be placed twice.
  const finding = current();
  if (!finding) return conclusionAlone();
  const { pathology, choices } = finding;
  const { all } = waiting(pathology, choices);
  const title =
    'Превратить в обычный текст раздела, чтобы править руками. Подсвеченное ждёт вашего подтверждения, неподтверждённое не войдёт';
  const header = el(
    'header',
    {},
    el('span', {}, words(pathology.name), ' · ', all ? `ждёт подтверждения: ${all}` : 'всё подтверждено'),
    el('button', { type: 'button', className: 'link', title, onclick: () => settle() }, 'в обычный текст'),
  );
  const own = ownWords(pathology, choices);
  // The doctor's own words come first, and the composed sentences follow them.
  const pieces: Node[] = own ? [el('span', { title: 'Ваши слова' }, words(own))] : [];
  pieces.push(...composeBeside(pathology, choices).flatMap(piecesOf));
  // No sign is behind this piece, so it gets no id and its click opens no particular row.
  if (!pieces.length) pieces.push(waitingPiece('Текст появится, когда вы начнёте диктовать или выбирать'));
  const view = new DocumentFragment();
  // The spaces are separate text nodes; without them neighbouring spans would run together.
  view.append(header, ...pieces.flatMap((piece) => [piece, ' ']));
  // Without a conclusion the empty choice itself is passed on, and no wording is composed.
  const concl = choices.concl && {
    ...wholeConclusion(finding.region, finding),
    ok: choices.concl === 'ok',
    // Only adds an entry: the conclusion becomes report text later, in `settle`. The accept of
    // `conclusionAlone` inserts at once, having no finding to settle.
    accept() {
      addAction({ k: 'concl', v: 'ok' }, 'принято');
      tell('Заключение принято вами');
    },
    // Adds an entry with null and leaves the earlier ones in the draft, so the history shows both
    // the offer and its removal.
    remove: () => addAction({ k: 'concl', v: null }, 'убрано'),
  };
  return { of: { names: namesOf(finding), view }, concl };
}

/**
 * A kind without a title here, such as «freeok» or «freedel», gets no line in the history, though
 * its entry still counts in the finding. «say» is titled by its own phrase.
 */
const TITLES: Partial<Record<LiveDraftEntry['k'], string>> = {
  meas: 'Измерение на снимке',
  okall: 'Подтверждение',
  ok: 'Подтверждение',
  concl: 'Заключение',
  clear: 'Размеры',
  short: 'Запись',
  pick: 'Выбор в списке',
};

/**
 * Removing an item drops only that entry. The choices are then replayed from the entries that are
 * left.
 */
export function historyItems() {
  return (current()?.draft.entries ?? []).flatMap((entry) => {
    const title = entry.k === 'say' ? words(`«${entry.text}»`) : TITLES[entry.k];
    return title ? { at: entry.at, title, detail: entry.got, remove: () => removeEntry(entry.id) } : [];
  });
}
