/** The view's WebGL context, which the system may take away and give back. */
import { showStatus } from '../../../kit/status/status.ts';
import { drawsInSoftware } from '../../../viewer/display/frame/enlarge/softwareDrawing.ts';
import { canvas } from '../panel/elements.ts';
import { view, viewEvents } from '../state.ts';
import { RayCaster } from './rayCaster.ts';

/**
 * When this runs out the wait simply ends, and `prepareGpu` looks at the context again.
 */
const RESTORE_WAIT_MS = 10_000;

/**
 * Outlives a loss, as the browser restores the same context object; `current` does not.
 */
let gl: WebGL2RenderingContext | undefined;
let current: RayCaster | null = null;

/** Null before the first volume is shown and while the context is lost. */
export const rayCaster = (): RayCaster | null => current;

/** Fails with a message for the doctor. */
export async function prepareGpu(): Promise<void> {
  // Opened once, so the canvas gets its listeners once.
  gl ??= openContext();
  try {
    if (!gl.isContextLost()) current ??= new RayCaster(gl, drawsInSoftware());
  } catch (error) {
    // A loss in the middle of building also throws; that case goes on to the wait below instead of
    // failing.
    if (!gl.isContextLost()) throw error;
  }
  if (!gl.isContextLost()) return;
  showStatus('3D: видеокарта перезапускается, подождите…');
  await contextRestored();
  if (gl.isContextLost()) throw new Error('видеокарта сбросила 3D и не восстановилась — обновите драйвер видеокарты');
  current ??= new RayCaster(gl, drawsInSoftware());
}

function openContext(): WebGL2RenderingContext {
  // `present` blits into the canvas, which WebGL2 refuses for a multisampled one, hence no
  // antialiasing. The buffer is preserved because frames are drawn on demand, not continually.
  const context = canvas.getContext('webgl2', {
    antialias: false,
    depth: false,
    preserveDrawingBuffer: true,
    powerPreference: 'high-performance',
  });
  if (!context) throw new Error('видеокарта не поддерживает WebGL2');
  const names = context.getExtension('WEBGL_debug_renderer_info');
  console.warn(`3D: ${context.getParameter(names?.UNMASKED_RENDERER_WEBGL ?? context.RENDERER)}`);
  canvas.addEventListener('webglcontextlost', contextLost);
  canvas.addEventListener('webglcontextrestored', () => viewEvents.emit('contextRestored'));
  return context;
}

function contextLost(event: Event): void {
  // Otherwise it never comes back.
  event.preventDefault();
  // Its program, buffers and textures died with the context. While this is null, `draw` returns
  // early.
  current = null;
  view.st.lite = true;
  // no-i18n
  console.warn('3D: видеокарта сбросила контекст, облегчённый режим');
  if (view.visible) showStatus('3D: видеокарта не успела нарисовать кадр — включаю облегчённый режим…');
}

/**
 * Resolves on the event or on the timeout, whichever is first, and never rejects; the caller must
 * check for itself whether the context is back.
 */
function contextRestored(): Promise<void> {
  return new Promise((resolve) => {
    const end = () => {
      clearTimeout(timer);
      stopListening();
      resolve();
    };
    const timer = setTimeout(end, RESTORE_WAIT_MS);
    const stopListening = viewEvents.on('contextRestored', end);
  });
}
