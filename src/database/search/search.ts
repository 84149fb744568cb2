import { provide } from '../../kit/registry.ts';
import { PatientSearch } from './patientSearch.ts';
import { SmartSearch } from './smartSearch.ts';

/** What the list of studies and the PACS window look for studies with. */
export function startSearch(): void {
  provide('PatientSearch', PatientSearch);
  provide('SmartSearch', SmartSearch);
}
