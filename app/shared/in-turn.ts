export type InTurn = <T>(work: () => T | Promise<T>) => Promise<T>;

/** Makes a runner in which each work waits for the one before. One that fails stops none behind it. */
export function inTurn(): InTurn {
  let last: Promise<unknown> = Promise.resolve();
  return (work) => {
    const done = last.then(work);
    last = done.catch(() => {});
    return done;
  };
}
