/** The conclusion that the assistant offers: every finding of the description is in it, the gravest first. */
import { impressionDraft } from '../../drafting/aiKb.ts';
import { textOf } from '../../editor/markup.ts';
import { templateTextOf } from '../../editor/sections.ts';
import { shownReport } from '../../editor/state.ts';
import { sentencesOf } from '../../language/forms.ts';
import { tellsOfFinding } from '../../placing/normal.ts';
import { conclusion } from '../conclusion.ts';
import { gravityOf } from '../gravity.ts';
import type { Finding } from './liveDraft.ts';

interface Concluded {
  text: string;
  rec: string;
}

/** What the doctor has concluded on already is not told again. */
function earlierFindings(): Concluded[] {
  const { sections, log } = shownReport()!;
  const own = sections.findIndex(({ k }) => k === 'concl');
  const concluded = Math.max(0, ...log.flatMap(({ sec, at }) => (sec === own ? at : [])));
  const known = sections.map((section) => ({ ...section, x: templateTextOf(section), own: false }));
  return sections.flatMap((section, i) => {
    if (section.k) return [];
    const said = textOf(section.said);
    const told = log.filter(({ sec, at, ins, concl }) => sec === i && (concl || at <= concluded) && said.includes(ins));
    // The others were told without a card.
    const others = told.reduce((text, { ins }) => text.replace(ins, ''), said).trim();
    const worded = others && impressionDraft(known, { [i]: others }, [others]);
    const texts = worded ? [worded] : sentencesOf(others).filter(tellsOfFinding);
    return [
      ...told.flatMap(({ at, concl }) => (concl && at > concluded ? concl : [])),
      ...texts.map((text) => ({ text, rec: '' })),
    ];
  });
}

export function wholeConclusion({ pathology, choices }: Finding): Concluded {
  const all = [...earlierFindings(), conclusion(pathology, choices)].sort(
    (one, other) => gravityOf(other.text) - gravityOf(one.text) || 0,
  );
  const joined = (part: keyof Concluded) => [...new Set(all.map((one) => one[part]).filter(Boolean))].join(' ');
  return { text: joined('text'), rec: joined('rec') };
}
