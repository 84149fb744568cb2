/** A motion correction in words and millimetres. */
import type { RigidMove } from '../../../base/records/images.ts';
import type { Phases } from './sliceTable.ts';

export interface MotionText {
  /** For each phase. */
  mm: [across: number, down: number, degrees: number][];
  short: string;
  /** Its sentences. */
  long: string[];
}

/**
 * Shifts come in pixels and turns in radians. Without motion data the text says that no correction
 * was made.
 */
export function motionText(phases: Phases & { motion?: readonly RigidMove[] | null }): MotionText {
  if (!phases.motion) return { mm: [], short: 'без коррекции движения', long: [] };
  // The first image speaks for the whole series. A missing or zero spacing counts as 1, so pixels
  // then pass for millimetres.
  const { colSpacing, rowSpacing } = phases[0]?.images[0] ?? {};
  const mm: MotionText['mm'] = phases.motion.map(({ tx, ty, th }) => [
    tx * (colSpacing || 1),
    ty * (rowSpacing || 1),
    (th * 180) / Math.PI,
  ]);
  const shifts = mm.map(([across, down]) => Math.hypot(across, down));
  const turns = mm.map(([, , degrees]) => Math.abs(degrees));
  // The two maxima are taken separately and may belong to different phases.
  const [shift, turn] = [shifts, turns].map((values) => Math.max(...values).toFixed(1));
  // Compares unrounded values, and a phase over both limits counts once.
  const big = shifts.filter((one, phase) => one > 1 || turns[phase]! > 1).length;
  return {
    mm,
    short: `исправлено: до ${shift} мм, ${turn}°`,
    long: [
      `Сдвиг до ${shift} мм, поворот до ${turn}°.`,
      big ? `Фаз с движением больше 1 мм или 1°: ${big}.` : 'Движение небольшое.',
      'Наклон через срезы так не исправить.',
    ],
  };
}
