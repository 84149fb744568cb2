/** «Нет, 4 см» or «слева», said once the draft was made, belongs to its last remark. */
import type { KeptDraft } from '../../base/records/drafts.ts';
import type { ReportSection } from '../../base/records/report.ts';
import { textOf } from '../editor/markup.ts';
import { asSentence, trimmedPieces } from '../language/forms.ts';
import { asWritten } from '../language/spelling.ts';
import { withCorrectionsApplied } from '../placing/appliedCorrections.ts';
import { remarksOf } from '../placing/remarks.ts';
import { readerOf } from '../placing/reportReader.ts';
import { withoutSentence } from './keptDraft.ts';

function without(texts: Record<number, string>, at: number, sentence: string): Record<number, string> {
  const { [at]: text = '', ...others } = texts;
  const rest = withoutSentence(text, sentence);
  return rest ? { ...others, [at]: rest } : others;
}

/** What was said after the draft, and the draft that it extends: without its last remark, where the text now holds that whole. */
export function continued(said: string, kept: KeptDraft, sections: readonly ReportSection[]) {
  const last = remarksOf(kept.said).at(-1) ?? '';
  const was = asSentence(asWritten(last));
  const at = sections.findIndex(({ k }, i) => !k && kept.secs[i]?.split('\n').includes(was));
  const [first = '', ...rest] = trimmedPieces(said, /\n+/);
  // The doctor may have changed or moved it since.
  if (!last || at < 0 || !first) return { text: said, kept };
  const reader = readerOf(sections.map((section) => ({ ...section, x: textOf(section.tpl) })));
  const read = (more: string) => reader.read(withCorrectionsApplied(`${last}\n${more}`).text);
  const [remark, ...others] = read(first);
  // «Аорта» by itself begins what the next breath tells of it.
  const goesOn = remark?.text !== read('')[0]?.text && read(said)[0]?.text.startsWith(remark?.text ?? '');
  if (!remark || others.length || !goesOn) return { text: said, kept };
  return {
    text: [remark.text, ...rest].join('\n'),
    kept: {
      ...kept,
      secs: without(kept.secs, at, was),
      made: kept.made && without(kept.made, at, was),
      replaced: [...kept.replaced, { was, now: asSentence(asWritten(remark.text)) }],
    },
  };
}
