/** «Нет, 4 см» or «слева», said once the draft was made, belongs to its last remark. */
import type { KeptDraft } from '../../base/records/drafts.ts';
import type { ReportSection } from '../../base/records/report.ts';
import { textOf, tidyText } from '../editor/markup.ts';
import { asSentence, trimmedPieces } from '../language/forms.ts';
import { asWritten } from '../language/spelling.ts';
import { withCorrectionsApplied } from '../placing/appliedCorrections.ts';
import { remarksOf } from '../placing/remarks.ts';
import { readerOf } from '../placing/reportReader.ts';

export interface Continued {
  text: string;
  /** The draft without the remark that the text now holds whole. */
  kept: KeptDraft;
}

function without(texts: Record<number, string>, at: number, sentence: string): Record<number, string> {
  const { [at]: text = '', ...others } = texts;
  const rest = tidyText(text.replace(sentence, '').replace(/\n\s*\n/g, '\n'));
  return rest ? { ...others, [at]: rest } : others;
}

/** What was said after the draft, and the draft that it extends. */
export function continued(said: string, kept: KeptDraft, sections: readonly ReportSection[]): Continued {
  const last = remarksOf(kept.said).at(-1) ?? '';
  const was = asSentence(asWritten(last));
  const at = sections.findIndex(({ k }, i) => !k && kept.secs[i]?.split('\n').includes(was));
  const [first = '', ...rest] = trimmedPieces(said, /\n+/);
  // The doctor may have changed or moved it since.
  if (!last || at < 0 || !first) return { text: said, kept };
  const reader = readerOf(sections.map((section) => ({ ...section, x: textOf(section.tpl) })));
  const [remark, ...others] = reader.read(withCorrectionsApplied(`${last}\n${first}`).text);
  if (!remark || others.length) return { text: said, kept };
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
