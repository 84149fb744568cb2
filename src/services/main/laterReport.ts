import type { Program, ReportService } from '../../shell/main/program.ts';

export function createReportService(_program: Program): ReportService {
  return {} as ReportService;
}
