/** The tab that searches: its form, its results, and one patient's studies in their place. */
import { type IdentifiedStudy, type PatientKey, PatientSearch } from '../../database/search/patientSearch.ts';
import { button, el } from '../../kit/dom.ts';
import { Progress } from '../../kit/progress/progress.ts';
import { nodeName, pacsNodes } from '../shared/pacsNodes.ts';
import { type Remark, remarkLine, showRemark } from '../shared/parts.ts';
import { type FoundStudy, foundStudies, NEWEST_FIRST, type Sort, searchRemark } from './foundStudies.ts';
import { createResultList } from './resultList.ts';
import { retrievals } from './retrievals.ts';
import { createSearchForm, EVERY_NODE } from './searchForm.ts';
import { runPasses } from './searchPasses.ts';

/**
 * Replaced as a whole and not changed in place, so a reference kept in `PatientView.before`
 * remains a true picture of the earlier list.
 */
interface Results {
  studies: FoundStudy[];
  sort: Sort;
  remark: Remark;
}

/** What the list was like before it showed one patient's studies. */
interface PatientView {
  patient: PatientKey;
  before: Results;
  /**
   * The row the patient was opened from; it gets the focus again on the way back.
   */
  studyUid: string;
  scrollTop: number;
}

export interface SearchOwner {
  /** Gives the question whether the dialog has shown this tab all the time since. */
  stillShown(): () => boolean;
  close(): void;
}

const plain = (text: string): Remark => ({ text, tone: '' });

/**
 * One list shows either the results of the form or one patient's studies; `patientView` tells
 * which. Changes of contents go through `replaceList`, which gives the list a new number, and
 * answers that come later compare that number before they draw.
 */
export function createSearchTab(owner: SearchOwner) {
  let results: Results = { studies: [], sort: NEWEST_FIRST, remark: plain('') };
  let patientView: PatientView | null = null;
  /** Moves on whenever the list is replaced; answers and presses of an earlier list mean nothing. */
  let listNumber = 0;
  // True from the start of a search until the list is next replaced, be it by the answer or by
  // something else.
  let isSearching = false;

  const form = createSearchForm({ search: () => void search(), nodeChanged: clear });
  const status = remarkLine('pq-status');
  const identity = el('b', { id: 'pq-patient', className: 'no-i18n' });
  const backButton = button('Вернуться к списку', () => {
    // Read before `backToList`, which sets `patientView` to null. The button stands in the strip,
    // and that is hidden while there is no patient.
    const { studyUid } = patientView!;
    backToList();
    list.focusPatient(studyUid);
  });
  const note = el('small', { className: 'quiet' }, 'Все даты и типы исследований. Проверьте данные пациента.');
  const strip = el('div', { id: 'pq-strip', hidden: true }, backButton, el('div', {}, identity, note));
  const list = createResultList({
    // Called at the press; the function it returns is asked after the wait. It answers false once
    // the tab was left or the list replaced in between.
    pressed() {
      const [isShown, number] = [owner.stillShown(), listNumber];
      return () => isShown() && number === listNumber;
    },
    say(remark) {
      // Kept in `results` as well as shown, or the next `draw` would bring back the older remark.
      results = { ...results, remark };
      showRemark(status, remark.text, remark.tone);
    },
    close: owner.close,
    sortBy(sort) {
      results = { ...results, sort };
      draw();
    },
  });

  function draw(): void {
    form.element.hidden = patientView !== null;
    strip.hidden = !patientView;
    identity.textContent = patientView ? `${form.chosenNodeName()} · ${PatientSearch.label(patientView.patient)}` : '';
    showRemark(status, results.remark.text, results.remark.tone);
    const withNodes = form.chosenNode() === EVERY_NODE;
    // Without `showPatient` the rows show the name as plain text, so one patient's view cannot
    // open another from within.
    list.draw({ ...results, withNodes, showPatient: patientView ? undefined : showPatient });
  }

  // What `next` leaves out is emptied, except the sort, which carries over. Leaving out `view`
  // closes the patient's view, so a caller that wants to keep it must pass it again.
  function replaceList(next: Partial<Results>, view: PatientView | null = null): void {
    listNumber++;
    isSearching = false;
    patientView = view;
    results = { studies: [], sort: results.sort, remark: plain(''), ...next };
    draw();
  }

  function clear(): void {
    retrievals.errors.clear();
    replaceList({});
  }

  async function search(view: PatientView | null = null): Promise<void> {
    const plan = { ...form.plan(), patient: view?.patient };
    // For a patient's view the errors stay, because the rows of the list behind it will be shown
    // again.
    if (!view) retrievals.errors.clear();
    if (!plan.nodeIds.length)
      return replaceList({ remark: plain('Сначала добавьте узел PACS на вкладке «Узлы PACS»') });
    replaceList({ remark: plain('Ищу…'), ...(view && { sort: NEWEST_FIRST }) }, view);
    // Has to come after `replaceList`, which sets it to false. The number below is likewise taken
    // only once the list has its new one.
    isSearching = true;
    const number = listNumber;
    // The check lets `runPasses` stop before its next pass when another list has taken over.
    const passes = runPasses(plan, api.pacs.find, () => number === listNumber);
    Progress.track('pacs-find', 'Поиск в PACS', passes);
    const outcome = await passes;
    // A late answer is dropped here without touching `isSearching`, which by now belongs to the
    // newer list.
    if (number !== listNumber) return;
    const studies = foundStudies(outcome, plan);
    replaceList({ studies, remark: searchRemark(outcome, plan, studies.length, nodeName) }, view);
  }

  function backToList(): void {
    if (!patientView) return;
    const { before, scrollTop } = patientView;
    replaceList(before);
    // Set after the rows are drawn again, as an emptied list could not hold the position.
    list.element.scrollTop = scrollTop;
  }

  function showPatient(study: IdentifiedStudy & { studyUid: string }): void {
    const patient = PatientSearch.key(study);
    if (!patient) return;
    // Returns to the ordinary list first, so that `before` never holds another patient's studies.
    // If a search was still running there, it is cleared, or the way back would lead to a lasting
    // «Ищу…».
    backToList();
    if (isSearching) clear();
    // The arguments are read before `search` replaces the list, so `before` and the scroll
    // position are those of the old one. `search` draws the strip before its first wait, which
    // makes the button ready for the focus below.
    void search({ patient, before: results, studyUid: study.studyUid, scrollTop: list.element.scrollTop });
    backButton.focus();
  }

  const summary = el('div', { id: 'pq-summary' }, status, list.sortBar);
  return {
    element: el('div', { id: 'pacs-find' }, form.element, strip, summary, list.element),
    firstField: form.name,
    chooseNode: form.chooseNode,
    showPatient,
    /** After the list of nodes was read again. The database may have changed too. */
    nodesLoaded(): void {
      const nodes = pacsNodes();
      const isOrphan = ({ node }: FoundStudy) => !nodes.some(({ id }) => id === node);
      // `offerNodes` also refills the select, so it must stand first, where it runs in any case. A
      // result whose node is gone empties the list, since its study could not be fetched from
      // there.
      if (!form.offerNodes(nodes) || results.studies.some(isOrphan)) clear();
      else draw();
    },
    dialogClosed(): void {
      // Going back also ends a patient's search that is under way, since the list gets a new
      // number. A finished ordinary list stays for the next opening.
      if (patientView) backToList();
      else if (isSearching) clear();
    },
  };
}
