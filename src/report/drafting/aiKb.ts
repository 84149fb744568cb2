/**
 * The drafting rules that the report panel needs, for one `import()` on first use. The assistant's own rules lie in
 * `../assistant/`; the spleen index and the checks of the model's answers run in the main process only.
 */

export { conclusionRange } from './conclusion/dictated.ts';
export { briefImpression, impressionDraft } from './conclusion/impressionDraft.ts';
export { PickTemplate } from './templatePick/pickTemplate.ts';
export { draftWarn } from './warnings/draftWarn.ts';
