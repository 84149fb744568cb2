/** The one way of every dictated or typed phrase into the report. */
import { quoted } from '../../i18n/language.ts';
import { loadPref } from '../../kit/preferences/preferences.ts';
import { DRAFT_FIRST, tell } from '../elements/elements.ts';
import { partedAtConclusion } from '../language/conclusionHeading.ts';
import { isFindingItself } from '../language/denials/contradiction.ts';
import { asPhrase, sentencesOf } from '../language/forms.ts';
import { underName } from '../language/sectionLabel.ts';
import { leadingMark, spokenMark } from '../language/spokenMarks.ts';
import { statementsIn } from '../language/statements.ts';
import { textBehind } from './answeredChoices.ts';
import { autotexts, insertAutotext } from './autotexts.ts';
import { answerTo } from './choices.ts';
import { replaceDeniedNorm } from './denialMarks.ts';
import { extensions } from './extensions.ts';
import { addMark, addPhrase } from './freeDictation.ts';
import { inputTarget, insertText, isCaretInText, logText } from './insertText.ts';
import { textOf } from './markup.ts';
import { insertLast } from './measurements.ts';
import { namesOfPatient } from './namesOfPatient.ts';
import type { OpenReport } from './openReport.ts';
import { panelStudy } from './panelStudy.ts';
import {
  addressedPhrase,
  autoNamed,
  cleanPhrase,
  commandOf,
  norm,
  sectionNamed,
  type VoiceCommand,
} from './phrases.ts';
import { restated } from './restated.ts';
import { changed } from './saving.ts';
import { choose, setTemplateOff } from './sectionActions.ts';
import { drawOff, renderSections, reveal, sectionView, setActive } from './sections.ts';
import { activeSection, draftEditor, isAssistantOn, isFree, panel, SETTINGS, shownReport } from './state.ts';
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
  logText(phrase, insertText(phrase));
  const replaced = draftEditor() ? [] : replaceDeniedNorm();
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

/** To the section that the phrase speaks of. False when it only names the study, which the template does too. */
function followPhrase(phrase: string): boolean {
  const place = extensions.drafts?.placeOf(phrase, panel.active);
  if (!place) return true;
  if (!place.says) {
    for (const choice of sectionView(place.to)?.tpl.querySelectorAll('.rch') ?? []) {
      const option = optionSaid(choice, phrase);
      if (option) choose(option, true);
    }
    return false;
  }
  if (place.to !== panel.active) setActive(place.to, { chosen: false });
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

/** The name under which the doctor turned to a section; the first phrase there may need it. */
let heading = { name: '', at: -1 };

function withHeading(phrase: string): string {
  const { name, at } = heading;
  heading = { name: '', at: -1 };
  return name && at === panel.active ? underName(name, activeSection()?.t ?? '', phrase) : phrase;
}

function intoSections({ sections }: OpenReport, said: string): void {
  const { text: phrase, fixed, takenBack } = restated(said);
  if (isAssistantOn() && !activeSection()?.k && extensions.assistant?.maybeOpen(phrase)) return;
  const named = sectionNamed(sections, phrase);
  if (named >= 0) {
    // «Выпот» is a finding, and no heading for what follows.
    const isFinding = isFindingItself(phrase, sections[named]!.t);
    setActive(named, { chosen: !isFinding });
    if (!isFinding) heading = { name: phrase, at: named };
    else intoActiveSection(phrase);
    return;
  }
  const addressed = addressedPhrase(sections, phrase);
  if (addressed) setActive(addressed.index, { quiet: true });
  else if (!draftEditor() && !isCaretInText() && !followPhrase(phrase)) return;
  intoActiveSection(withHeading(addressed?.rest ?? phrase), takenBack);
  if (fixed.length) tell('Учтены ваши поправки:', fixed.map(({ was, now }) => `«${was}» → «${now}»`).join(', '));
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
    const sentences = partedAtConclusion(withoutPatient(phrase)).flatMap(sentencesOf);
    for (const statement of sentences.flatMap(statementsIn)) intoSections(report, statement);
  }
}
