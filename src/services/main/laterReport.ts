import type { Program, ReportService } from '../../shell/main/program.ts';

/** The place of the report module until it is built: nobody dictates, so no page gets the microphone. */
export function createReportService(_program: Program): ReportService {
  return {
    micAllowed: () => false,
    isDictating: () => false,
    endShift() {},
  };
}
