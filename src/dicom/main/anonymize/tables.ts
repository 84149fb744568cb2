/** What de-identification does with which element: the basic confidentiality profile of DICOM PS3.15, adjusted. */

/** The elements of each group, as the reader spells tags. */
function tags(byGroup: Record<string, string>): ReadonlySet<string> {
  const all = Object.entries(byGroup).flatMap(([group, elements]) =>
    elements.split(/\s+/).map((element) => `x${group}${element}`.toLowerCase()),
  );
  return new Set(all);
}

/** They stay without a value: accession number, institution, referring physician, birth date, study ID. */
export const EMPTY = tags({ '0008': '0050 0080 0090', '0010': '0030', '0020': '0010' });

/** People, places, devices, comments, orders, references to other objects, icons and signatures. */
export const REMOVE = tags({
  '0008': `0014 0054 0055 0081 0082 0092 0094 0096 009C 009D 0201 1010 1040 1041 1048 1049 1050 1052 1060 1062 1070
    1072 1080 1084 1110 1111 1115 1120 1140 1250 2111 2112 3010 4000`,
  '0010': `1000 1001 1002 1005 1040 1050 1060 1080 1081 1090 2000 2110 2150 2152 2154 2160 2180 21A0 21B0 21C0 21D0
    21F0 4000`,
  '0018': '1000 1002 1004 1005 1007 1008 1009 1010 1011 1012 1014 4000 700A A001 A003',
  '0020': '0200 4000',
  '0028': '4000',
  '0032': '1030 1031 1032 1033 1040 1041 1050 1051 1055 1064 1066 1067 1070 4000',
  '0038': '0010 0050 0300 0400 0500 4000',
  '0040': `0006 0244 0245 0253 0275 0280 0310 1400 2008 2009 2010 2016 2017 2400 3001 A027 A073 A075 A078 A07A A07C
    A124 A352 A358 A730`,
  '0070': '0084 0086',
  '0088': '0140 0200',
  '0100': '0420',
  '0400': '0100 0402 0403 0404 0500 0550 0561',
  '3006': '0008',
  '300E': '0002 0004 0008',
  '4008': '4000',
  FFFA: 'FFFA',
});

/** Enhanced files wrap their references in these, which are invalid once the references are removed. */
export const AROUND_REFERENCES = tags({ '0008': '9092 9124 9154' });

/** Clinical trial, study requests, visit, results; and padding, which may hold whatever stood there before. */
export const DROP_GROUPS: ReadonlySet<number> = new Set([0x0012, 0x0032, 0x0038, 0x4008, 0xfffc]);

/** Name, ID, birth date, sex, age, size, weight. */
export const KEEP_0010 = tags({ '0010': '0010 0020 0030 0040 1010 1020 1030' });

/** The acquisition context, and what gives pixel values their unit. */
export const KEEP_0040 = tags({ '0040': '0555 08EA 9096 9210 9211 9212 9216 9224 9225 A040 A043 A168 A30A' });

/** Where `privateFields.ts` reads b-values, velocities and other acquisition data. */
export const KEEP_PRIVATE: ReadonlySet<number> = new Set([0x0019, 0x0043, 0x0051, 0x0065, 0x2001, 0x2005]);

/** UIDs, whatever VR a file gives them. */
export const UID_TAGS = tags({
  '0002': '0002 0010 0012',
  '0004': '1510 1511 1512',
  '0008': '0016 0018 001A 0058 0062 010C 0117 1150 1155 1195',
  '0020': '000D 000E 0052 9161 9164',
  '0040': 'A171',
  '0062': '0021',
  '0064': '0003',
  '3006': '0024 00C2',
});

/** They name a kind of thing, not a thing. */
export const CLASS_UIDS = tags({
  '0002': '0002 0010 0012',
  '0004': '1510 1512',
  '0008': '0016 001A 001B 0062 010C 0117 1150',
  '0040': '0554',
});

/** Free text; and addresses, in which UIDs stand. */
export const TEXT_VR: ReadonlySet<string> = new Set(['LO', 'SH', 'ST', 'LT', 'UT', 'UC', 'UR']);

/** Measured numbers, in which an ID could only stand by chance. */
export const NUMBER_VR: ReadonlySet<string> = new Set('AT DS FD FL OD OF SL SS SV UL US UV'.split(' '));

/** The group's length, who sent the file to whom, and private information. */
export const META_REMOVE = tags({ '0002': '0000 0016 0017 0018 0026 0027 0028 0100 0102' });

export const STRICT_GROUPS: ReadonlySet<number> = new Set([0x0010, 0x0032, 0x0038, 0x0040]);
export const STRICT_KEEP_0010 = tags({ '0010': '0010 0020 0030 0040' });
export const STRICT_REMOVE = tags({
  '0008': '0012 0013 0014 002A 1110 1111 1115 1250 3010',
  '0018': '1012 1014 1200 1201 700C 700E',
  '0020': '0200 9161 9164',
});
export const STRICT_DATES = tags({ '0008': '0020 0021 0022 0023' });
