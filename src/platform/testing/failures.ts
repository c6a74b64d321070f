import { type Failure, failures } from "../internal/failures";

export type { Failure };

export const failureControls = {
  /** Is told of every call to the server, the hub and Node's storage, and may have it fail. */
  failCalls(choose: (call: string) => Failure | undefined): void {
    failures.choose = choose;
  },
};

export function resetFailures(): void {
  failures.choose = undefined;
}
