import type { ProgramWindow } from '../types.ts';
import type { Devtools } from './devtools.ts';
import type { PageNews, PageServices } from './page/messages.ts';
import type { ShellWindow } from './shellWindow.ts';
import { asShellWindow } from './windowInUse.ts';

/** The pages' scripts have no way into a world with a name of its own. */
const WORLD = 'quillora shell';
const EAR = 'tellQuillora';

type Listener<K extends keyof PageNews> = (window: ShellWindow, ...values: PageNews[K]) => void;
const listeners: { [K in keyof PageNews]?: Listener<K> } = {};

/** Sets who hears one kind of news from the shell's script in the pages. */
export function hearPages<K extends keyof PageNews>(news: K, listener: Listener<K>): void {
  (listeners as Record<K, Listener<K>>)[news] = listener;
}

/** Lets the shell's script run in every page that a window shows from now on, before the page's own scripts. */
export async function startPageServices(window: ShellWindow, devtools: Devtools, script: string): Promise<void> {
  devtools.on('Runtime.bindingCalled', ({ name, payload }) => {
    if (name !== EAR) return;
    const [news, ...values] = JSON.parse(payload) as [keyof PageNews, ...unknown[]];
    (listeners[news] as ((window: ShellWindow, ...values: unknown[]) => void) | undefined)?.(window, ...values);
  });
  await Promise.all([
    devtools.send('Runtime.addBinding', { name: EAR, executionContextName: WORLD }),
    devtools.send('Page.addScriptToEvaluateOnNewDocument', { source: script, worldName: WORLD }),
  ]);
}

/** Calls the shell's script in a window's page, as if the doctor had just pressed something there. */
export async function callPage<K extends keyof PageServices>(
  window: ProgramWindow,
  name: K,
  ...values: Parameters<PageServices[K]>
): Promise<Awaited<ReturnType<PageServices[K]>>> {
  const devtools = await asShellWindow(window).devtools;
  return (await callApart(devtools, `function (...values) { return quillora.${name}(...values); }`, values)) as Awaited<
    ReturnType<PageServices[K]>
  >;
}

/** Calls the shell's script without waiting; a page that is gone by now needs no answer. */
export function tellPage<K extends keyof PageServices>(
  window: ProgramWindow,
  name: K,
  ...values: Parameters<PageServices[K]>
): void {
  callPage(window, name, ...values).catch((error: Error) => {
    if (!window.destroyed && !window.loading) console.error(`The page did not take "${name}": ${error.message}`);
  });
}

/** Calls a function, given as its source, beside the page's own scripts. It runs even where those do not. */
export async function callApart(devtools: Devtools, source: string, values: unknown[] = []): Promise<unknown> {
  const { frameTree } = await devtools.send('Page.getFrameTree');
  const { executionContextId } = await devtools.send('Page.createIsolatedWorld', {
    frameId: frameTree.frame.id,
    worldName: WORLD,
  });
  const { result, exceptionDetails } = await devtools.send('Runtime.callFunctionOn', {
    functionDeclaration: source,
    executionContextId,
    arguments: values.map((value) => ({ value })),
    awaitPromise: true,
    returnByValue: true,
    userGesture: true,
  });
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
  return result.value;
}
