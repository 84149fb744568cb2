// no-i18n-file: Russian negations
/** Whether a remark says only that things are normal, absent, or how large they are. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import { sentencesOf, trimmedPieces } from '../language/forms.ts';
import { FINDING, knowledge, NORMAL } from './knownExamples.ts';
import { readingOf } from './remarks.ts';
import { groupsOf } from './resemblance.ts';
import { wordsOf } from './subjects.ts';
import { isPredicate } from './wordForms.ts';

/** Its neighbours tell what a negation denies, and that it has none tells of «утолщён». */
export function withNegations(groups: Set<string>, text: string): Set<string> {
  const words = wordsOf(text);
  words.forEach((word, i) => {
    const [before, next] = [words[i - 1]?.slice(0, 4), words[i + 1]?.slice(0, 4)];
    if (/^(?:не|нет|без)$/.test(word)) groups.add(`${word} ${next}`).add(`${before} ${word}`);
    else if (isPredicate(word) && before !== 'не') groups.add(`+ ${word.slice(0, 5)}`);
  });
  return groups;
}

/** «Очагов не выявлено», «патологии нет» */
const ABSENT = /(?:^| )(?:нет|не [а-я]+(?:но|тся|жу))(?: |$)/;

const USUAL =
  '(?:обычн|нормальн|сохран[её]н|ровн|ч[её]тк|однородн|симметричн|свобод[ен]н?|чист|цел|интакт[ен]н?|правильн|проходим|норм|хорош|тоже)[а-я]*';
/** «Не утолщён», «обычной формы» */
const UNCHANGED = new RegExp(
  `(?:^| )(?:не (?!вид)(?:[а-я]+о )?[а-я]+(?:[еая]н|[яау]т|[рлчшщжн]н)[аоы]?|${USUAL}|в порядке|без (?:особенностей|изменений))(?= |$)`,
);
/** «Контуры неровные» */
const UNUSUAL = new RegExp(`(?:^| )не ?${USUAL}(?= |$)`);
/** What resembles normal remarks less is unknown. */
const KNOWN = 0.5;
/** So much more a remark has to resemble findings then. */
const DOUBT = 1.5;

function qualityOf(text: string): Record<'finding' | 'normal', number> {
  const { qualities } = knowledge();
  const likeness = qualities.likeness(withNegations(groupsOf(text), text));
  const [finding = 0, normal = 0] = [FINDING, NORMAL].map((name) => likeness[qualities.titles.indexOf(name)]);
  return { finding, normal };
}

/** For parts of sentences, which may lack what they speak of. */
export const resemblesFinding = (text: string): boolean => {
  const { finding, normal } = qualityOf(text);
  return finding > normal;
};

const isNormal = (clause: string): boolean => {
  const { subject, words } = readingOf(clause);
  const text = words.join(' ');
  if (subject !== 'structure' && ABSENT.test(text)) return true;
  const { norms, subjects } = knowledge();
  const isNamed =
    subject === 'finding' && (!UNCHANGED.test(text) || words.some((word) => subjects.kindOf(word) === subject));
  if (isNamed && !/(?:^| )(?:не|нет) /.test(text)) return false;
  if (UNUSUAL.test(text) || norms.saysChange(words)) return false;
  if (subject === 'structure') {
    const isUsual = norms.hasNormalSize(words);
    if (isUsual !== undefined) return isUsual;
  }
  // «Мышца с жировой перестройкой»
  if (/(?:^| )со? /.test(text) && !UNCHANGED.test(text)) return false;
  const { finding, normal } = qualityOf(clause);
  return normal > KNOWN && normal * (UNCHANGED.test(text) ? DOUBT : 1) > finding;
};

/** A remark in words that nothing resembles may be a finding. */
export const saysNormal = memoizeByText((text): boolean =>
  sentencesOf(text)
    .flatMap((sentence) => trimmedPieces(sentence.replace(/[.!?;]+$/, ''), /,(?!\d)|;| но /))
    .every(isNormal),
);
