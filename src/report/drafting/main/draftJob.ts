// no-i18n-file: parts of the request to the model
/** One draft: the way to it, what the model would be sent, and how its answer or the local rules become the draft. */
import type { AssembledDraft, DraftExtras } from '../../../base/records/drafts.ts';
import type { KnowledgeBase } from '../../../base/records/knowledgeBase.ts';
import { inSlices, yieldToPage } from '../../../base/yielding.ts';
import { regionOf } from '../../assistant/lookups.ts';
import { asWritten } from '../../language/spelling.ts';
import { applyingCorrections, withCorrectionsApplied } from '../../placing/appliedCorrections.ts';
import { assemble } from '../local/assemble.ts';
import { phraseMessages } from '../local/phraseEdits.ts';
import { fromSections, planning } from '../local/plan.ts';
import type { DraftSubject, Messages } from '../messages.ts';
import { find, hasAddress, hasRecordLabel } from '../personalData.ts';
import { checkPieces } from '../pieces/checkPieces.ts';
import { onlyNamesStudy, studyWords } from '../pieces/idleWords.ts';
import { pieceMessages } from '../pieces/pieceMessages.ts';
import { applyCalculation, isSizeEdit } from '../spleen/spleenIndex.ts';
import { draftSpeech, THIRD_TRANSCRIPT } from '../spokenOrders.ts';
import { checkDraft } from '../templateFit/checkDraft.ts';
import { draftMessages } from '../templateFit/draftMessages.ts';
import { stdFor } from '../templateFit/stdFor.ts';
import { reviewing } from '../warnings/draftWarn.ts';
import { misplaced } from '../warnings/misplaced.ts';
import type { Dictation } from './dictation.ts';
import type { CheckedRequest } from './readRequest.ts';
import { cutFinding, loneWords, unknownWords } from './unknownWords.ts';

/** Characters of both messages together, and of the dictation with its other transcripts. */
const MAX_REQUEST = 25_500;
const MAX_TRANSCRIPTS = 16_500;

/**
 * "pieces": the model cuts the dictation up, for a template without ready text. "template": it fits the findings
 * into the ready text. "phrases": it mends the spelling of phrases that are placed already.
 */
type Way = 'pieces' | 'template' | 'phrases';

export interface DraftJob {
  way: Way;
  title: string;
  /** What would go to the model, whether it holds personal data, and whether it must stay on this computer. */
  outgoing(): Promise<{ messages: Messages; personal: boolean; localOnly: boolean }>;
  local(): Promise<AssembledDraft>;
  /** Falls back on the local rules when nothing of the answer passes the checks. */
  fromAnswer(raw: string): Promise<AssembledDraft>;
}

function alternatesToSend({ text, variants, unsafe, conflicts }: Dictation): string | undefined {
  if (unsafe || conflicts.voiceConflicts) return undefined;
  let room = MAX_TRANSCRIPTS - text.length;
  const kept = variants
    .map((variant) => withCorrectionsApplied(variant.slice(0, 2 * text.length + 200).trim()).text)
    .filter(({ length }) => {
      room -= length;
      return room > 0;
    });
  return kept.join(`\n\n${THIRD_TRANSCRIPT}\n`) || undefined;
}

const lengthOf = ([system, user]: Messages): number => system.content.length + user.content.length;

/** Null for malformed or oversized section inputs. */
export async function createDraftJob(
  request: CheckedRequest,
  dictation: Dictation,
  kb: KnowledgeBase,
  alwaysPhrases: boolean,
): Promise<DraftJob | null> {
  const { sections, tpl } = request;
  // Each of these steps takes tens of milliseconds at first; other windows are answered between.
  await yieldToPage();
  const { text: said, fixed } = await inSlices(applyingCorrections(dictation.text));
  await yieldToPage();
  // The plan answers what is asked, once it has read the remarks.
  const clinical = asWritten(draftSpeech(said, false).text, sections);
  await yieldToPage();
  const planned = request.fromSections
    ? fromSections(sections, request.sectionInputs)
    : await inSlices(planning(sections, clinical));
  if (!planned) return null;
  await yieldToPage();

  const hasReadyText = sections.some(({ x, own }) => !own && x.trim());
  const way = request.fromSections || alwaysPhrases ? 'phrases' : hasReadyText ? 'template' : 'pieces';
  const title = way === 'phrases' ? 'Редактирование диктовки' : request.title.slice(0, 100) || 'Описание';
  const region = regionOf(kb, request.group, tpl);
  const std = way === 'template' ? stdFor(region, tpl, said) : [];
  const alt = way === 'phrases' ? undefined : alternatesToSend(dictation);
  const ext: DraftExtras = { std, check: region?.check ?? null, tpl, ...(alt && { alt }) };
  const subject: DraftSubject = {
    tplName: tpl || title,
    modality: request.modality === 'CT' ? 'КТ' : 'МРТ',
    group: `${request.group} · ${tpl}`,
    sections,
    said,
  };
  // Also a local draft tells what was cut, since a medical word may have been taken for a name.
  const removed = request.fromSections || dictation.removed.length === 0 ? {} : { removed: dictation.removed };

  function messagesWith(alt?: string): Messages {
    if (way === 'phrases') return phraseMessages(planned!);
    return way === 'template' ? draftMessages({ ...subject, alt }, std) : pieceMessages({ ...subject, alt });
  }

  async function mayNamePatient(content: string): Promise<boolean> {
    const { unsure, spoken, text, removed } = dictation;
    if (unsure || hasRecordLabel(spoken) || hasAddress(spoken)) return true;
    for (const sent of [content, title]) {
      await yieldToPage();
      if (find(sent, request.patient).length > 0) return true;
    }
    await yieldToPage();
    if (loneWords(text).length > 0) return true;
    await yieldToPage();
    return (await unknownWords(`${title}\n${content}`)).length > 0 || (await cutFinding(removed));
  }

  async function assembled(raw: string | null): Promise<AssembledDraft> {
    await yieldToPage();
    const lines = { ...assemble(sections, planned!, raw, request.fromSections), ext };
    const study = studyWords(subject.group, sections);
    if (planned!.items.length > 0) lines.unclear = lines.unclear.filter((phrase) => !onlyNamesStudy(phrase, study));
    const draft = request.fromSections ? lines : applyCalculation(lines, sections, said, ext);
    await yieldToPage();
    const review = await inSlices(reviewing(sections, draft.secs, draft.unclear, said, [], draft.ext));
    review.fixed.unshift(...fixed, ...planned!.fixed);
    return { ...draft, ...review, ...removed, ...dictation.conflicts, ...(!draft.edited && { local: true }) };
  }

  return {
    way,
    title,
    local: () => assembled(null),

    async outgoing() {
      // What another recogniser misheard is no reason to keep the dictation here.
      const usable = alt && (await unknownWords(alt)).length === 0 ? alt : undefined;
      const full = messagesWith(usable);
      // The other transcripts only confirm the dictation, so they give way before the request is given up.
      const messages = usable && lengthOf(full) > MAX_REQUEST ? messagesWith() : full;
      const personal = await mayNamePatient(messages[1].content);
      const onlyCalculation = !request.fromSections && (!clinical || isSizeEdit(clinical));
      const nothingToEdit = way === 'phrases' && planned.items.length === 0;
      const localOnly = personal || onlyCalculation || nothingToEdit || lengthOf(messages) > MAX_REQUEST;
      return { messages, personal, localOnly };
    },

    async fromAnswer(raw) {
      if (way === 'phrases') return assembled(raw);
      const draft = way === 'pieces' ? checkPieces(raw, subject, ext) : checkDraft(raw, sections, said, ext);
      if (!draft || Object.keys(draft.secs).length === 0) return assembled(null);
      const doubts = [...(draft.doubts ?? []), ...misplaced(sections, draft.secs)];
      const corrections = [...fixed, ...(draft.fixed ?? [])];
      return {
        ext,
        ...draft,
        doubts,
        fixed: corrections,
        ...dictation.conflicts,
        removed: dictation.removed,
        checked: way === 'pieces',
      };
    },
  };
}
