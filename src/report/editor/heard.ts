/** The one way of every dictated or typed phrase into the report. */
import type { Correction } from '../../base/records/drafts.ts';
import { quoted } from '../../i18n/language.ts';
import { loadPref } from '../../kit/preferences/preferences.ts';
import { dictatedConclusion } from '../drafting/conclusion/dictated.ts';
import { onlyNamesStudy, studyWords } from '../drafting/pieces/idleWords.ts';
import { DRAFT_FIRST, tell } from '../elements/elements.ts';
import { partedAtConclusion } from '../language/conclusionHeading.ts';
import { asPhrase, sentencesOf } from '../language/forms.ts';
import { leadingMark, spokenMark } from '../language/spokenMarks.ts';
import { jointOf } from '../placing/anyReport.ts';
import { withCorrectionsApplied } from '../placing/appliedCorrections.ts';
import { isFinding, isNoun } from '../placing/learned.ts';
import { deniesSame } from '../placing/opposite.ts';
import { UNTOLD, WHOLE_STUDY } from '../placing/reportSubjects.ts';
import { joined } from '../placing/sentence.ts';
import { wordsOf } from '../placing/words.ts';
import { TITLES } from '../plainReport.ts';
import { textBehind } from './answeredChoices.ts';
import { autotexts, insertAutotext } from './autotexts.ts';
import { answerTo } from './choices.ts';
import { extensions } from './extensions.ts';
import { addMark, addPhrase } from './freeDictation.ts';
import { inputTarget, insertText, isCaretInText, logText, rangeOf } from './insertText.ts';
import { textOf } from './markup.ts';
import { insertLast } from './measurements.ts';
import { namesOfPatient } from './namesOfPatient.ts';
import { firstSection, type OpenReport, PREAMBLE } from './openReport.ts';
import { panelStudy } from './panelStudy.ts';
import {
  addressedPhrase,
  autoNamed,
  cleanPhrase,
  commandOf,
  norm,
  sectionIndex,
  sectionNamed,
  type VoiceCommand,
} from './phrases.ts';
import { remarksSaid, restated } from './restated.ts';
import { changed } from './saving.ts';
import { choose, setTemplateOff } from './sectionActions.ts';
import { drawOff, renderSections, reveal, sectionView, setActive } from './sections.ts';
import {
  activeSection,
  draftEditor,
  isAssistantOn,
  isFree,
  panel,
  SETTINGS,
  shownReport,
  shownTemplate,
} from './state.ts';
import { templateLabel } from './templateLabel.ts';
import { snapshot, undoLast } from './undo.ts';

const FRESH_MS = 900;

function switchTemplate(off: boolean): void {
  if (draftEditor()) {
    tell(DRAFT_FIRST);
    return;
  }
  setTemplateOff(panel.active, off);
  const title = quoted(activeSection()?.t ?? '');
  tell(off ? `Текст шаблона убран: ${title}` : `Текст шаблона возвращён: ${title}`);
}

function clearSection(): void {
  const editor = draftEditor();
  const section = activeSection();
  if (!section) return;
  snapshot();
  if (editor) {
    editor.replaceChildren();
    editor.dispatchEvent(new Event('input', { bubbles: true }));
    return;
  }
  Object.assign(section, { said: '', impressionInput: undefined, impressionEdited: undefined });
  renderSections();
  changed();
}

function insertRaw(text: string): void {
  snapshot();
  insertText(text, true);
  changed();
}

const ACTIONS: Record<VoiceCommand, () => void> = {
  stop: () => void extensions.dictation?.stop(true),
  undo: undoLast,
  norm: () => switchTemplate(false),
  drop: () => switchTemplate(true),
  clear: clearSection,
  line: () => insertRaw('\n'),
  next: () => setActive(panel.active + 1),
  prev: () => setActive(panel.active - 1),
  size: insertLast,
};

/** A whole sentence that the doctor repeats, not having seen that it was heard. */
const isWritten = (phrase: string, said: string): boolean =>
  phrase.includes(' ') && sentencesOf(said).some((sentence) => asPhrase(sentence) === asPhrase(phrase));

/** What the doctor had said in the section and now says the opposite of. */
function takeOutDenied(part: HTMLElement, phrase: string): string[] {
  const denied = sentencesOf(textOf(part)).filter((text) => deniesSame(text, phrase));
  for (const text of denied) rangeOf(part, text)?.deleteContents();
  return denied;
}

/** An option of a choice, or the doctor's own words. */
function intoActiveSection(phrase: string, takenBack?: Range): void {
  const [view, section] = [sectionView(), activeSection()];
  if (!view || !section) return;
  if (isWritten(phrase, textOf(inputTarget() ?? ''))) {
    reveal(inputTarget());
    tell('Эти слова уже есть в разделе');
    return;
  }
  const options = draftEditor() || section.off ? [] : [...view.tpl.querySelectorAll('.rch > i')];
  const option = options.find(({ textContent }) => norm(textContent ?? '') === norm(phrase));
  if (option) {
    choose(option, true);
    return;
  }

  snapshot();
  // A conclusion in the doctor's words must not stand beside the template's "no findings".
  if (section.k && !draftEditor() && textOf(view.tpl)) {
    section.off = true;
    drawOff(view, true);
  }
  takenBack?.deleteContents();
  const replaced = draftEditor() ? [] : takeOutDenied(view.said, phrase);
  logText(phrase, insertText(phrase));
  changed();
  if (replaced.length) tell(`Заменено новыми словами: «${replaced.join(' ')}»`);
  reveal(inputTarget());
  inputTarget()?.animate(
    { backgroundColor: ['color-mix(in srgb, var(--accent) 25%, transparent)', 'transparent'] },
    FRESH_MS,
  );
}

/** «МРТ правого колена с контрастом» answers what the template leaves open. */
function optionSaid(choice: Element, phrase: string): Element | undefined {
  const options = [...choice.children];
  const names = options.map(({ textContent }) => textContent ?? '');
  const study = panelStudy();
  const said = ` ${norm(phrase)} `;
  const named = names.findIndex((name) => said.includes(` ${norm(name)} `));
  return options[named < 0 && study ? answerTo(names, textBehind(choice), [phrase], study) : named];
}

/** «МРТ правого колена с контрастом» tells no more than which of the template's options hold. */
function answerMethod(phrase: string, method: number): void {
  for (const choice of sectionView(method)?.tpl.querySelectorAll('.rch') ?? []) {
    const option = optionSaid(choice, phrase);
    if (option) choose(option, true);
  }
}

/** To the section that the phrase speaks of. False when nothing is left to write. */
function followPhrase(report: OpenReport, phrase: string, to: number): boolean {
  const sections = report.sections.map((section) => ({ t: section.t, x: textOf(section.tpl) }));
  if (onlyNamesStudy(phrase, studyWords(templateLabel(shownTemplate()), sections))) {
    answerMethod(
      phrase,
      sections.findIndex(({ t }) => t === TITLES.method),
    );
    return false;
  }
  const hasReadyText = report.sections.some(({ k, tpl }) => !k && textOf(tpl));
  if (to === WHOLE_STUDY && hasReadyText) return false;
  if (to === -1) {
    // It waits in sight, and copying asks about it.
    addPhrase(report, phrase);
    setActive(panel.active, { quiet: true, scroll: false, chosen: false });
    tell('Для этих слов нет раздела, они остались в «Надиктовано»');
    return false;
  }
  const isDescribing = !PREAMBLE.includes(activeSection()?.t ?? '');
  const at = to >= 0 ? to : to === UNTOLD && isDescribing ? panel.active : firstSection(report);
  if (at !== panel.active) setActive(at, { chosen: false });
  return true;
}

function calledAutotext(phrase: string): boolean {
  const autotext = autoNamed(autotexts(), norm(phrase));
  if (!autotext) return false;
  insertAutotext(autotext, phrase);
  tell(`Автотекст вставлен: ${quoted(autotext.p)}`);
  return true;
}

/** Who the patient is belongs into no section. */
function withoutPatient(said: string): string {
  const { text = said, removed = [] } = extensions.drafts?.withoutPatient(said, namesOfPatient(panelStudy())) ?? {};
  if (removed.length) tell('Вырезано как данные пациента:', removed.join(' · '));
  return text;
}

/** Another name of a section tells more than its title: «Холедох», and then «9 мм». */
let heading = { name: '', at: -1 };

function withHeading(phrase: string): string {
  const { name, at } = heading;
  heading = { name: '', at: -1 };
  if (!name || at !== panel.active) return phrase;
  const isSentence = jointOf(name, phrase) === ' ' && !isNoun(wordsOf(phrase)[0] ?? '');
  return joined(name, isSentence ? ' ' : ': ', phrase);
}

function tellCorrections(fixed: readonly Correction[]): void {
  if (fixed.length) tell('Учтены ваши поправки:', fixed.map(({ was, now }) => `«${was}» → «${now}»`).join(', '));
}

/** «Печени» after «киста» goes on with it; «печень» is a heading, and so is «конус и корешки» as the title begins. */
function goesOn(sections: OpenReport['sections'], name: string): boolean {
  const last = wordsOf(name).at(-1) ?? '';
  const isAsWritten = sections.some(({ t, aliases = [] }) =>
    [t, ...aliases].some((one) => norm(one).startsWith(norm(name))),
  );
  return !isAsWritten && /[а-я]$/.test(last) && !isNoun(last) && textOf(inputTarget() ?? '') !== '';
}

/** The section that the doctor turns to by its name; -1 for none. In the conclusion only a name as it is written turns away. */
function headingOf(sections: OpenReport['sections'], said: string): number {
  if (/^раздел\s/i.test(said)) return sectionNamed(sections, said);
  if (activeSection()?.k) return isFinding(norm(said)) ? -1 : sectionIndex(sections, said);
  return goesOn(sections, said) ? -1 : sectionNamed(sections, said);
}

function intoSections(report: OpenReport, said: string): void {
  const { sections } = report;
  if (isAssistantOn() && !activeSection()?.k && extensions.assistant?.maybeOpen(said)) return;
  const named = headingOf(sections, said);
  const title = sections[named]?.t ?? '';
  if (named >= 0 && !isFinding(norm(said))) {
    setActive(named);
    heading = {
      name: sectionIndex([{ t: title }], said) < 0 && sectionIndex(sections, said) >= 0 ? said : '',
      at: named,
    };
    return;
  }
  const addressed = addressedPhrase(sections, said);
  if (named >= 0 || addressed) setActive(addressed?.index ?? named, { quiet: true, chosen: named < 0 });
  const phrase = withHeading(addressed?.rest ?? said);
  // «Заключение не диктую»
  if (activeSection()?.k === 'concl' && !dictatedConclusion(`${TITLES.concl}: ${phrase}`)) return;
  if (draftEditor()) {
    intoActiveSection(phrase);
    return;
  }
  const { text, fixed, takenBack, to } = restated(phrase);
  // Where the caret stands, the doctor knows what for.
  const mayMove = named < 0 && !addressed && !isCaretInText();
  if (mayMove && !followPhrase(report, text, to)) {
    takenBack?.deleteContents();
    return;
  }
  intoActiveSection(text, takenBack);
  tellCorrections(fixed);
}

function writeMark(report: OpenReport, mark: string): void {
  if (isFree()) addMark(report, mark);
  // «Абзац» may also begin a section.
  else if (/[^.!?]$/.test(textOf(inputTarget() ?? ''))) insertRaw(mark);
}

export function heard(said: string): void {
  const report = shownReport();
  const free = isFree();
  const phrase = cleanPhrase(said, loadPref(SETTINGS.words, ''));
  if (!report || !phrase || (free && extensions.drafts?.assembling)) return;

  // «Точка печень не увеличена» ends what was said before.
  const leading = leadingMark(phrase);
  if (leading) {
    writeMark(report, leading.mark);
    heard(leading.rest);
    return;
  }
  const mark = spokenMark(phrase);
  const command = commandOf(norm(phrase));
  if (mark) writeMark(report, mark);
  else if (command === 'stop' || (free && command === 'undo')) ACTIONS[command]();
  // «Размер» alone may begin the size that the doctor is about to say.
  else if (free && command === 'size' && norm(phrase).startsWith('встав')) insertLast();
  else if (free && command === 'line') addMark(report, '.');
  else if (!free && isAssistantOn() && extensions.assistant?.hear(phrase, command)) return;
  else if (!free && command) ACTIONS[command]();
  else if (calledAutotext(phrase)) return;
  else if (free) addPhrase(report, phrase);
  else {
    // «Лакуна в таламусе точка борозды расширены» speaks of two sections.
    const { text, fixed } = withCorrectionsApplied(withoutPatient(phrase));
    const sentences = partedAtConclusion(text).flatMap(sentencesOf);
    for (const statement of sentences.flatMap(remarksSaid)) intoSections(report, statement);
    tellCorrections(fixed);
  }
}
