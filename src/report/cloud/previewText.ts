import * as v from 'valibot';

const PHRASES = v.pipe(
  v.string(),
  v.parseJson(),
  v.strictObject({
    phrases: v.pipe(v.array(v.strictObject({ id: v.pipe(v.number(), v.integer()), text: v.string() })), v.minLength(1)),
  }),
);

/** A bare list of phrases reads better as lines. Anything else is shown whole, so that nothing sent stays hidden. */
export function previewText({ user, source }: { user: string; source?: string }): string {
  const read = v.safeParse(PHRASES, user);
  return source && read.success ? read.output.phrases.map(({ id, text }) => `${id}. ${text}`).join('\n') : user;
}
