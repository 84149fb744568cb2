/** Translates what a page shows outside its elements: texts on canvases, its own dialogs and the window's title. */

type Method = (this: unknown, text: string, ...rest: unknown[]) => unknown;

/** Has the methods translate their first argument, the text. */
function translateFirst(owner: object, names: string[]): void {
  const methods = owner as Record<string, Method>;
  for (const name of names) {
    const method = methods[name]!;
    methods[name] = function (text, ...rest) {
      return method.call(this, globalThis.T!(text), ...rest);
    };
  }
}

function translateTitle(): void {
  const { get, set } = Object.getOwnPropertyDescriptor(Document.prototype, 'title')!;
  Object.defineProperty(document, 'title', {
    configurable: true,
    enumerable: true,
    get,
    set(title: string) {
      set!.call(this, globalThis.T!(title));
    },
  });
}

export function translateOutput(): void {
  // Texts are measured as they are drawn, so that layouts made from their widths fit.
  for (const { prototype } of [CanvasRenderingContext2D, OffscreenCanvasRenderingContext2D])
    translateFirst(prototype, ['fillText', 'strokeText', 'measureText']);
  translateFirst(window, ['alert', 'confirm', 'prompt']);
  translateTitle();
}
