/** How many items two lists share at their start, and how many more at their end. */
export function commonEnds<A, B>(
  first: readonly A[],
  second: readonly B[],
  isSame: (a: A, b: B) => boolean,
): { head: number; tail: number } {
  const shorter = Math.min(first.length, second.length);
  function isSameAt(index: number): boolean {
    const [a, b] = [first.at(index), second.at(index)];
    return a !== undefined && b !== undefined && isSame(a, b);
  }
  let head = 0;
  while (head < shorter && isSameAt(head)) head++;
  let tail = 0;
  while (head + tail < shorter && isSameAt(-1 - tail)) tail++;
  return { head, tail };
}
