const POLL_MS = 2;
const LONGEST_WAIT_MS = 5000;

const after = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
const nextFrame = () => new Promise(requestAnimationFrame);

/** Waits, without blocking the page, until the GPU has done all it was given; where that is unknown, for one frame. */
export async function afterGpu(gl: WebGL2RenderingContext): Promise<void> {
  const fence = gl.fenceSync(gl.SYNC_GPU_COMMANDS_COMPLETE, 0);
  gl.flush();
  const deadline = performance.now() + LONGEST_WAIT_MS;
  let status: number = fence ? gl.TIMEOUT_EXPIRED : gl.WAIT_FAILED;
  for (let wait = 0; status === gl.TIMEOUT_EXPIRED && performance.now() < deadline; wait = POLL_MS) {
    await after(wait);
    if (gl.isContextLost()) return;
    status = gl.clientWaitSync(fence!, 0, 0);
  }
  gl.deleteSync(fence);
  if (status !== gl.ALREADY_SIGNALED && status !== gl.CONDITION_SATISFIED) await nextFrame();
}
