/*
 * Registers four bridge handlers that answer from the knowledge base or pass a query on to the
 * answers module.
 */
import type { Program } from '../../../shell/main/program.ts';
import { knowledgeBaseOf } from './knowledgeBase.ts';

/**
 * Imported at the first such request; later calls get the same instance from the module cache.
 */
const answers = () => import('./assistantAnswers.ts');

export function answerAssistantRequests(program: Program): void {
  const { bridge } = program;
  bridge.handle('report.aiKb', () => knowledgeBaseOf(program));
  bridge.handle('report.aiParse', async (_source, query) => (await answers()).parse(program, query));
  bridge.handle('report.aiAdvise', async (_source, query) => (await answers()).advise(program, query));
  bridge.handle('report.aiStyle', async (_source, query) => (await answers()).restyle(program, query));
}
