/** Phrases and measurements on their way into the open finding. */
import type { PhraseReading, Said } from '../../../base/records/assistant.ts';
import type { KbPathology } from '../../../base/records/knowledgeBase.ts';
import type { ReportMeasure } from '../../../base/records/report.ts';
import { T } from '../../../i18n/language.ts';
import { asOneStep } from '../../document/changes.ts';
import { changedBy } from '../../editor/amends.ts';
import { takeOut } from '../../editor/changedDictation.ts';
import type { VoiceCommand } from '../../editor/commands.ts';
import { endRun, endSentence, intoSections, outOfSections, sectionOf, turnTo } from '../../editor/dictatedSections.ts';
import type { Measured } from '../../editor/followMeasurements.ts';
import { logText } from '../../editor/insertText.ts';
import { textOf } from '../../editor/markup.ts';
import { isOrdering } from '../../editor/orders.ts';
import { sectionNamed } from '../../editor/phrases.ts';
import { sectionFor, setActive } from '../../editor/sections.ts';
import { activeSection, panel, shownReport } from '../../editor/state.ts';
import { isToldIn } from '../../editor/toldOf.ts';
import { tell, ui } from '../../elements/elements.ts';
import { removeText } from '../../history/history.ts';
import { correctedWords } from '../../language/corrections.ts';
import { finishSentence } from '../../language/finishSentence.ts';
import { asPhrase, asSentence, sentencesOf } from '../../language/forms.ts';
import { normalize } from '../../language/numbers.ts';
import { withCorrectionsApplied } from '../../placing/appliedCorrections.ts';
import { isFinding } from '../../placing/learned.ts';
import { goesOnWith } from '../../placing/remarks.ts';
import { wordsOf } from '../../placing/words.ts';
import { chosenOptions, replay } from '../choices.ts';
import { fmt, withUnit } from '../compose.ts';
import { givenSizes } from '../conditions.ts';
import { canBeAbsent, kwParse } from '../kwParse.ts';
import { isIdle, lostWords } from '../naming.ts';
import { onlySize } from '../phraseSizes.ts';
import { inPlace, inSlotsOf } from './correctedSizes.ts';
import { changeEarlier, deniedEarlier, denies } from './denials.ts';
import {
  addAction,
  assistant,
  confirmAll,
  current,
  drop,
  type Finding,
  NOTHING_TO_CONFIRM,
  namesOf,
  reword,
  setLive,
  settle,
  start,
  tellOpened,
} from './liveDraft.ts';
import { about, isInUse, model, NOTES, withConsent } from './model.ts';
import {
  ALSO,
  actorIn,
  beginsWithSign,
  isNamed,
  isNormal,
  isThing,
  nextOfKind,
  onlyPlaces,
  openedBy,
  placesKept,
  readOpening,
  saidElsewhere,
  sectionElsewhere,
  speaksOfAnother,
} from './nextFinding.ts';
import { wholeConclusion } from './wholeConclusion.ts';

type Reading = Omit<PhraseReading, 'pathology'>;

const plain = (phrase: string) => normalize(phrase).replace(/[.,!?]+$/, '');

const SIDE = /прав|лев|об(?:о|е)их/i;
const sideIn = (phrase: string) => /^(?:справа|слева)$/.exec(plain(phrase))?.[0];

/** «Слева» after «парамедианная справа». */
function otherSide({ pathology, choices }: Finding, phrase: string): Record<string, number> {
  const side = sideIn(phrase);
  const set: Record<string, number> = {};
  for (const { id, options } of side ? pathology.signs : []) {
    const wanted = options[Number(choices.sel[id])]?.c.replace(/справа|слева/, side!);
    const option = options.findIndex(({ c }) => c === wanted);
    if (option >= 0 && wanted!.includes(side!)) set[id] = option;
  }
  return set;
}

function readAnswer(finding: Finding, phrase: string, corrects: boolean): Said {
  const { region, pathology } = finding;
  const { set, ...sizes } = kwParse(pathology, phrase);
  // «В головке 28 мм», but not «головка уплощена на 2 мм»
  if (Object.keys(set).length && onlyPlaces(pathology, phrase) && !lostWords(pathology, region, phrase).length)
    sizes.size ??= readOpening(pathology, phrase).size ?? null;
  return {
    set: { ...otherSide(finding, phrase), ...set },
    ...(corrects ? inPlace(finding.choices, sizes) : sizes),
    free: [],
  };
}

/** Behind «заключение» */
const CONCLUDES = /^(?:[мк][рт][ -]?)?(?:картина|признаки) /;

/** «Заключение» names a section, and asks for that of the open finding. With more behind it the doctor says his own. */
const saysConclusion = (phrase: string): boolean =>
  /^заключени/.test(plain(phrase)) &&
  wordsOf(phrase)
    .slice(1)
    .some((word) => !isIdle(word) && !isOrdering(word));
const commandsIn = (phrase: string): Reading['commands'] =>
  /заключени/.test(plain(phrase)) && !saysConclusion(phrase) ? ['conclusion'] : [];

/** «Отверстие слева сужено», said of the segment before it. */
function levelOf({ signs }: KbPathology, phrase: string): Record<string, number> {
  const title = shownReport()!.sections[sectionOf(phrase, panel.active)]?.t;
  const levels = signs.find(({ id }) => id === 'level')?.options ?? [];
  const level = levels.findIndex(({ c }) => title === /* no-i18n */ `Сегмент ${c}`);
  return level < 0 ? {} : { level };
}

/**
 * The last phrase, and what was said before it: a phrase, or the title of the section that the doctor has turned to. What a
 * finding has taken leads to no other one.
 */
let heard = { of: panel.shown, now: '', before: '', leads: '', isTaken: false };

/** «Сегмент L4-L5» before «протрузия 4 мм», «справа в среднем сегменте» before «киста 21 мм» */
function placeSaidBefore(pathology: KbPathology): Record<string, number> {
  const place = heard.leads;
  const lost = lostWords(pathology, assistant.region!, normalize(place)).filter(
    (word) => !/^(?:так|ну|вот|сегмент.*|отдел.*)$/.test(word),
  );
  const isPlace = onlyPlaces(pathology, place) && !lost.length && !isNamed(pathology, place);
  return isPlace && !wordsOf(place).some(isFinding) ? kwParse(pathology, place).set : {};
}

/** What opens a pathology's card, with the place that was said before. */
function readFirst(pathology: KbPathology, phrase: string): Said {
  const reading = readOpening(pathology, phrase);
  return { ...reading, set: { ...levelOf(pathology, phrase), ...placeSaidBefore(pathology), ...reading.set } };
}

function readHere(finding: Finding, phrase: string, corrects: boolean): Reading {
  const { region, pathology, choices } = finding;
  const { set, size, sizeAt } = readAnswer(finding, phrase, corrects);
  const commands = commandsIn(phrase);
  const lost = (words: string) => lostWords(pathology, region, normalize(words));
  // «Очаг в лёгком» said beside a finding of the liver is no answer about that, nor «тендинит задней большеберцовой» beside a tear.
  const changes = pathology.signs.some(
    (sign) => !canBeAbsent(sign) && sign.id in set && (choices.sel[sign.id] ?? set[sign.id]) !== set[sign.id],
  );
  const isOther = lost(phrase).some((word) => changes || isThing(word)) && sectionElsewhere(finding, phrase);
  // «Распространяется на шейку» leaves the oedema in the head.
  if (!commands.length && (isOther || (changes && (actorIn(phrase) === '' || beginsWithSign(finding, phrase)))))
    return { set: {}, size: null, commands, free: [phrase] };
  const understood = size || sizeAt || commands.length || Object.keys(set).length;
  // What the card has no item for stays in the doctor's words: «контуры неровные, с кальцинатами».
  const isTaken = commands.length > 0 || (sideIn(phrase) && Object.keys(set).length > 0);
  // «Просвет сужен до 1,5 мм» isn't the length that the card asks for.
  const isOtherSize = (clause: string) => !size && !sizeAt && onlySize(pathology, clause) !== null;
  const beside = isTaken ? [] : phrase.split(/[,;]\s+/).filter((clause) => lost(clause).length || isOtherSize(clause));
  return { set, size, sizeAt, commands, free: understood ? beside : [phrase] };
}

function optionsAndSizes({ signs, measure }: KbPathology, { set, size, sizeAt }: Said): string[] {
  const options = signs.flatMap(({ id, label, options }) => (id in set ? `${label} → ${options[set[id]!]!.c}` : []));
  if (!measure) return options;
  const { slots, unit, say = T('Размеры').toLowerCase() } = measure;
  const named = Object.entries(sizeAt ?? {}).map(([slot, value]) => `${slots[Number(slot)]}: ${fmt(value)} ${unit}`);
  return [...options, ...named, ...(size ? [`${say}: ${size.map(fmt).join(' × ')} ${unit}`] : [])];
}

/** Gives the entry that it made. */
function takeReading(text: string, { commands, ...said }: Reading): string {
  const { pathology } = current()!;
  const free = said.free.filter((words) => !isIdle(words)).map(finishSentence);
  const concl = commands.includes('conclusion');
  const parts = [
    ...optionsAndSizes(pathology, said),
    free.length > 0 && T('записано вашими словами'),
    concl && T('заключение предложено'),
  ].filter(Boolean);
  const got = parts.join('; ');
  tell(got ? `Помощник понял: ${got}` : 'Помощник не разобрал фразу. Скажите иначе или выберите в списке');
  return got && addAction({ k: 'say', text, ...said, free, own: true, concl, short: false }, got);
}

/** Phrases that the model has not answered yet, and what the line for phrases said before the first of them. */
const asking = { phrases: 0, placeholder: '' };

async function askModel(finding: Finding, phrase: string) {
  const query = { ...about(finding), phrase, state: chosenOptions(finding.choices), sizes: finding.choices.size };
  if (!asking.phrases++) asking.placeholder = ui.typed.placeholder;
  ui.typed.placeholder = 'Нейросеть разбирает фразу…';
  try {
    return await withConsent(() => api.report.aiParse(query));
  } finally {
    if (!--asking.phrases) ui.typed.placeholder = asking.placeholder;
  }
}

/**
 * What was said stands in the report at once. The model's answer only words it: it finds more options in it, and offers its
 * wording of the rest.
 */
async function askForWording(finding: Finding, entry: string, phrase: string): Promise<void> {
  const answer = await askModel(finding, phrase);
  const { pathology } = finding;
  if (answer && 'error' in answer) {
    if (['ack', 'limit', 'paused'].includes(answer.error)) model.refused = true;
    if (NOTES[answer.error]) tell(NOTES[answer.error]!);
  } else if (answer && [null, pathology.id].includes(answer.pathology)) {
    const { set, size, sizeAt, free } = answer;
    const got = optionsAndSizes(pathology, answer).join('; ');
    if ((got || free.length) && reword(entry, { set, size, sizeAt, free: free.map(finishSentence).join(' ') }, got))
      tell(free.length ? 'Нейросеть предлагает свою запись ваших слов: щелчок принимает её' : `Помощник понял: ${got}`);
  }
}

/** The commands that are for the open finding. The others mean the section that it stands in. */
export function obey(command: VoiceCommand, said: string, about?: string): boolean {
  const finding = current();
  heard.now = '';
  if (command === 'settle' || command === 'confirm' || command === 'close' || command === 'short') {
    if (command === 'confirm') endSentence();
    if (!finding) tell(NOTHING_TO_CONFIRM);
    else if (command === 'settle') settle();
    else if (command === 'confirm') confirmAll(finding);
    else if (command === 'close') drop();
    else addAction({ k: 'short', v: true }, 'короткая');
    return true;
  }
  // «Собери заключение», but not «это в заключение»
  if (command === 'conclude' && !about && !/(?:^| )в /i.test(said)) return hear(/* no-i18n */ 'заключение');
  // What is said there is not of the open finding.
  if (command === 'next' || command === 'prev') settle(true);
  if (command === 'edit') {
    const changed = finding ? changedBy(phrasesOf(finding).join('\n'), said) : undefined;
    const isDone = (changed !== undefined && tellOtherwise(finding!, changed.split('\n'))) || changeEarlier(said);
    if (isDone) tell('Исправлено:', said);
    return isDone;
  }
  // «Допиши к кисте, что стенки тонкие»
  if (command === 'add' && finding && isToldIn(phrasesOf(finding).join('\n'), about!)) return hear(said);
  // «Сотри кисту»
  const named = wordsOf(said).filter((word) => !isOrdering(word) && !isIdle(word));
  if (command === 'undo' && named.length) {
    const denial = `${named.join(' ')} нет`;
    // What was said beside it stays.
    if (!finding || !denies(finding, denial)) return takeOut(said) || takeEarlierBack(denial);
    drop();
    return true;
  }
  if (!finding || ['stop', 'undo', 'next', 'prev'].includes(command)) return false;
  setActive(sectionFor(namesOf(finding)), { quiet: true });
  if (command === 'clear') drop();
  return false;
}

/**
 * «Протрузия L4-L5 4 мм» · «L5-S1» · «протрузия 3 мм», or «без особенностей»: the other place was no correction of the first
 * finding, but begins a remark. Gives it as a whole.
 */
function withPlaceBefore({ pathology, draft }: Finding, phrase: string): string | undefined {
  const last = draft.entries.at(-1);
  if (last?.k !== 'say' || last.text !== heard.before || !onlyPlaces(pathology, last.text)) return undefined;
  const { set } = kwParse(pathology, phrase);
  const isAnother = isNamed(pathology, phrase) || wordsOf(phrase).some(isFinding);
  if (!isAnother && (!isNormal(phrase) || Object.keys(set).length)) return undefined;
  const entries = draft.entries.slice(0, -1);
  const { sel } = replay(entries, pathology);
  const isOther = Object.entries(last.set).some(([id, now]) => typeof sel[id] === 'number' && sel[id] !== now);
  if (!isOther || Object.keys(last.set).some((id) => id in set)) return undefined;
  setLive({ ...draft, entries }, 'edited');
  return `${last.text} ${phrase}`;
}

/** After «заключение», «протрузия L4-L5» once more is the doctor's own. */
function repeats({ region, pathology, choices }: Finding, phrase: string): boolean {
  const { set, size, sizeAt } = readOpening(pathology, phrase);
  const isSame = !size && !sizeAt && Object.entries(set).every(([id, option]) => choices.sel[id] === option);
  return isSame && isNamed(pathology, phrase) && !lostWords(pathology, region, normalize(phrase)).length;
}

const SIZE_ALONE = /^(?:до |около )?\d+(?:,\d+)?(?: ?(?:[мс]м|(?:милли|санти)метр\S*))?$/;

/**
 * The words said last, when a size is to be read with them: «12 мм» · «на 10», and «секвестр» · «8 мм» beside a hernia that has its
 * size.
 */
function measuredWords({ pathology, choices, draft }: Finding, phrase: string): string {
  const last = draft.entries.at(-1);
  if (last?.k !== 'say' || !heard.before || !last.text.endsWith(heard.before)) return '';
  const isMeasured = Boolean(last.size || last.sizeAt);
  if (/^на \d/.test(plain(phrase))) return isMeasured ? last.text : '';
  const told = pathology.signs.filter(({ id }) => id in last.set);
  const isThing = told.length ? told.every(canBeAbsent) : wordsOf(last.text).some((word) => isFinding(word));
  return SIZE_ALONE.test(plain(phrase)) && givenSizes(choices).length && isThing && !isMeasured ? last.text : '';
}

/** Takes it back. What denies it is said of the same section. */
function takeEarlierBack(phrase: string): boolean {
  const entry = deniedEarlier(phrase);
  if (!entry) return false;
  removeText(entry);
  turnTo(entry.sec, shownReport()!.sections[entry.sec]!.t, { quiet: true });
  return true;
}

function tellBeside(line: string): void {
  if (maybeOpen(line)) return;
  intoSections(line);
  logText(line, asSentence(line));
}

function tellLine(line: string): void {
  if (!takePhrase(line)) tellBeside(line);
}

/** «Нет, не киста, а гемангиома»: what was told is told again in the right words. */
function tellAnew({ draft }: Finding, lines: readonly string[]): void {
  setLive(null, 'restarted');
  for (const line of lines) tellLine(line);
  for (const entry of draft.entries)
    if (entry.k === 'meas') addAction({ k: 'meas', vals: entry.vals, ref: entry.ref }, entry.got);
}

const entriesSaid = ({ draft }: Finding) =>
  draft.entries.filter((entry) => entry.k === 'say').filter(({ concl }) => !concl);
const phrasesOf = (finding: Finding): string[] => entriesSaid(finding).map(({ text }) => text);

/** The right words stand where the wrong ones did. */
function tellOtherwise(finding: Finding, lines: readonly string[]): boolean {
  const { region, pathology, draft } = finding;
  const said = entriesSaid(finding);
  if (lines.length !== said.length) return false;
  const opens = (line: string) => isNamed(pathology, line) && (openedBy(region, line) ?? pathology.id) === pathology.id;
  if (said.some((entry, i) => opens(entry.text) && !opens(lines[i]!))) tellAnew(finding, lines);
  else {
    const entries = draft.entries.map((entry) => {
      const line = entry.k === 'say' && lines[said.indexOf(entry)];
      if (!line || line === entry.text) return entry;
      const { set, size, sizeAt, free } = isNamed(pathology, line)
        ? readOpening(pathology, line)
        : readHere(finding, line, false);
      const reading = {
        set: { ...entry.set, ...set },
        ...inSlotsOf(entry, { size, sizeAt }),
        free: free.map(finishSentence),
      };
      return { ...entry, ...reading, text: line, got: optionsAndSizes(pathology, reading).join('; ') };
    });
    setLive({ ...draft, entries }, 'edited');
  }
  return true;
}

/** «Киста правого яичника» · «нет, левого» */
function correctsEarlier(finding: Finding, phrase: string): boolean {
  const { text, fixed } = withCorrectionsApplied([...phrasesOf(finding), phrase].join('\n'));
  if (!fixed.length || !tellOtherwise(finding, text.split('\n'))) return false;
  tell('Учтены ваши поправки:', fixed.map(({ was, now }) => `«${was}» → «${now}»`).join(', '));
  return true;
}

/** «Заключение» while no finding is open. False where none was told. */
function concludeAlone(): boolean {
  const { region } = assistant;
  const { sections } = shownReport()!;
  const at = sections.findIndex(({ k }) => k === 'concl');
  if (!region || at < 0 || textOf(sections[at]!.said) || !wholeConclusion(region, null).text) return false;
  setLive({ region: region.region, p: '', entries: [], at: Date.now() }, 'restarted');
  turnTo(at, sections[at]!.t, { quiet: true });
  tell('Помощник понял: заключение предложено');
  return true;
}

/** «Слева тоже» and «S3 слева 9 мм» behind a finding that has no card, or whose card is closed */
function saidWithoutCard(phrase: string): string | undefined {
  const isSized = /^(?:(?:справа|слева|(?:[cls]|th)\d+(?:-[a-z]*\d+)?) )+(?:до )?\d[^а-яё]*(?:[мс]м)?$/i.test(phrase);
  if (isNormal(phrase) || !(ALSO.test(phrase) || isSized)) return undefined;
  const told = shownReport()!.log.flatMap(({ text }) => sentencesOf(text).slice(0, 1));
  return told
    .flatMap((text, i) => [`${text} ${told[i + 1] ?? ''}`, text])
    .reverse()
    .reduce<string | undefined>((found, text) => found ?? saidElsewhere(text, phrase), undefined);
}

/** The doctor repeats what opened the card, not having seen that it was heard. */
const isHeardAgain = ({ pathology, draft: { entries } }: Finding, phrase: string): boolean =>
  isNamed(pathology, phrase) && entries.some((entry) => entry.k === 'say' && asPhrase(entry.text) === asPhrase(phrase));

function takePhrase(phrase: string): boolean {
  const finding = current();
  const elsewhere = finding ? undefined : saidWithoutCard(phrase);
  if (elsewhere) {
    tellBeside(elsewhere);
    return true;
  }
  if (!finding) {
    takeEarlierBack(phrase);
    return commandsIn(phrase).length > 0 && concludeAlone();
  }
  const placed = /заключени/.test(plain(phrase)) ? undefined : withPlaceBefore(finding, phrase);
  if (placed) {
    tellLine(placed);
    return true;
  }
  const { sections } = shownReport()!;
  const conclusion = sections.findIndex(({ k }) => k === 'concl');
  const isRepeated = finding.choices.concl !== null && (repeats(finding, phrase) || CONCLUDES.test(plain(phrase)));
  if (conclusion >= 0 && (isRepeated || saysConclusion(phrase))) {
    settle(true);
    if (isRepeated) turnTo(conclusion, sections[conclusion]!.t);
    return false;
  }
  // «Почки» leads there, unless it answers an item such as «Кость: надколенник». «Заключение» asks for that of the finding,
  // which stays open for it.
  const at = sectionNamed(sections, phrase);
  if (at >= 0 && sections[at]!.k !== 'concl' && !Object.keys(kwParse(finding.pathology, phrase).set).length) {
    settle(true);
    return false;
  }
  const isRequest = commandsIn(phrase).length > 0;
  if (denies(finding, phrase)) {
    // «Нет разрыва» is said of the same meniscus.
    const section = sectionFor(namesOf(finding));
    drop();
    turnTo(section, sections[section]!.t, { quiet: true });
    return false;
  }
  if (takeEarlierBack(phrase)) return false;
  if (isHeardAgain(finding, phrase)) {
    tell('Эти слова уже есть в разделе');
    return true;
  }
  const next = isRequest ? undefined : nextOfKind(finding, phrase);
  if (next && settle(true)) {
    tellBeside(next);
    const now = current();
    for (const [sign, v] of Object.entries(placesKept(finding, phrase)))
      if (now?.pathology === finding.pathology && now.draft.at !== finding.draft.at && !(sign in now.choices.sel))
        addAction({ k: 'pick', sign, v });
    return true;
  }
  // «Селезёнка норма» names no section of its own, since the ready text says it.
  const told = speaksOfAnother(finding, phrase)
    ? phrase
    : phrase.replace(/ норма$/i, /* no-i18n */ ' без особенностей');
  if (!isRequest && speaksOfAnother(finding, told) && settle(true)) return false;
  // «Грыжа слева» · «заключение» · «нет, справа» corrects the hernia, which has no card.
  if (!isRequest) endRun();
  const thing = measuredWords(finding, phrase);
  // «Грыжа 6 мм» · «8 мм» has room for one size only.
  const isOtherSize = !thing && SIZE_ALONE.test(plain(phrase)) && !finding.choices.size.includes(null);
  if (correctsEarlier(finding, isOtherSize ? /* no-i18n */ `нет, ${phrase}` : phrase)) return true;
  if (thing) setLive({ ...finding.draft, entries: finding.draft.entries.slice(0, -1) }, 'edited');
  const said = withCorrectionsApplied(`${thing} ${phrase}`.trim()).text;
  const meant = correctedWords(said);
  const reading = readHere(finding, meant, meant !== said);
  // «Латерального» would hide that something is to be corrected. But «нет, справа» may name the side for the first time.
  const isFirst = sideIn(meant) && !finding.draft.entries.some((one) => one.k === 'say' && SIDE.test(one.text));
  const free = reading.free.map((words) => (words === meant && !isFirst ? said : words));
  const entry = takeReading(meant, { ...reading, free });
  const now = current();
  if (entry && now && isInUse()) void askForWording(now, entry, phrase).catch(console.error);
  return true;
}

/** Whether the open finding took the phrase. */
export function hear(phrase: string): boolean {
  const last = heard.of === panel.shown ? heard.now : '';
  const before = last || (panel.chosen ? (activeSection()?.t ?? '') : '');
  heard = { of: panel.shown, now: phrase, before, leads: last && heard.isTaken ? '' : before, isTaken: false };
  const isTaken = asOneStep(() => takePhrase(phrase));
  // «Менингиома …» · «слева», though it has no card
  heard.isTaken ||= isTaken || (wordsOf(last).some(isFinding) && goesOnWith(last, phrase));
  return isTaken;
}

/** «Правый яичник» · «киста 36 мм»: the place was written already, and belongs to its finding. */
function withPlace(pathology: KbPathology, phrase: string): string {
  const { leads } = heard;
  const { sections } = shownReport()!;
  const isWritten = Object.keys(placeSaidBefore(pathology)).length > 0 && sectionNamed(sections, leads) < 0;
  const text = isWritten && outOfSections(leads) ? `${leads} ${phrase}` : phrase;
  // «Печень: киста» stands under that title.
  const withoutTitle = text.replace(/^([^:]+):\s+/, (lead, name: string) =>
    sectionNamed(sections, name) < 0 ? lead : '',
  );
  return withoutTitle.replace(/^(?:(?:так|ну|вот) )+/i, '');
}

function openWith(id: string, phrase: string): boolean {
  const wanted = assistant.region!.pathologies.find((one) => one.id === id)!;
  const reading = readFirst(wanted, phrase);
  const text = withPlace(wanted, phrase);
  if (!start(id)) return false;
  endRun();
  heard.isTaken = true;
  const { pathology } = current()!;
  const got = [pathology.name, ...optionsAndSizes(pathology, reading)].join('; ');
  addAction({ k: 'say', text, ...reading, own: true, concl: false, short: false }, got);
  // «Следующий раздел» is the one behind it, and «киста» another of its kind.
  setActive(sectionFor(namesOf(current()!)), { quiet: true, scroll: false, chosen: false });
  tellOpened();
  return true;
}

export function maybeOpen(said: string): boolean {
  const phrase = withCorrectionsApplied(said).text;
  const { region } = assistant;
  // «Заключение киста печени» concludes, and «рекомендации УЗИ кисты» advises.
  const isDescription =
    !/заключени/.test(plain(phrase)) && !shownReport()!.sections[sectionOf(phrase, panel.active)]?.k;
  const id = region && !current() && isDescription ? openedBy(region, phrase) : null;
  return id !== null && asOneStep(() => openWith(id, phrase));
}

function inUnit(value: number, unit: string): number {
  if (unit === /* no-i18n */ 'см') return Math.round(value) / 10;
  return unit === '°' || value < 10 ? Math.round(value * 10) / 10 : Math.round(value);
}

const sizesText = (values: number[], unit: string) => values.map((value) => withUnit(fmt(value), unit)).join(', ');

export function takeSize({ vals, angle, ref }: ReportMeasure): boolean {
  const finding = current();
  const unit = finding?.pathology.measure?.unit;
  if (!finding || !unit || unit === '%' || angle !== (unit === '°')) return false;
  // The next line takes the place of one that was removed.
  const entries = finding.draft.entries.filter((entry) => entry.k !== 'meas' || entry.ref);
  const room = replay(entries, finding.pathology).size.filter((value) => value === null).length;
  if (!room) return false;
  const values = vals.slice(0, room).map((value) => inUnit(value, unit));
  const text = sizesText(values, unit);
  asOneStep(() => {
    if (entries.length < finding.draft.entries.length) setLive({ ...finding.draft, entries }, 'edited');
    addAction({ k: 'meas', vals: values, ref }, text);
  });
  tell(`Измерение встало в размеры помощника: ${text}`);
  return true;
}

/** What was found becomes ordinary text, so that a size can stand there for which the card has no item. */
export function endFinding(): void {
  settle(true);
}

/** The sizes that were measured go along with their lines. */
export function followSizes(followed: (value: Measured) => Measured): string {
  const finding = current();
  const unit = finding?.pathology.measure?.unit;
  if (!finding || !unit) return '';
  let moved = '';
  const entries = finding.draft.entries.map((entry) => {
    if (entry.k !== 'meas' || !entry.ref) return entry;
    const now: Measured = followed(entry);
    if (now === entry) return entry;
    if (!now.ref) return { ...entry, ref: undefined };
    const vals = now.vals.slice(0, entry.vals.length).map((value) => inUnit(value, unit));
    const got = sizesText(vals, unit);
    if (got !== entry.got) moved = got;
    return { ...entry, vals, got, ref: now.ref };
  });
  if (entries.some((entry, i) => entry !== finding.draft.entries[i]))
    setLive({ ...finding.draft, entries }, 'edited', 'program');
  return moved;
}
