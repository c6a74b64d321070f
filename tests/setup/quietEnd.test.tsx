import { it } from "vitest";

// A line that gets through fails the whole run instead of this test.
it("lets work that outlives the last test go on logging", () => {
  const log = () => {
    console.warn("late");
    setImmediate(log);
  };
  log();
});
