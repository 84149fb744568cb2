/** Why an analysis can't give a result on these images, in words for the doctor. */
export class Refusal extends Error {}
