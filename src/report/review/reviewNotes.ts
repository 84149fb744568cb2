/** What the doctor should look at or decide before a draft becomes the report. */
import { commonEnds } from '../../base/commonEnds.ts';
import type { DraftDoubt } from '../../base/records/drafts.ts';
import { T } from '../../i18n/language.ts';
import { button, el } from '../../kit/dom.ts';
import { change } from '../document/changes.ts';
import { conclusionIndex } from '../drafting/sections.ts';
import type { Draft, OpenReport } from '../editor/openReport.ts';
import { panel, templateById } from '../editor/state.ts';
import { templateLabel } from '../editor/templateLabel.ts';
import { words } from '../elements/elements.ts';
import { impressionChanged, STALE } from './conclusion.ts';
import { entered } from './draftRequest.ts';
import { isAssembling, isAtRest } from './draftState.ts';
import { canReword, openDoubts, reviewOf, tail } from './keptDraft.ts';
import { applySuggestion, bringTemplateBack, chooseSection, decideDoubt } from './reviewActions.ts';

/**
 * The falsy members stand for a note that has nothing to show, which lets the builders below be
 * written as `condition && p(...)`.
 */
export type Note = Node | string | false | undefined;

const COMPARE = 'Сверьте с диктовкой';
/** Every reason that the checks give for a doubt, here so that it is translated. */
const REASONS = {
  number: 'число',
  level: 'уровень',
  negation: 'отрицание',
  side: 'сторона',
  degree: 'степень',
  sense: 'смысл',
  word: 'слово',
  extraWord: 'лишнее слово',
  lostWord: 'пропущено слово',
  order: 'порядок',
  section: 'раздел',
  otherTranscript: 'второе распознавание',
  unlikely: 'возможно',
};

const quoted = (text: string) => words(`«${text}»`);
const p = (...content: Note[]) => el('p', {}, ...content);
/**
 * Without rows there is no group, so a heading never stands alone. Callers can pass an empty list
 * and need no check of their own.
 */
const group = (heading: Note[], rows: Node[]): Note =>
  rows.length > 0 && el('div', { className: 'rep-note' }, el('h4', {}, ...heading), ...rows);
const row = (content: Note[], ...buttons: Note[]) =>
  el('div', { className: 'rep-note-row' }, p(...content), ...buttons);

/**
 * `properties` comes last and can therefore override `disabled`, as the buttons do that need
 * `isAtRest()`.
 */
export const boxButton = (label: string, run: () => unknown, properties: Partial<HTMLButtonElement> = {}) =>
  button(label, run, { disabled: isAssembling(), ...properties });

/**
 * `settle` removes the phrase from the list where it waits. `chooseSection` runs it in the same
 * change that writes the phrase, so one undo brings back both.
 */
function placeRow(phrase: string, settle: (report: OpenReport) => void): HTMLElement {
  // The callback names `opener` itself as the menu's anchor, which works because it runs only on a
  // click, after the assignment.
  const opener: HTMLElement = boxButton('Выбрать раздел', () => chooseSection(opener, phrase, settle), {
    disabled: !isAtRest(),
    ariaHasPopup: 'menu',
  });
  return row([words(phrase)], opener);
}

/** Two wordings, with the words that differ emphasised. */
function editPair(was: string, now: string): Note[] {
  const [a, b] = [was.split(' '), now.split(' ')];
  // `head` and `end` count the equal words at both ends. For «Киста 14 мм.» and «Киста 41 мм.»
  // both are 1, so only the middle word is emphasised.
  const { head, end } = commonEnds(a, b);
  // The end is counted from each wording's own length, as the two may differ in their number of
  // words.
  const side = (all: string[]) => {
    const nodes = all.flatMap((word, i) => [
      i > 0 && ' ',
      i < head || i >= all.length - end ? word : el('b', {}, word),
    ]);
    return el('span', { className: 'no-i18n' }, '«', ...nodes, '»');
  };
  return [side(a), ' → ', side(b)];
}

function doubtRow({ sections }: OpenReport, doubt: DraftDoubt): Node {
  const { to, text, maybe, why } = doubt;
  // The variant is then the word as it was heard.
  const offeredBack = why === REASONS.word || (why === REASONS.level && maybe.length < 12);
  // Three forms: a pair with the differences, the written word followed by the dictated one, or
  // just the doubted words if there is no variant. `offeredBack` compares the whole of `why`, so a
  // doubt with several joined reasons gets the pair.
  const wording =
    maybe && !offeredBack
      ? editPair(text, maybe)
      : [quoted(text), ...(maybe ? [', ', 'в диктовке', ' ', quoted(maybe)] : [])];
  // `why` may join several reasons, while the translations exist for single ones.
  const reasons = why.split(', ').map((reason) => T(reason));
  // Without a variant only «Оставить» is offered. «Вернуть» and «Заменить» do the same: they swap
  // the wording and remove the doubt, whereas «Оставить» just removes it.
  return row(
    [words(`${sections[to]?.t}: `), ...wording, ' ', words(reasons.join(', '), 'rep-why')],
    maybe && boxButton(offeredBack ? 'Вернуть' : 'Заменить', () => decideDoubt(doubt, 'fix')),
    boxButton('Оставить', () => decideDoubt(doubt, 'keep')),
  );
}

export const variantGroups = ({ voiceConflicts }: OpenReport): Note[] =>
  voiceConflicts.map((variants) => {
    // The variants are readings of the same words, so placing one drops the whole group. «Убрать»
    // uses the same function without placing any. Groups are compared by identity, so another one
    // with equal texts stays.
    const settle = (report: OpenReport) => {
      report.voiceConflicts = report.voiceConflicts.filter((other) => other !== variants);
    };
    return group(
      [
        el('span', {}, COMPARE),
        boxButton('Убрать', () => change(panel.shown!, settle), { className: 'button plain', disabled: !isAtRest() }),
      ],
      variants.map((variant) => placeRow(variant, settle)),
    );
  });

function editNotes(report: OpenReport): Note[] {
  const { sections, asm } = report;
  // A suggestion whose line was changed or is no longer unique can't be applied, so it isn't
  // offered.
  const offered = asm!.suggestions.filter((one) => canReword(report, one));
  // A phrase with an offered rewording is shown there and not listed twice. If its suggestion was
  // filtered out above, it returns to this list.
  const toCompare = asm!.attention.filter((phrase) => !offered.some(({ was }) => was === phrase));
  return [
    ...offered.map((one) => {
      const replace = boxButton('Заменить фразу', () => applySuggestion(one));
      return group(['Вариант правки', words(` · ${sections[one.to]!.t}`)], [row(editPair(one.was, one.now), replace)]);
    }),
    group(
      [COMPARE],
      toCompare.map((phrase) => p(quoted(phrase))),
    ),
  ];
}

function meaningWarning(report: OpenReport): Note[] {
  const { sections } = report;
  const { meaning, routes = [] } = reviewOf(report);
  if (!meaning) return [];
  // A set, because several phrases may have taken the same route, and each pair of sections is
  // named once. With no routes the group below vanishes and the general warning stands alone.
  const cues = new Set(routes.map(({ from, to }) => `${T(sections[from]!.t)} → ${T(sections[to]!.t)}`));
  return [
    p(
      el(
        'b',
        {},
        'В описании мог измениться смысл. Сверьте с исходным текстом отрицания, сторону, уровень, размеры и единицы измерения.',
      ),
    ),
    group(
      [cues.size > 1 ? 'Проверьте разделы' : 'Проверьте раздел'],
      [...cues].map((cue) => p(words(cue))),
    ),
  ];
}

function warnings(report: OpenReport, offer: string): Note {
  const { lost, extra, back, sides, norm, concl, made } = reviewOf(report);
  // Decimal comma, as in the Russian text around it: 4.5 becomes «4,5».
  const listed = (numbers: number[]) => numbers.map((number) => String(number).replace('.', ',')).join(', ');
  const at = conclusionIndex(report.sections);
  // Asked for only if there is a conclusion section, nothing was entered in it and no generated
  // text is on offer.
  const lacksConclusion = concl && !offer && at >= 0 && !entered(report, at);
  // Entries that don't apply come out as false, undefined or 0, and are filtered out below before
  // a paragraph is made.
  const texts = [
    impressionChanged(report) && STALE,
    lost?.length && `В тексте нет чисел, которые вы называли: ${listed(lost)}.`,
    extra?.length && `В тексте есть числа, которых вы не называли: ${listed(extra)}.`,
    back?.length && `В тексте остались числа, которые вы отменили: ${listed(back)}.`,
    sides && 'Вы называли сторону, а в тексте её нет.',
    norm && 'В заключении осталась фраза шаблона об отсутствии изменений рядом с находками.',
    lacksConclusion && 'Заключение не продиктовано: допишите его сами.',
    made?.length && 'Проверьте подчёркнутые слова в черновике. Их нет в исходном тексте и шаблоне.',
  ];
  const notes = [...meaningWarning(report), ...texts.flatMap((text) => (text ? [p(text)] : []))];
  // The box is left out altogether when neither the meaning nor the list gave a note.
  return notes.length > 0 && el('div', { className: 'rep-warnings' }, ...notes);
}

const replacedNote = ({ replaced }: Draft): Note =>
  replaced.length > 0 &&
  p('Заменено вашими новыми словами:', words(` ${replaced.map(({ was, now }) => `«${was}» → «${now}»`).join(', ')}`));

function correctionsNote(report: OpenReport): Note {
  const { fixed } = reviewOf(report);
  // An empty `now` means that the correction removed the words. «убрано» is translated here
  // because it becomes part of one string with the quoted words.
  const corrections = fixed.map(({ was, now }) => (now ? `«${was}» → «${now}»` : `«${was}» ${T('убрано')}`));
  return fixed.length > 0 && p('Учтены ваши поправки:', words(` ${corrections.join(', ')}.`));
}

/**
 * Joins the items with commas and a final «и». Built once, as it doesn't depend on the report.
 */
const RUSSIAN_LIST = new Intl.ListFormat('ru');

const remarks = ({ std, miss }: ReturnType<typeof reviewOf>): Note[] => [
  std.length > 0 && p('К степени добавлено типовое описание. Лишнее можно стереть.'),
  ...miss.map(({ level, items }) => p(words(`${level}: `), 'не описаны', words(` ${RUSSIAN_LIST.format(items)}.`))),
];

function switchedTemplate({ tpl }: OpenReport): Note {
  const switchedFrom = panel.shown?.switchedFrom;
  // Nothing to offer if no switch took place, if the report is back in that template, or if that
  // template no longer exists.
  if (switchedFrom === undefined || switchedFrom === tpl || !templateById(switchedFrom)) return undefined;
  return row(
    [el('span', {}, 'Шаблон сменился: его назвала диктовка.'), words(` ${templateLabel(templateById(tpl))}`)],
    boxButton('Вернуть прежний шаблон', () => bringTemplateBack(switchedFrom), { disabled: !isAtRest() }),
  );
}

/**
 * An empty string counts as no text. The tail at the end of `reviewNotes` relies on this when it
 * passes `''` for none.
 */
const listLine = (label: string, texts: string[]): Note =>
  texts.some(Boolean) && p(el('b', {}, label), words(` ${texts.join(' · ')}`));

/** With `isBrief`, for a checked draft in the simple window, whose doubts are marked in the text. */
export function reviewNotes(report: OpenReport, offer: string, isBrief: boolean): Note[] {
  // Needs a report with a draft; callers have to check that first.
  const draft = report.asm!;
  const { unclear, removed } = draft;
  const doubts = openDoubts(report);
  // Removes by position, so of two equal phrases only the chosen one goes. The index is that of
  // the list as drawn, so the notes must be drawn again after each change.
  const place = (phrase: string, i: number) => placeRow(phrase, ({ asm }) => asm!.unclear.splice(i, 1));
  return [
    switchedTemplate(report),
    ...(isBrief
      ? [listLine('Не вошло в протокол:', unclear)]
      : [
          group(
            ['Проверьте', ` · ${doubts.length}`],
            doubts.map((doubt) => doubtRow(report, doubt)),
          ),
          group(['Без раздела', ` · ${unclear.length}`], unclear.map(place)),
        ]),
    ...variantGroups(report),
    ...(isBrief ? [] : [...editNotes(report), warnings(report, offer)]),
    replacedNote(draft),
    correctionsNote(report),
    ...(isBrief ? [] : remarks(reviewOf(report))),
    // A medical word may have been taken for a name, so what was cut is always shown.
    listLine('Вырезано как данные пациента:', removed),
    listLine('Сказано после сборки:', [tail(report) ?? '']),
  ];
}
