// no-i18n-file: the request to the model, and Russian spelling
/** The model may mend the spelling of planned phrases. It is not told their sections, so it cannot move them. */
import { isRecord } from '../../../base/isRecord.ts';
import { low, wholeWord } from '../../../base/wordEdges.ts';
import { withDecimalPoints } from '../../language/forms.ts';
import { chat, listOf, type Messages, parseObject } from '../messages.ts';
import { stem } from '../pieces/words.ts';
import type { RoutingPlan } from './plan.ts';

const SYSTEM =
  'Ты редактор текста врача. Это независимые фразы. Для каждой исправь орфографию, регистр, пунктуацию и согласование окончаний слов. Сохрани каждое слово, число, единицу, уровень, отрицание и порядок. Не распределяй по разделам, не соединяй фразы и ничего не дописывай. Верни JSON {"phrases":[{"id":1,"text":"…"}]} с исходными id.';

export const phraseMessages = ({ items }: RoutingPlan): Messages =>
  chat(SYSTEM, JSON.stringify({ phrases: items.map(({ id, text }) => ({ id, text })) }, null, 2));

const isUsable = (text: unknown): text is string =>
  typeof text === 'string' && text.trim() !== '' && text.length <= 8000 && !/[{}<>]|(?!\n)\p{Cc}/u.test(text);

/** The edit of each phrase by its id; an id that is answered twice has none. */
export function readEdits(raw: string): Map<unknown, string | null> {
  const edits = new Map<unknown, string | null>();
  for (const { id, text } of listOf(parseObject(raw)?.phrases).filter(isRecord))
    edits.set(id, !edits.has(id) && isUsable(text) ? text : null);
  return edits;
}

export const withKnownSpelling = (text: string): string =>
  text.replace(/(д)ифузн/gi, '$1иффузн').replace(/(д)егидротаци/gi, '$1егидратаци');

/** Texts with the same key differ only in harmless ways. */
export const editKey = (text: string): string =>
  withDecimalPoints(withKnownSpelling(low(text).trim()))
    .replace(/\b([clst]\d\d?)[-–—]?([clst]\d\d?)\b/g, '$1-$2')
    .replace(/\.$/, '')
    .replace(/[ \t]+/g, ' ');

const NEGATION = wholeWord('не|нет|без|отсутств[а-я]*');

/** Texts with the same key also differ in the endings of long words, and in commas where nothing is negated. */
export function reviewKey(text: string): string {
  const key = editKey(text).replace(/[а-я]{6,}/g, stem);
  return NEGATION.test(key) ? key : key.replace(/(?<=[а-я]),(?= +[а-я])/g, '');
}
