/** The assistant's three questions to the language model. */
// no-i18n-file: the model is asked in Russian
import type { AdviceQuery, ParseQuery } from '../../../base/records/assistant.ts';
import type { ChatMessage } from '../../../base/records/drafts.ts';
import type { KbPathology, KbRegion } from '../../../base/records/knowledgeBase.ts';
import { sizeText } from '../compose.ts';
import { givenSizes } from '../conditions.ts';
import { glossary, signsList } from '../lookups.ts';

/**
 * The keys and command words asked for here are the ones that `checkReply` looks up by name, so a
 * change to either needs the same change in the other. Option numbers are zero-based indexes into
 * a sign's options, and null in `size` holds the place of a slot that the doctor didn't name.
 */
const PARSE = `Ты помощник врача-рентгенолога при описании МРТ. Ты не видишь снимков и не ставишь диагноз.
Врач диктует коротко, со сленгом и ошибками распознавания речи. Твоя задача — понять, что он сказал, и разложить это по списку признаков.
Правила:
- Ставь признак, только если врач прямо сказал о нём. Не додумывай и не ставь «типичное».
- Номера вариантов бери только из списка. Если сказанное не подходит ни к одному варианту — положи фразу в free.
- free: находки врача, которых нет в списке, переписанные языком протокола МРТ, без добавлений от себя.
- size: размеры самой описываемой патологии, если врач их назвал, в единицах из строки «Размеры» (другие единицы переведи): массив по порядку названий из этой строки, для неназванных мест null. Число без названия ставь в первое свободное место. Размеры других находок оставь в тексте free.
- Если врач назвал другую патологию из списка патологий области — верни её id в pathology.
- Команды: «заключение» → "conclusion", «сжать/короче» → "short", «отмена/назад» → "undo".
Ответ — только JSON: {"pathology": id|null, "set": {"признак": номер}, "size": [числа]|null, "free": [строки], "commands": [строки], "unclear": [слова]}`;

/**
 * The limits of four and three items are repeated in `checkAdvice`, which cuts off whatever the
 * model sends beyond them.
 */
const ADVISE = `Ты помощник врача-рентгенолога при описании МРТ. Ты не видишь снимков. Врач назвал патологию и часть находок.
Напомни коротко, что ещё стоит посмотреть на снимках и описать при такой картине, и какие похожие состояния стоит исключить.
Правила:
- Ты не знаешь, что на снимках. Не утверждай, что у пациента что-то есть или чего-то нет. Пиши как напоминание врачу: «Проверьте…», «Оцените…», «Уточните…», «Исключите…».
- Не повторяй то, что врач уже описал, и пункты карточки из списка ниже: о них программа напомнит сама.
- check: до 4 пунктов — что ещё оценить на снимках или уточнить в методике. consider: до 3 пунктов — с чем стоит дифференцировать и по какому признаку.
- Каждый пункт — одно предложение до 16 слов, по-русски, языком протокола МРТ. Только общепринятое, без редкостей и без лечения.
- Если добавить нечего, верни пустые списки.
Ответ — только JSON: {"check": [строки], "consider": [строки]}`;

const RESTYLE = `Ты редактор протоколов МРТ. Перепиши ТЕКСТ так, как его написал бы врач — автор ОБРАЗЦА.
Что взять из образца: как врач называет те же структуры (если в образце «зрительный перекрест», а в тексте «хиазма», пиши как в образце), его написание режимов и сокращений (например «Т2 ВИ», «МР-сигнал»), его обороты и порядок, в котором он описывает структуры.
Правила:
- Не добавляй и не убирай находок. Не добавляй из образца ничего, чего нет в тексте (в том числе описание нормы).
- Все числа, единицы измерения, стороны (справа, слева), уровни, названия структур и шкал сохрани точно.
- Не пиши заключение и рекомендации. Не объясняй, что ты сделал.
Ответ — только JSON: {"text": "переписанный текст"}`;

/**
 * Optional lines may come in as false, undefined or empty, and are dropped before joining so that
 * they leave no blank line.
 */
const chat = (system: string, lines: (string | false | undefined)[]): ChatMessage[] => [
  { role: 'system', content: system },
  { role: 'user', content: lines.filter(Boolean).join('\n') },
];

export function parseMessages(
  region: KbRegion,
  pathology: KbPathology,
  { phrase, state, sizes }: ParseQuery,
  slang: Record<string, string>,
): ChatMessage[] {
  const { measure } = pathology;
  // Lists every slot in order, so that the model can tell which place is free: sizes of 12 and
  // nothing for two slots read [12, null]. With no size given, the remark is left out.
  const known = sizes.some(Boolean)
    ? ` Уже есть: [${measure?.slots.map((_, i) => `${sizes[i] ?? null}`).join(', ')}].`
    : '';
  const words = glossary(phrase, slang);
  return chat(PARSE, [
    `Область: ${region.name}. Патологии области: ${region.pathologies.map(({ id, name }) => `${id}=${name}`).join('; ')}.`,
    `Сейчас описывается: ${pathology.name} (${pathology.id}).`,
    measure && `Размеры: ${measure.slots.join(' × ')}, ${measure.unit}.${known}`,
    'Признаки (id — название: номер=вариант):',
    signsList(pathology),
    Object.keys(state).length > 0 && `Уже выбрано врачом: ${JSON.stringify(state)}`,
    words.length > 0 && `Сленг в этой фразе: ${words.join('; ')}`,
    `Врач сказал: «${phrase}»`,
  ]);
}

/** Null while the doctor has said too little to be reminded of anything. */
export function adviseMessages(region: KbRegion, { name, measure, signs }: KbPathology, query: AdviceQuery) {
  // Collects what the doctor has said in one list: the sizes if any are given, then the chosen
  // option of each sign, then the free phrases. The same list decides whether to ask at all and
  // goes into the question.
  const described = [
    ...(measure && givenSizes(query).length ? [`${measure.say ?? 'размеры'}: ${sizeText(measure, query)}`] : []),
    ...signs.flatMap(({ id, label, options }) => {
      // A sign without a choice looks up index -1, which no array has, and so adds nothing.
      const option = options[query.sel[id] ?? -1];
      return option ? `${label}: ${option.c}` : [];
    }),
    ...query.free,
  ];
  // One sign and one free phrase are enough, a single sign alone is not.
  if (described.length < 2) return null;
  // Names all items of the card, chosen or not, because the prompt forbids the model to repeat
  // them.
  const items = [...(measure ? ['размеры'] : []), ...signs.map(({ label }) => label)];
  return chat(ADVISE, [
    `Область: ${region.name}. Врач описывает: ${name}.`,
    `Пункты карточки (не повторяй их): ${items.join('; ')}.`,
    'Врач уже сказал:',
    ...described.map((item) => `- ${item}`),
  ]);
}

/**
 * Only the first 2000 characters of the sample and 4000 of the text are sent, which bounds the
 * length of the question.
 */
export const styleMessages = (text: string, sample: string): ChatMessage[] =>
  chat(RESTYLE, [
    `ОБРАЗЕЦ (шаблон врача для этого раздела):\n${sample.slice(0, 2000)}\n\nТЕКСТ:\n${text.slice(0, 4000)}`,
  ]);
