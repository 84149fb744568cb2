import { Worker } from 'node:worker_threads';

/** What the threads of a pool can do: functions by name. */
// biome-ignore lint/suspicious/noExplicitAny: the arguments are whatever each task takes.
export type Tasks = Record<string, (...args: any[]) => unknown>;

export interface WorkerPool<T extends Tasks> {
  /**
   * Runs a task in the next free thread and fails with the task's own error, when its thread dies or when the limit
   * passes. Arguments that hold much memory are handed over when their buffers are named in `transfer`. `hear` gets what
   * the task tells while it runs. With `first` it comes before all that wait.
   */
  run<K extends keyof T & string>(
    task: K,
    args: Parameters<T[K]>,
    options: { limitMs: number; transfer?: ArrayBuffer[]; first?: boolean; hear?(news: unknown): void },
  ): Promise<Awaited<ReturnType<T[K]>>>;
  end(): Promise<void>;
}

/** What a thread answers to each task. */
export type WorkerAnswer = { value: unknown } | { error: string };
/** What it may send before. */
export type WorkerNews = { news: unknown };

interface Job {
  message: { task: string; args: unknown[] };
  limitMs: number;
  transfer: ArrayBuffer[];
  hear?(news: unknown): void;
  resolve(value: unknown): void;
  reject(error: Error): void;
}

/** Threads start when there is work for them, `size` at most, and stay. */
export function openWorkerPool<T extends Tasks>(file: string | URL, size: number): WorkerPool<T> {
  const waiting: Job[] = [];
  const idle: Worker[] = [];
  const threads = new Set<Worker>();
  /** Ends the present job of a thread. */
  const settle = new Map<Worker, (answer: WorkerAnswer) => void>();
  const listeners = new Map<Worker, Job['hear']>();

  function start(): Worker {
    const thread = new Worker(file);
    threads.add(thread);
    thread.on('message', (answer: WorkerAnswer | WorkerNews) => {
      if (!threads.has(thread)) return;
      if ('news' in answer) return listeners.get(thread)?.(answer.news);
      settle.get(thread)?.(answer);
      idle.push(thread);
      work();
    });
    thread.on('error', (error) => drop(thread, error.message));
    thread.on('exit', () => drop(thread, 'The thread has ended'));
    // The program may end while they wait for work. Last, since a listener for messages holds the thread again.
    thread.unref();
    return thread;
  }

  function drop(thread: Worker, reason: string): void {
    if (!threads.delete(thread)) return;
    if (idle.includes(thread)) idle.splice(idle.indexOf(thread), 1);
    settle.get(thread)?.({ error: reason });
    void thread.terminate();
    work();
  }

  function work(): void {
    while (waiting.length && (idle.length || threads.size < size)) {
      // The one that worked last has its code and memory at hand.
      give(idle.pop() ?? start(), waiting.shift()!);
    }
  }

  function give(thread: Worker, { message, limitMs, transfer, hear, resolve, reject }: Job): void {
    const timer = setTimeout(() => drop(thread, 'The work took too long'), limitMs);
    listeners.set(thread, hear);
    settle.set(thread, (answer) => {
      clearTimeout(timer);
      settle.delete(thread);
      listeners.delete(thread);
      if ('error' in answer) reject(new Error(answer.error));
      else resolve(answer.value);
    });
    thread.postMessage(message, transfer);
  }

  return {
    run: (task, args, { limitMs, transfer = [], first = false, hear }) =>
      new Promise((resolve, reject) => {
        const message = { task, args };
        const job = { message, limitMs, transfer, hear, resolve: resolve as Job['resolve'], reject };
        if (first) waiting.unshift(job);
        else waiting.push(job);
        work();
      }),
    async end() {
      await Promise.all([...threads].map((thread) => thread.terminate()));
    },
  };
}
