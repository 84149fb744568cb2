/** Some scanners write the field in gauss. */
export const tesla = (value: number): number => (value > 20 ? value / 10_000 : value);
