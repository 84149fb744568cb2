const WITHOUT_CARD = /swiftshader|llvmpipe|softpipe|software|basic render/i;

let known: boolean | undefined;

/** Whether the browser draws without a graphics card, as on remote desktops and in virtual machines. */
export function drawsInSoftware(): boolean {
  if (known === undefined) {
    const context = document.createElement('canvas').getContext('webgl');
    const names = context?.getExtension('WEBGL_debug_renderer_info');
    known = !names || WITHOUT_CARD.test(String(context!.getParameter(names.UNMASKED_RENDERER_WEBGL)));
    context?.getExtension('WEBGL_lose_context')?.loseContext();
  }
  return known;
}
