/*
 * Times the smart search over made-up studies, in this process and without a window. The list is
 * built and prepared once, outside the timing. Each round then types every sample text letter by
 * letter and gives the 95th percentile of the single searches, to be set against a fixed frame
 * time.
 */
import type { StudyListEntry } from '../src/base/records/studies.ts';
import { prepare, search } from '../src/database/search/smartSearch.ts';
import type { Measurement } from './measurement.ts';

const STUDIES = 20_000;
const FRAME_MS = 16;

const SURNAMES = 'Иванов Сергиев Кузнецов Шилов Яковлев Щукин Борисов Жуков Макаров Орлов'.split(' ');
const ENDINGS = ['', 'а', 'ский', 'ская', 'чук', 'енко', 'ян', 'идзе'];
const SYLLABLES = 'ба ве ги до ку ле ми но ра со ту'.split(' ');
const SERIES = ['T2 tra', 'T1 sag', 'DWI b1000', 'ADC', 'Localizer', 'T2 FLAIR', 'TOF 3D', 'T1 post'];
/** What a doctor may type: right, wrong layout, Latin, with errors, a date, a number, nothing that exists. */
const TYPED = ['сергиевагиба', 'bdfyjd', 'kuznetsov', 'сергеев', '12.03.1965', '12345', 'жжшшщщ', 'мрт шилова 1970'];

function study(i: number): StudyListEntry & { mods: string } {
  // The parts change at different paces, so that names vary: study 37 takes surname 7, ending 37
  // >> 4 = 2 and syllables 4 and 1, which gives Жуковскийкуве.
  const name = `${SURNAMES[i % 10]}${ENDINGS[(i >> 4) % 8]}${SYLLABLES[i % 11]}${SYLLABLES[(i >> 5) % 11]}`;
  // Months stay within 1 to 12 and days within 1 to 28, so each birth date exists: study 37 gets
  // 19300101 + 370000 + 100 + 9 = 19670210.
  return {
    studyUid: `1.2.${i}`,
    patientName: `${name} Пётр ${SURNAMES[(i * 7) % 10]}ич`,
    patientId: `ID${100_000 + i}`,
    birth: String(19300101 + (i % 80) * 10_000 + (i % 12) * 100 + (i % 28)),
    date: String(20150101 + (i % 10) * 10_000),
    accession: `A${i * 3}`,
    desc: `Исследование ${i % 50}`,
    series: Object.fromEntries(
      SERIES.map((desc, n) => [`1.2.${i}.${n}`, { number: n, desc: `${desc} ${i % 30}`, modality: 'MR', count: 20 }]),
    ),
    issuer: '',
    sex: 'M',
    time: '',
    source: 'import',
    added: i,
    opened: 0,
    count: 160,
    bytes: 1,
    folder: '/x',
    mods: 'MR',
  };
}

export default {
  name: `A keystroke in the search line over ${STUDIES} studies (95th percentile) / one frame`,
  aim: 3,
  rounds: 5,
  async prepare() {
    const studies = Array.from({ length: STUDIES }, (_, i) => study(i));
    await prepare(studies);
    return {
      async program() {
        const times: number[] = [];
        for (const text of TYPED)
          for (let length = 1; length <= text.length; length++) {
            const start = performance.now();
            search(text.slice(0, length), studies);
            times.push(performance.now() - start);
          }
        // The comparator is needed, as a plain `sort` would order the numbers as text. The samples
        // have 70 letters together, so index 66 is taken and the three slowest searches are left
        // out.
        return times.sort((a, b) => a - b)[Math.floor(times.length * 0.95)]!;
      },
      plain: async () => FRAME_MS,
      async end() {},
    };
  },
} satisfies Measurement;
