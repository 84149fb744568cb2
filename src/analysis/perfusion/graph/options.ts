/** How the graph is shown. The doctor's choices hold for every series while the window lives. */
export const GRAPH = {
  scale: 'abs' as 'abs' | 'rel' | 'dr2',
  axis: 'time' as 'time' | 'phase',
  fit: 'gamma' as 'none' | 'gamma' | 'reconv',
  /** The keys of the hidden curves; none before the first graph. */
  hide: undefined as Set<string> | undefined,
};
