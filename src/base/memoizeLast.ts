/** Does the work again only when it is asked for something else: the list is drawn often and changes rarely. */
export function memoizeLast<A extends unknown[], R>(work: (...args: A) => R): (...args: A) => R {
  let last: { args: A; result: R } | undefined;
  return (...args) => {
    if (!last || args.length !== last.args.length || args.some((arg, i) => arg !== last!.args[i]))
      last = { args, result: work(...args) };
    return last.result;
  };
}
