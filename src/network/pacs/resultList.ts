/** The found studies in their order, and the way from a row into a viewer. */
import { Database } from '../../database/database.ts';
import { el } from '../../kit/dom.ts';
import { showStatus } from '../../kit/status/status.ts';
import { choice, markChosen, type Remark } from '../shared/parts.ts';
import { copyRemark, type FoundStudy, type Sort, sorted } from './foundStudies.ts';
import { type ResultRow, resultRow } from './resultRow.ts';
import { fetchStudy, forgetFolder, loadedOf, retrievalEvents, retrievals } from './retrievals.ts';

const NOT_OPENED = 'Не удалось открыть исследование';
const SORTS: [key: Sort['key'], name: string][] = [
  ['time', 'Время'],
  ['patient', 'Пациент'],
  ['patientId', 'ID'],
  ['desc', 'Описание'],
];

export interface ListOwner {
  /** Gives the question whether the doctor is still where the button was pressed. */
  pressed(): () => boolean;
  say(remark: Remark): void;
  close(): void;
  sortBy(sort: Sort): void;
}

export interface Listing {
  studies: readonly FoundStudy[];
  sort: Sort;
  withNodes: boolean;
  showPatient?(study: FoundStudy): void;
}

/**
 * A snapshot by study UID; it does not follow the database and has to be taken anew after changes.
 */
const storedStudies = () => new Map(Database.all().map((study) => [study.studyUid, study]));

export function createResultList(owner: ListOwner) {
  const element = el('div', { id: 'pq-results', className: 'net-list' });
  const sortButtons = el('fieldset', { className: 'fchips' });
  const sortBar = el('div', { id: 'pq-sort', hidden: true }, 'Сортировка: ', sortButtons);
  let rows = new Map<string, ResultRow>();
  let stored = storedStudies();

  // `null` means that the call failed, an empty list that the folder has no images left. An empty
  // folder is forgotten even if the doctor has moved on; everything visible waits for `isCurrent`.
  async function openFolder(folder: string, isCurrent: () => boolean): Promise<void> {
    const files = await api.net.openStudy(folder).catch(() => null);
    if (files?.length === 0) forgetFolder(folder);
    if (!isCurrent()) return;
    if (!files?.length) {
      const text = files ? 'Снимков этого исследования больше нет на компьютере, загрузите его снова' : NOT_OPENED;
      return owner.say({ text, tone: 'error' });
    }
    // The dialog is gone from here on, so a failing viewer is reported through showStatus and not
    // through the owner.
    owner.close();
    if (!(await api.viewer.open(files).catch(() => false))) showStatus(NOT_OPENED);
  }

  // Takes the shortest way to the images: stop a running fetch, open what was already fetched,
  // open a whole copy from the database, and only then fetch.
  async function press(study: FoundStudy): Promise<void> {
    if (retrievals.pending.has(study.studyUid)) {
      await api.pacs.stop(study.studyUid);
      return;
    }
    // Asked before the fetch starts, since it has to describe the moment of the press.
    const isCurrent = owner.pressed();
    const loaded = loadedOf(study);
    if (loaded) return openFolder(loaded.folder, isCurrent);
    // Looked up afresh, because `stored` is only as new as the last drawing or retrieval event.
    const copy = storedStudies().get(study.studyUid);
    if (copy && copyRemark(study, copy).isWhole) {
      owner.close();
      return Database.open(copy);
    }
    const folder = await fetchStudy(study);
    // The fetch may take long; a doctor who has left in the meantime gets no viewer opened over
    // other work.
    if (folder && isCurrent()) await openFolder(folder, isCurrent);
  }

  function drawSortBar({ key, dir }: Sort): void {
    // Replacing the buttons drops the focus, so it is noted first and given to the new button of
    // the current key.
    const hadFocus = sortButtons.contains(document.activeElement);
    const buttons = SORTS.map(([other, name]) => {
      // Time starts with the newest, the others from the beginning of the alphabet; pressing the
      // current key turns it round. From time at -1, a press on time gives 1, and a press on
      // patient gives patient at 1.
      const firstDir = other === 'time' ? -1 : 1;
      const one = choice(other, name, () =>
        owner.sortBy({ key: other, dir: other === key ? (-dir as 1 | -1) : firstDir }),
      );
      if (other === key) one.append(dir < 0 ? ' ↓' : ' ↑');
      return one;
    });
    sortButtons.replaceChildren(...buttons);
    markChosen(sortButtons, key);
    if (hadFocus) buttons.find(({ value }) => value === key)?.focus();
  }

  // Subscribed once per list, not once per drawing; the row is looked up when the event comes, and
  // a study not shown is passed over.
  retrievalEvents.on('progress', (studyUid) => rows.get(studyUid)?.drawProgress());
  retrievalEvents.on('changed', (studyUid) => {
    // Has to come before drawState, as the row asks for its copy through `stored`.
    stored = storedStudies();
    rows.get(studyUid)?.drawState();
  });

  return {
    element,
    sortBar,
    draw({ studies, sort, withNodes, showPatient }: Listing): void {
      stored = storedStudies();
      const rowOf = (study: FoundStudy) =>
        resultRow(study, {
          // A function and not a value, so a row drawn earlier sees the copy that arrived later.
          copy: () => stored.get(study.studyUid),
          withNodes,
          showPatient: showPatient && (() => showPatient(study)),
          press: () => void press(study),
        });
      // A Map keeps the order of insertion, so it serves both as the sorted list and as the lookup
      // for events.
      rows = new Map(sorted(studies, sort).map((study) => [study.studyUid, rowOf(study)]));
      element.replaceChildren(...[...rows.values()].map((row) => row.element));
      sortBar.hidden = studies.length < 2;
      drawSortBar(sort);
    },
    focusPatient(studyUid: string): void {
      rows.get(studyUid)?.element.querySelector<HTMLElement>('.link')?.focus({ preventScroll: true });
    },
  };
}
