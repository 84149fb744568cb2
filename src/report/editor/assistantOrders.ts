// no-i18n-file: spoken Russian
/** What is said to the assistant, and to the draft, in just these words. */
const PHRASES = {
  settle: 'вставь в описание|вставить в описание|в описание|в обычный текст',
  close: '(?:закрой|закрыть|убери|убрать) помощника?',
  confirm: '(?:подтверди(?:ть)?|подтверждаю|все (?:типичное )?верно)(?: (?:все|это|типичное|спасибо))*',
  conclude: '(?:собери|собрать|сформулируй|сформируй|предложи) заключение',
  short: 'сжать|сожми|сжато|короче',
  spleen: '(?:измени|замени|исправь)(?:те)? \\S+ размер селезенки .+',
};
export type AssistantOrder = keyof typeof PHRASES;

export const assistantOrder = (normal: string): AssistantOrder | undefined =>
  (Object.keys(PHRASES) as AssistantOrder[]).find((order) => new RegExp(`^(?:${PHRASES[order]})$`).test(normal));
