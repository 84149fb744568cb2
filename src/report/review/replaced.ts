/** What the doctor says later takes the place of a norm that can't stand beside it. */
import type { KeptDraft } from '../../base/records/drafts.ts';
import type { SectionHeading } from '../../base/records/report.ts';
import { dPlain, sentencesOf } from '../language/forms.ts';
import { saysNormal } from '../placing/normal.ts';
import { deniesSame } from '../placing/words.ts';
import { conclusionAt, withoutSentence } from './keptDraft.ts';

/** `earlier` holds what the doctor had said in each section before the draft was made or extended. */
export function replaceContradicted(
  draft: KeptDraft,
  sections: readonly SectionHeading[],
  earlier: Record<number, string>,
): void {
  const addedIn = (at: number) => {
    const old = sentencesOf(earlier[at] ?? '');
    return sentencesOf(draft.secs[at] ?? '').filter((text) => !old.includes(text));
  };
  const conclusion = conclusionAt(sections);
  const found = sections.flatMap((_, at) => addedIn(at)).find((text) => !saysNormal(text));
  const replace = (at: number, was: string, now: string) => {
    draft.secs[at] = withoutSentence(draft.secs[at]!, was);
    const base = draft.base?.[at];
    if (base) draft.base![at] = { ...base, x: withoutSentence(base.x, was) };
    draft.replaced.push({ was, now });
  };
  for (const at of sections.keys())
    for (const was of sentencesOf(earlier[at] ?? '')) {
      const says = ` ${dPlain(was)} `;
      const now =
        at === conclusion
          ? (addedIn(at).find((text) => ` ${dPlain(text)} `.includes(says)) ?? (saysNormal(was) ? found : undefined))
          : addedIn(at).find((text) => deniesSame(text, was));
      if (!now || !draft.secs[at]?.includes(was)) continue;
      if (at === conclusion || saysNormal(was)) replace(at, was, now);
      // A finding may be another one than what was denied, so it waits for the doctor.
      else if (!draft.attention.includes(was)) draft.attention.push(was);
    }
}
