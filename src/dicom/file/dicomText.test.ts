/*
 * Checks that names come out readable whatever character set their file declares. Each row gives
 * the declared set, the stored bytes and the expected text; the bytes go into a small file, which
 * is parsed and read back through `dicomText`. The rows cover true declarations, changes of set by
 * escape sequences, false or absent declarations, and texts that are cut or padded.
 */
import dicomParser from 'dicom-parser';
import { expect, test } from 'vitest';
import { dicomFile } from '../../../test/studies/file.ts';
import { dicomText } from './dicomText.ts';

/**
 * Each character stands for one byte, so rows may use codes up to 0xff only: a Cyrillic "П"
 * (0x41f) would wrap to 0x1f.
 */
const bytesOf = (text: string) => Uint8Array.from(text, (character) => character.charCodeAt(0));

// The declared set wins when it reads naturally: `\xce\xbd` is "ЮН" under ISO_IR 144, though it is
// valid UTF-8 too. With nothing declared, `\xcf\xe0…` gives unread marks as UTF-8, and
// windows-1251 is the next one tried.
test.each<[declared: string | undefined, stored: string, shown: string]>([
  [undefined, '\xd0\x9f\xd0\xb0\xd1\x86\xd0\xb8\xd0\xb5\xd0\xbd\xd1\x82', 'Пациент'],
  ['ISO_IR 192', '\xd0\x9f\xd0\xb0\xd1\x86\xd0\xb8\xd0\xb5\xd0\xbd\xd1\x82', 'Пациент'],
  ['ISO_IR 144', '\xbf\xd0\xe6\xd8\xd5\xdd\xe2', 'Пациент'],
  ['\\ISO 2022 IR 144', '\x1b-L\xbf\xd0\xe6\xd8\xd5\xdd\xe2', 'Пациент'],
  ['ISO 2022 IR 6\\ISO 2022 IR 144', '\x1b-L\xbf\xd0\xe6^\x1b-L\xd8\xd5', 'Пац^ие'],
  ['ISO_IR 100', 'M\xfcller \x80', 'Müller €'],
  ['ISO_IR 101', '\xa3\xf3d\xbc', 'Łódź'],
  ['ISO_IR 126', '\xc3\xe9\xfe\xf1\xe3\xef\xf2', 'Γιώργος'],
  ['ISO_IR 148', '\xddnc\xfe', 'İncş'],
  ['GB18030', '\xcd\xf5^\xd0\xa1\xb6\xab', '王^小东'],
  ['GBK', '\xcd\xf5^\xd0\xa1\xb6\xab', '王^小东'],
  ['\\ISO 2022 IR 101', '\x1b-B\xa3\xf3d\xbc', 'Łódź'],
  ['\\ISO 2022 IR 126', '\xd0\x9f\xd0\xb0\xd1\x86', 'Пац'],
  ['ISO_IR 138', '\xf9\xec\xe5\xed', 'שלום'],
  ['\\ISO 2022 IR 87', 'Yamada=\x1b$B;3ED\x1b(B^\x1b$BB@O:\x1b(B', 'Yamada=山田^太郎'],
  [
    'ISO 2022 IR 13\\ISO 2022 IR 87',
    '\xd4\xcf\xc0\xde^\xc0\xdb\xb3=\x1b$B;3ED\x1b(J^\x1b$BB@O:\x1b(J',
    'ﾔﾏﾀﾞ^ﾀﾛｳ=山田^太郎',
  ],
  ['ISO 2022 IR 100\\ISO 2022 IR 87', 'M\xfcller=\x1b$B;3ED\x1b(B', 'Müller=山田'],
  ['\\ISO 2022 IR 87', '\x1b$B;3ED!&B@O:\x1b(B', '山田・太郎'],
  ['\\ISO 2022 IR 149', 'Hong=\x1b$)C\xc8\xab^\x1b$)C\xb1\xe6\xb5\xbf', 'Hong=홍^길동'],
  ['ISO 2022 IR 87', '\x1b$B\xff', '\ufffd'],
  ['ISO 2022 IR 100\\ISO 2022 IR 144', 'M\xfcller=\x1b-L\xbc\xee\xdb\xdb\xd5\xe0', 'Müller=Мюллер'],
  // Not what was declared.
  ['ISO_IR 100', '\xd0\x9f\xd0\xb0\xd1\x86\xd0\xb8\xd0\xb5\xd0\xbd\xd1\x82', 'Пациент'],
  ['ISO_IR 144', '\xd0\x9f\xd0\xb0\xd1\x86\xd0\xb8\xd0\xb5\xd0\xbd\xd1\x82', 'Пациент'],
  [undefined, '\xcf\xe0\xf6\xe8\xe5\xed\xf2', 'Пациент'],
  ['ISO_IR 100', '\xcf\xe0\xf6\xe8\xe5\xed\xf2', 'Пациент'],
  ['ISO_IR 144', '\xcf\xe0\xf6\xe8\xe5\xed\xf2', 'Пациент'],
  ['ISO_IR 192', '\xbf\xd0\xe6\xd8\xd5\xdd\xe2', 'Пациент'],
  [undefined, 'M\xfcller', 'Müller'],
  // Cut off in the middle of a letter.
  ['ISO_IR 192', '\xd0\x9f\xd0\xb0\xd1\x86\xd0', 'Пац\ufffd'],
  ['ISO_IR 144', '\xce\xbd', 'ЮН'],
  ['ISO_IR 100', 'IRM \xe0 gauche, 3\xd75', 'IRM à gauche, 3×5'],
  [undefined, ' ABC\0  ', 'ABC'],
  [undefined, '    ', ''],
])('%s: %j reads %s', (declared, stored, shown) => {
  const ds = dicomParser.parseDicom(
    dicomFile({ SpecificCharacterSet: declared, PatientName: { vr: 'PN', value: bytesOf(stored) }, PatientID: null }),
  );
  expect(dicomText(ds, 'x00100010')).toBe(shown);
  // One element has no value and the other was never written; both must read as empty text.
  expect(dicomText(ds, 'x00100020') + dicomText(ds, 'x00100030')).toBe('');
});
