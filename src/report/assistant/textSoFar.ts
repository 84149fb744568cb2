// no-i18n-file: the report is in Russian
/** What an open finding gives the report: its confirmed sentences, and the doctor's own words for the others. */
import type { KbPathology } from '../../base/records/knowledgeBase.ts';
import { finishSentence } from '../language/finishSentence.ts';
import { isFormOf } from '../language/nearWords.ts';
import { normalize } from '../language/numberWords.ts';
import type { AssistChoices } from './choices.ts';
import { compose, fmt, readyText, withUnit } from './compose.ts';
import { givenSizes, SIZE } from './conditions.ts';
import { wordsOf } from './denial.ts';

const named = (pathology: KbPathology, phrase: string): boolean =>
  wordsOf(normalize(phrase)).some((word) => pathology.say.flatMap(wordsOf).some((other) => isFormOf(word, other)));

/** What was chosen for sentences that still wait for something else. */
function heldBack(pathology: KbPathology, choices: AssistChoices): Set<string> {
  const waiting = compose(pathology, choices).filter(({ state }) => state === 'none' || state === 'sug');
  const ids = waiting.flatMap(({ parts }) => parts.flatMap(({ id }) => id ?? []));
  return new Set(ids.filter((id) => (id === SIZE ? givenSizes(choices).length : typeof choices.sel[id] === 'number')));
}

function chosenText({ signs, measure }: KbPathology, choices: AssistChoices, id: string): string {
  if (id === SIZE) return withUnit(givenSizes(choices).map(fmt).join(' × '), measure!.unit);
  const { label, options } = signs.find((sign) => sign.id === id)!;
  const { c, t = '' } = options[Number(choices.sel[id])]!;
  // «С ровными контурами» and «справа» stand by themselves, «низкий» doesn't.
  if (/^(?:без|со?) [^.]+$/.test(t)) return t;
  return label.includes(' ') ? `${label.charAt(0).toLowerCase()}${label.slice(1)} ${c}` : c;
}

/** Nothing that the doctor said or chose is lost while the sentence that will hold it is not complete. */
function unfinished(pathology: KbPathology, choices: AssistChoices): string {
  const held = heldBack(pathology, choices);
  const [first, ...others] = choices.said;
  const isNamed = first !== undefined && named(pathology, first.t);
  const isFirstReady = ['ok', 'skip'].includes(compose(pathology, choices)[0]?.state ?? 'ok');
  if (isFirstReady || (!held.size && !isNamed)) return '';
  const phrases = [
    ...(isNamed ? [first] : []),
    ...(isNamed ? others : choices.said).filter(({ ids }) => ids.some((id) => held.has(id))),
  ];
  const told = new Set(phrases.flatMap(({ ids }) => ids));
  const picked = [...held].filter((id) => !told.has(id)).map((id) => chosenText(pathology, choices, id));
  const texts = [...phrases.map(({ t }) => t.trim().replace(/[.,;]+$/, '')), ...picked];
  return finishSentence(isNamed ? texts.join(', ') : `${pathology.name}: ${texts.join(', ')}`);
}

export const textSoFar = (pathology: KbPathology, choices: AssistChoices): string =>
  [unfinished(pathology, choices), readyText(pathology, choices)].filter(Boolean).join(' ');
