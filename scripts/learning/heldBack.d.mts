export const figuresOf: (program: object) => Record<string, Record<string, number>>;
