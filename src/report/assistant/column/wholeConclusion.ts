/** The conclusion that the assistant offers: every finding of the description is in it, the gravest first. */
import type { KbRegion } from '../../../base/records/knowledgeBase.ts';
import type { SectionKind } from '../../../base/records/report.ts';
import { impressionDraft } from '../../drafting/aiKb.ts';
import { textOf } from '../../editor/markup.ts';
import { saidBesideResults } from '../../editor/results.ts';
import { templateTextOf } from '../../editor/sections.ts';
import { shownReport, shownTemplate } from '../../editor/state.ts';
import { distinct, sentencesOf } from '../../language/forms.ts';
import { normalize } from '../../language/numbers.ts';
import { saysNormal, tellsOfFinding } from '../../placing/normal.ts';
import { wordsOf } from '../../placing/words.ts';
import { concluded } from '../conclusion.ts';
import { gravityOf } from '../gravity.ts';
import { namesSaid } from '../naming.ts';
import type { Finding } from './liveDraft.ts';

interface Concluded {
  text: string;
  rec: string;
}

/** «Свободная жидкость в малом тазу» is a finding where the knowledge base has a card for it. */
const isFinding = ({ pathologies }: KbRegion, sentence: string): boolean =>
  tellsOfFinding(sentence) ||
  (!saysNormal(sentence) && pathologies.some((one) => namesSaid(one, normalize(sentence)).length > 0));

/** What the doctor has concluded on already is not told again. */
function earlierFindings(region: KbRegion): Concluded[] {
  const report = shownReport()!;
  const { sections, log } = report;
  // Of a program's result, what it found is concluded on, and not its numbers.
  const texts = saidBesideResults(report, shownTemplate()).said;
  // A remark may have stood there only until the next one told its section.
  const own = sections.findIndex(({ k, said }) => k === 'concl' && textOf(said));
  const concluded = Math.max(0, ...log.flatMap(({ sec, at }) => (sec === own ? at : [])));
  const known = sections.map((section) => ({ ...section, x: templateTextOf(section), own: false }));
  return sections.flatMap((section, i) => {
    if (section.k) return [];
    const said = texts[i]!;
    const told = log.filter(({ sec, at, ins, concl }) => sec === i && (concl || at <= concluded) && said.includes(ins));
    // The others were told without a card.
    const others = told.reduce((text, { ins }) => text.replace(ins, ''), said).trim();
    const worded = others && impressionDraft(known, { [i]: others }, [others]);
    const conclusions = worded ? [worded] : sentencesOf(others).filter((sentence) => isFinding(region, sentence));
    return [
      ...told.flatMap(({ at, concl }) => (concl && !concl.decided && at > concluded ? concl : [])),
      ...conclusions.map((text) => ({ text, rec: '' })),
    ];
  });
}

const writtenIn = (kind: SectionKind): string =>
  textOf(shownReport()!.sections.find(({ k }) => k === kind)?.said ?? '');

export function wholeConclusion(region: KbRegion, open: Finding | null): Concluded {
  const all = [...earlierFindings(region), ...(open ? [concluded(open.pathology, open.choices)] : [])].sort(
    (one, other) => gravityOf(other.text, other.rec) - gravityOf(one.text, one.rec),
  );
  const joined = (part: keyof Concluded) => distinct(all.flatMap((one) => sentencesOf(one[part])));
  const [told, advised] = [writtenIn('concl'), writtenIn('rec')];
  const rec = joined('rec').filter(
    (one, _, others) =>
      ![advised, ...others.filter(({ length }) => length > one.length)].some((other) =>
        wordsOf(one).every((word) => wordsOf(other).includes(word)),
      ),
  );
  const text = joined('text').filter((one) => !told.includes(one));
  return { text: text.join(' '), rec: rec.join(' ') };
}
