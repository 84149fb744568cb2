// no-i18n-file: the request to the model
/** Asks the model to fit the dictated findings into a template that holds ready text. */
import type { StdWording } from '../../../base/records/drafts.ts';
import type { DraftSection } from '../../../base/records/report.ts';
import { phraseSplit } from '../../language/forms.ts';
import { descriptionSource } from '../conclusion/dictated.ts';
import { editorMode, editorPrompt } from '../editorPrompt.ts';
import {
  alternatesBlock,
  blocks,
  chat,
  type DraftSubject,
  type Messages,
  termsFor,
  titleWithKind,
} from '../messages.ts';
import { sectionRouter } from '../sectionRouter.ts';

/**
 * `checkDraft` compares answers with this same mark, so a model that sends it back doesn't write
 * it into the report.
 */
export const EMPTY_SECTION = '(пусто)';

/**
 * The keys of the JSON shape in the last line must agree with what `checkDraft` reads: `fixed`,
 * `sections` with `n` and `text`, `concl` and `unclear`. It takes nothing from `changed` or
 * `drop`.
 */
const SYSTEM = [
  editorPrompt,
  editorMode.template,
  'Для изменённого раздела верни его номер и полный новый текст. Остальные разделы пропускай. «Ориентир раздела» и образцы в фигурных скобках не являются находками. Исправь однозначные ошибки распознавания. Запятая, точка и абзац в диктовке задают пунктуацию.',
  'Раздел с пометкой «заключение» в "sections" не возвращай. Продиктованный итог запиши в "concl", исправив только ошибки распознавания и пунктуацию. Иначе в "concl" допустимы только целые формулировки врача из текущего описания, одна находка на строку. Размерный ряд однозначной находки можно оставить в описании. Сохраняй отрицание, уверенность, сторону и уровень. Если врач попросил оставить заключение пустым или уже принял его и не продиктовал новое, пропусти поле.',
  'Пример правила 6. Врач сказал «заключение киста правой доли печени»: "concl": "Киста правой доли печени.". Неверно: дописать в "concl" то, чего врач не говорил.',
  'В "fixed" верни только явные поправки с прежним и новым текстом. Рекомендации помещай в их раздел только по диктовке. Неразмещённое верни дословно в "unclear". Стандартную формулировку используй только для названной степени и соответствующей структуры.',
  'Ответ только JSON: {"fixed":[{"was":"…","now":"…"}],"sections":[{"n":1,"changed":"…","drop":["…"],"text":"полный текст раздела"}],"concl":"итог словами врача","unclear":["…"]}',
].join('\n');

/**
 * Numbers start at 1 here, and `checkDraft` subtracts 1 from the `n` that comes back. The label
 * tells the model whether the text is the doctor's or the template's.
 */
function sectionEntry(section: DraftSection, at: number): string {
  const { x, own, hint } = section;
  const text = x ? `${own ? 'Текст врача' : 'Текст шаблона'}: ${x}` : EMPTY_SECTION;
  return `[${at + 1}] ${titleWithKind(section)}\n${text}${hint ? `\nОриентир раздела: ${hint}` : ''}`;
}

/** Where the local router would put the dictated phrases, as far as 440 characters reach. */
function sectionHints(sections: DraftSection[], said: string): string {
  const route = sectionRouter(sections);
  const lines: string[] = [];
  // Each line costs its length and one line break; the heading isn't counted. A phrase of 70
  // characters for section 5 makes a line of 78 and costs 79, so five such lines leave 45 and the
  // sixth ends the list.
  let room = 440;
  for (const phrase of phraseSplit(descriptionSource(said))) {
    const { to, body } = route(phrase);
    // A phrase without a section or a body gives no hint and uses up no room, but the model still
    // gets it in the full dictation.
    if (to < 0 || !body) continue;
    // Half a word would look like a name, which may not leave this computer.
    const begins = phrase.length > 70 ? `${phrase.slice(0, 67).replace(/\s+\S*$/, '')}…` : phrase;
    const line = `«${begins}» → [${to + 1}]`;
    room -= line.length + 1;
    // The first line that doesn't fit ends the list, even if a shorter one behind it would fit, so
    // the hints cover the dictation from its beginning without a gap for length.
    if (room < 0) break;
    lines.push(line);
  }
  if (lines.length === 0) return '';
  return ['Ориентиры по разделам. Сверь с полной диктовкой. При противоречии верни фразу в unclear.', ...lines].join(
    '\n',
  );
}

/**
 * The sections go in by their order in the array, which gives them their numbers, so `checkDraft`
 * must get the same array. Without standard wordings `wordings` is empty and their heading is left
 * out too.
 */
export function draftMessages(
  { tplName, modality, group, sections, said, alt }: DraftSubject,
  std: StdWording[],
): Messages {
  const wordings = std.map(({ name, text }) => `${name}: ${text}`).join('\n');
  return chat(
    SYSTEM,
    blocks(
      `ИССЛЕДОВАНИЕ: ${modality}. ШАБЛОН «${tplName.slice(0, 120)}»:`,
      ...sections.map(sectionEntry),
      wordings && `СТАНДАРТНЫЕ ФОРМУЛИРОВКИ:\n${wordings}`,
      `СЛОВАРЬ: ${termsFor(group)}`,
      alternatesBlock(alt),
      sectionHints(sections, said),
      `ДИКТОВКА ВРАЧА:\n${said}`,
    ),
  );
}
