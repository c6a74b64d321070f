/** How a test has a call fail: before anything is done, or with its answer lost. */
export type Failure = "refused" | "unanswered";

/** Asked about every call to the server, the hub and Node's storage. Set by tests. */
export const failures: { choose?: (call: string) => Failure | undefined } = {};

/** Does the work, and gives what `refuse` or `lose` gives where a test has the call fail. */
export async function unlessFailing<Answer>(
  call: string,
  work: () => Answer | Promise<Answer>,
  refuse: () => Answer | Promise<Answer>,
  lose = refuse,
): Promise<Answer> {
  const failure = failures.choose?.(call);
  if (failure === "refused") return refuse();
  const answer = await work();
  return failure ? lose() : answer;
}
