/** «Нет, 4 см» or «слева», said once the draft was made, belongs to its last remark. */
import { htmlOf, textOf } from '../editor/markup.ts';
import type { OpenSection } from '../editor/openReport.ts';
import { asBefore, draftTexts } from '../editor/savedDraft.ts';
import { asSentence, trimmedPieces } from '../language/forms.ts';
import { asWritten } from '../language/spelling.ts';
import { withCorrectionsApplied } from '../placing/appliedCorrections.ts';
import { remarksOf } from '../placing/remarks.ts';
import { readerOf } from '../placing/reportReader.ts';
import type { DraftInput } from './draftRequest.ts';
import { withoutSentence } from './keptDraft.ts';

function without(section: OpenSection, sentence: string): OpenSection {
  const rest = withoutSentence(textOf(section.said), sentence);
  return rest ? { ...section, said: htmlOf([rest]) } : asBefore(section);
}

/** What was said after the draft, and the draft that it extends: without its last remark, where the text now holds that whole. */
export function continued(input: DraftInput): DraftInput {
  const { text: said, onto } = input;
  const { sections, asm } = onto;
  const last = remarksOf(asm?.said ?? '').at(-1) ?? '';
  const was = asSentence(asWritten(last));
  const at = sections.findIndex(({ k }, i) => !k && draftTexts(onto)[i]?.split('\n').includes(was));
  const [first = '', ...rest] = trimmedPieces(said, /\n+/);
  // The doctor may have changed or moved it since.
  if (!asm || !last || at < 0 || !first) return input;
  const reader = readerOf(sections.map((section) => ({ ...section, x: textOf(section.tpl) })));
  const read = (more: string) => reader.read(withCorrectionsApplied(`${last}\n${more}`).text);
  const [remark, ...others] = read(first);
  // «Аорта» by itself begins what the next breath tells of it.
  const goesOn = remark?.text !== read('')[0]?.text && read(said)[0]?.text.startsWith(remark?.text ?? '');
  if (!remark || others.length || !goesOn) return input;
  const made = asm.made && { ...asm.made, [at]: withoutSentence(asm.made[at] ?? '', was) };
  const replaced = [...asm.replaced, { was, now: asSentence(asWritten(remark.text)) }];
  return {
    text: [remark.text, ...rest].join('\n'),
    onto: { sections: sections.with(at, without(sections[at]!, was)), asm: { ...asm, made, replaced } },
  };
}
