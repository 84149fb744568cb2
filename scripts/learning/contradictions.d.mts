export function contradictionsDigest(): Promise<string>;
export function figuresOf(contradiction: (finding: string, title: string, sentence: string) => number): {
  untrueStay: number;
  trueGo: number;
};
