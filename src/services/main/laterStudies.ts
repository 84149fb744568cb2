import type { Program, StudyDatabase } from '../../shell/main/program.ts';

export function createStudyDatabase(_program: Program): StudyDatabase {
  return {} as StudyDatabase;
}
