/** A thread's end of a `WorkerPool`: does the tasks that it is given, one after another. */
import { parentPort } from 'node:worker_threads';
import { failureText } from '../../shell/main/files/failureText.ts';
import type { Tasks, WorkerAnswer, WorkerNews } from './workerPool.ts';

/** `handedOver` names the buffers of an answer that the thread doesn't need any more. */
export function serveTasks(tasks: Tasks, handedOver: (value: unknown) => ArrayBuffer[] = () => []): void {
  parentPort!.on('message', async ({ task, args }: { task: string; args: unknown[] }) => {
    const answer = await run(tasks[task]!, args);
    parentPort!.postMessage(answer, 'value' in answer ? handedOver(answer.value) : []);
  });
}

/** For a task that runs now: says how far it is. */
export function tell(news: unknown): void {
  parentPort!.postMessage({ news } satisfies WorkerNews);
}

async function run(task: Tasks[string], args: unknown[]): Promise<WorkerAnswer> {
  try {
    return { value: await task(...args) };
  } catch (error) {
    return { error: failureText(error) };
  }
}
