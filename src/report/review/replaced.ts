/** What the doctor says later takes the place of a norm that can't stand beside it. */
import type { KeptDraft } from '../../base/records/drafts.ts';
import type { SectionHeading } from '../../base/records/report.ts';
import { tidyText } from '../editor/markup.ts';
import { contradiction, overrules, statesFinding } from '../language/denials/contradiction.ts';
import { saysNormal } from '../language/denials/ordinary.ts';
import { dPlain, sentencesOf } from '../language/forms.ts';
import { conclusionAt } from './keptDraft.ts';

const without = (text: string, sentence: string): string =>
  tidyText(text.replace(sentence, '').replace(/\n\s*\n/g, '\n'));

/** Of two conclusions the later holds where it denies the earlier one, or says all of it. */
const settles = (later: string, earlier: string): boolean =>
  (saysNormal(earlier) && statesFinding(later)) || ` ${dPlain(later)} `.includes(` ${dPlain(earlier)} `);

/** `earlier` holds what the doctor had said in each section before the draft was made or extended. */
export function replaceContradicted(
  draft: KeptDraft,
  sections: readonly SectionHeading[],
  earlier: Record<number, string>,
): void {
  const conclusion = conclusionAt(sections);
  const added = sections.flatMap(({ t }, at) => {
    const old = sentencesOf(earlier[at] ?? '');
    return sentencesOf(draft.secs[at] ?? '')
      .filter((text) => !old.includes(text))
      .map((text) => ({ t, text, at }));
  });
  const replace = (at: number, was: string, now: string) => {
    draft.secs[at] = without(draft.secs[at]!, was);
    const base = draft.base?.[at];
    if (base) draft.base![at] = { ...base, x: without(base.x, was) };
    draft.replaced.push({ was, now });
  };
  for (const [at, { t }] of sections.entries())
    for (const was of sentencesOf(earlier[at] ?? '')) {
      const here = added.filter((one) => one.at === at);
      const settling = at === conclusion ? here.find(({ text }) => settles(text, was)) : undefined;
      const denying =
        here.find((one) => overrules(one, { t, text: was })) ??
        (at === conclusion && added.find((one) => contradiction(one, { t, k: 'concl', text: was }) === 'sure'));
      if (settling) replace(at, was, settling.text);
      else if (denying && saysNormal(was) && denying.at === at) replace(at, was, denying.text);
      // A finding may be another one than what was denied, so it waits for the doctor.
      else if (denying && !draft.attention.includes(was)) draft.attention.push(was);
    }
}
