/** The attributes that queries name. */
export const KEY = {
  characterSet: 'x00080005',
  studyDate: 'x00080020',
  studyTime: 'x00080030',
  accession: 'x00080050',
  level: 'x00080052',
  modality: 'x00080060',
  modalitiesInStudy: 'x00080061',
  sopClassesInStudy: 'x00080062',
  studyDescription: 'x00081030',
  seriesDescription: 'x0008103e',
  patientName: 'x00100010',
  patientId: 'x00100020',
  issuer: 'x00100021',
  issuerQualifiers: 'x00100024',
  birth: 'x00100030',
  sex: 'x00100040',
  studyUid: 'x0020000d',
  seriesUid: 'x0020000e',
  seriesNumber: 'x00200011',
  seriesInStudy: 'x00201206',
  imagesInStudy: 'x00201208',
  imagesInSeries: 'x00201209',
  universalId: 'x00400032',
} as const;

/**
 * The names are those of `KEY`, so `byTag` has a tag for each. A name left out isn't asked for at
 * all, while an empty one is sent: `{ level: 'STUDY', sex: '' }` becomes `{ x00080052: 'STUDY',
 * x00100040: '' }`.
 */
export type Keys = Partial<Record<keyof typeof KEY, string>>;

/** An empty value asks for the attribute without matching on it. */
export const byTag = (keys: Keys): Record<string, string> =>
  Object.fromEntries(Object.entries(keys).map(([name, value]) => [KEY[name as keyof Keys], value]));
