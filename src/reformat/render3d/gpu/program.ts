/** Compiles and links a GPU program. The driver's log goes to the console; the doctor reads what to do. */
export function buildProgram(gl: WebGL2RenderingContext, vertex: string, fragment: string): WebGLProgram {
  const program = gl.createProgram();
  // Both shaders must be compiled and attached before the link.
  for (const [kind, source] of [
    [gl.VERTEX_SHADER, vertex],
    [gl.FRAGMENT_SHADER, fragment],
  ] as const) {
    // A lost context gives null here. `fail` returns `never`, so `shader` needs no further check.
    const shader = gl.createShader(kind) ?? fail(gl, null);
    gl.shaderSource(shader, source);
    gl.compileShader(shader);
    if (!gl.getShaderParameter(shader, gl.COMPILE_STATUS)) fail(gl, gl.getShaderInfoLog(shader));
    gl.attachShader(program, shader);
  }
  gl.linkProgram(program);
  if (!gl.getProgramParameter(program, gl.LINK_STATUS)) fail(gl, gl.getProgramInfoLog(program));
  return program;
}

/**
 * Throws in every case. A lost context makes the status queries fail too, so it is asked about
 * first: otherwise the doctor would be sent to update a driver over a mere reset.
 */
function fail(gl: WebGL2RenderingContext, log: string | null): never {
  const lost = gl.isContextLost();
  // no-i18n
  console.warn(`3D: сборка шейдера: ${log || '(пусто)'}${lost ? ', контекст потерян' : ''}`);
  throw new Error(
    lost ? 'видеокарта сбросила 3D' : 'видеокарта не смогла подготовить 3D — обновите драйвер видеокарты',
  );
}
