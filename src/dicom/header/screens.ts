/** Images and documents that may spell out the patient's name in their pixels, where no element shows it. */
import { isSecondaryCapture } from './imageTypes.ts';

/** Reports, documents, presentation states, waveforms and radiotherapy objects. */
const DOCUMENT_CLASS = /^1\.2\.840\.10008\.5\.1\.4\.1\.1\.((88|104|11|481)\.\d+|9\.\d\.\d)$/;
const DOCUMENT_MODALITIES = ['SR', 'DOC', 'KO', 'PR', 'RTDOSE', 'RTPLAN', 'RTSTRUCT'];
const SCREEN_TYPE = /SCREEN|DOSE|\bPROT\b/;
const SCREEN_NAME = /DOSE REPORT|DOSE INFO|PATIENT PROTOCOL|SCREENSHOT|SCREEN ?SAVE/;
/** Ultrasound in any of its classes, multi-frame and retired ones included. */
const ULTRASOUND_CLASS = /^1\.2\.840\.10008\.5\.1\.4\.1\.1\.[36](\.\d)?$/;
/** Devices that print the patient's name beside the picture: ultrasound, endoscopy, bone density; film and what has no device. */
const PRINTING_MODALITIES = ['US', 'IVUS', 'EC', 'CD', 'DD', 'BDUS', 'ES', 'BMD', 'HC', 'OT', 'SC'];
/** Its frames have their places in a sequence. */
const ENHANCED_COLOUR = '1.2.840.10008.5.1.4.1.1.4.3';
/** Made by a program, and not from paper, a film or a screen. */
const SYNTHETIC = 'SYN';

/** `read` gives an element's plain text. */
export function isScreenOrDocument(read: (tag: string) => string): boolean {
  const capitals = (tag: string) => read(tag).toUpperCase();
  const [burnedIn, sopClass, modality] = [capitals('x00280301'), capitals('x00080016'), capitals('x00080060')];
  if (burnedIn === 'YES' || DOCUMENT_CLASS.test(sopClass) || DOCUMENT_MODALITIES.includes(modality)) return true;
  const names = `${capitals('x0008103e')} ${capitals('x00181030')}`;
  if (SCREEN_TYPE.test(capitals('x00080008')) || SCREEN_NAME.test(names)) return true;
  if (burnedIn === 'NO') return false;
  if (PRINTING_MODALITIES.includes(modality) || ULTRASOUND_CLASS.test(sopClass) || isSecondaryCapture(sopClass))
    return true;
  // Scanners measure in grey. What is coloured, or was converted, and lies nowhere in the patient shows a screen, a film or
  // paper.
  const isPlaced = read('x00200032') !== '' || sopClass === ENHANCED_COLOUR;
  return !isPlaced && (/^(RGB|YBR)/.test(capitals('x00280004')) || !['', SYNTHETIC].includes(capitals('x00080064')));
}
