/** What the codes of a scan mean, each with its code; an empty meaning is not worth a word. */
type Codes = Record<string, string>;

/**
 * The meanings repeat their code in brackets, because decoded puts the meaning in the code's place
 * and the reader would lose it otherwise.
 */
export const SEQUENCES: Codes = {
  SE: 'спин-эхо (SE)',
  IR: 'инверсия-восстановление (IR)',
  GR: 'градиентное эхо (GR)',
  EP: 'эхо-планарная (EPI) (EP)',
  RM: 'исследовательская (RM)',
};

/**
 * "SP" is spoiling here but saturation bands among the options, so decoded needs the table that
 * belongs to the element.
 */
export const VARIANTS: Codes = {
  SK: 'сегментированное k-пространство (SK)',
  MTC: 'перенос намагниченности (MT) (MTC)',
  SS: 'устойчивое состояние (SS)',
  TRSS: 'обращённое устойчивое состояние (TRSS)',
  SP: 'спойлинг (SP)',
  MP: 'подготовка намагниченности (MP)',
  OSP: 'избыточная выборка по фазе (OSP)',
  NONE: '',
};

/** Only codes whose meaning is certain. */
export const OPTIONS: Codes = {
  PER: 'фазовое упорядочение по дыханию (PER)',
  RG: 'синхронизация с дыханием (RG)',
  CG: 'кардиосинхронизация (CG)',
  PPG: 'синхронизация по пульсу (PPG)',
  FC: 'Flow Comp (FC)',
  PFF: 'частичный Фурье по частоте (PFF)',
  PFP: 'частичный Фурье по фазе (PFP)',
  SP: 'SAT-полосы (SP)',
  FS: 'Fat Sat (FS)',
  NPW: 'No Phase Wrap (NPW)',
  FAST_GEMS: 'Fast (FAST_GEMS)',
  FR_GEMS: 'Fast Recovery (FR_GEMS)',
  EDR_GEMS: 'расширенный динамический диапазон (EDR) (EDR_GEMS)',
  FILTERED_GEMS: 'фильтрация (FILTERED_GEMS)',
  SAT_GEMS: 'SAT-полосы (SAT_GEMS)',
  FC_GEMS: 'Flow Comp (FC_GEMS)',
  FC_FREQ_AX_GEMS: 'Flow Comp по частоте (FC_FREQ_AX_GEMS)',
  FC_SLICE_AX_GEMS: 'Flow Comp по срезу (FC_SLICE_AX_GEMS)',
  TRF_GEMS: 'Tailored RF (TRF_GEMS)',
  ACC_GEMS: 'ускорение (ASSET/ARC) (ACC_GEMS)',
  EPI_GEMS: 'EPI (EPI_GEMS)',
  HYPERBAND_GEMS: 'HyperBand (HYPERBAND_GEMS)',
  PSD_GEMS: '',
};

/** Codes without a meaning here stay as they are. */
export function decoded(value: string, codes: Codes): string {
  // Several codes stand in one value, parted by backslashes, perhaps with spaces around them:
  // "FS\NEW" gives "Fat Sat (FS), NEW".
  const written = value.split('\\').map((code) => code.trim());
  // Asks for the table's own keys, so that a code such as "constructor" doesn't find what all
  // objects inherit. An empty meaning replaces its code and is then filtered out; "NONE" alone
  // thus gives an empty text.
  return written
    .map((code) => (Object.hasOwn(codes, code) ? codes[code] : code))
    .filter(Boolean)
    .join(', ');
}
