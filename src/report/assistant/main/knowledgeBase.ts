import { join } from 'node:path';
import type { KnowledgeBase } from '../../../base/records/knowledgeBase.ts';
import type { Program } from '../../../shell/main/program.ts';

const loaded = new WeakMap<Program, Promise<KnowledgeBase>>();

/** The shipped base, read at the first need and kept. A load that failed is tried again. */
export function knowledgeBaseOf(program: Program): Promise<KnowledgeBase> {
  let kb = loaded.get(program);
  if (!kb) {
    kb = import('./loadKb.ts').then(({ loadKb }) => loadKb(join(program.platform.paths.resources, 'report/ai')));
    loaded.set(program, kb);
    kb.catch(() => loaded.delete(program));
  }
  return kb;
}
