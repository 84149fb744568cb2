/** The menu of a study: the programs to open it in, and after a right click everything that can be done with it. */

import { runCommand } from '../../kit/commands/commands.ts';
import { iconPath } from '../../kit/look/icons.ts';
import { commandEntries } from '../../kit/menu/commandEntries.ts';
import { type MenuPoint, openMenu } from '../../kit/menu/dropdown.ts';
import type { MenuEntry } from '../../kit/menu/menuItems.ts';
import { use } from '../../kit/registry.ts';
import type { ListedStudy } from '../list/listedStudy.ts';
import { startPatientSearch } from '../savedSearches/patientView.ts';
import { key, PatientSearch } from '../search/patientSearch.ts';
import { openIn } from './openStudy.ts';
import { StudyPrograms } from './studyPrograms.ts';

/** These act on the selected study and on those that were picked with it, as the toolbar does. */
const ACTIONS = ['compare', 'burn', 'export', 'anonymous', 'tags', 'reveal', 'delete'];

const programEntries = ({ mods }: ListedStudy): MenuEntry[] => [
  { header: 'Открыть в' },
  ...StudyPrograms.offered(mods).map((row): MenuEntry => {
    if ('group' in row) return { header: row.group };
    // The prefix keeps program ids apart from command ids in the one menu; `programMenu` cuts it
    // off again, so `open:tic` opens the study in `tic`.
    return { id: `open:${row.id}`, name: row.name, img: StudyPrograms.icon(row), detail: row.sub, beta: row.beta };
  }),
];

function patientEntries(study: ListedStudy): MenuEntry[] {
  // A study without a key still gets both entries, but disabled. For PACS this reason goes before
  // that of a missing node, since adding a node would not help there.
  const isKnown = key(study) !== null;
  const why = PatientSearch.unavailable;
  return [
    { id: 'patient', name: 'Исследования пациента', img: iconPath('database'), disabled: !isKnown, why },
    {
      id: 'pacs',
      name: 'Найти исследования пациента в PACS',
      img: iconPath('pacs'),
      disabled: !isKnown || !use('Pacs')?.nodes().length,
      why: isKnown ? 'Сначала добавьте узел PACS на вкладке «Узлы PACS»' : why,
    },
  ];
}

/**
 * Does nothing for a study that is still arriving. The plain menu holds only the programs; with
 * actions, the patient's entries go above them and the commands below a separator.
 */
export function programMenu(study: ListedStudy, anchor: HTMLElement | MenuPoint, withActions = false): void {
  if (study.live) return;
  const entries = programEntries(study);
  if (withActions) entries.unshift(...patientEntries(study));
  if (withActions) entries.push('-', ...commandEntries(ACTIONS));
  openMenu(anchor, entries, (id) => {
    const patient = key(study);
    // The order matters: what is neither a program, `pacs` nor `patient` is taken for a command,
    // so a new entry of another kind needs its branch before `runCommand`. That call gets only the
    // id, not `study`.
    if (id.startsWith('open:')) void openIn(study, id.slice('open:'.length));
    else if (id === 'pacs') use('Pacs')?.findPatient(study);
    else if (id !== 'patient') runCommand(id);
    else if (patient) startPatientSearch(study, patient);
  });
}
