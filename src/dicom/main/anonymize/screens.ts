/** Files whose pixels or content may spell out the patient's name, where no element shows it. */
import { isSecondaryCapture } from '../../header/imageTypes.ts';
import { findValue, type Node, plainText } from './elementTree.ts';

/** Reports, documents, presentation states, waveforms and radiotherapy objects. */
const DOCUMENT_CLASS = /^1\.2\.840\.10008\.5\.1\.4\.1\.1\.((88|104|11|481)\.\d+|9\.\d\.\d)$/;
const DOCUMENT_MODALITIES = ['SR', 'DOC', 'KO', 'PR', 'RTDOSE', 'RTPLAN', 'RTSTRUCT'];
const SCREEN_TYPE = /SCREEN|DOSE|\bPROT\b/;
const SCREEN_NAME = /DOSE REPORT|DOSE INFO|PATIENT PROTOCOL|SCREENSHOT|SCREEN ?SAVE/;

export function screenReason(nodes: Node[]): boolean {
  const read = (tag: string) => plainText(findValue(nodes, tag)).toUpperCase();
  const [burnedIn, sopClass, modality] = [read('x00280301'), read('x00080016'), read('x00080060')];
  if (burnedIn === 'YES' || DOCUMENT_CLASS.test(sopClass) || DOCUMENT_MODALITIES.includes(modality)) return true;
  if (SCREEN_TYPE.test(read('x00080008')) || SCREEN_NAME.test(`${read('x0008103e')} ${read('x00181030')}`)) return true;
  return (isSecondaryCapture(sopClass) || modality === 'OT' || modality === 'SC') && burnedIn !== 'NO';
}
