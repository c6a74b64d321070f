import "./layout";
import "./texts";
import { cleanup, configure, getConfig } from "@testing-library/react";
import { afterEach } from "vitest";

afterEach(cleanup);
// What has just been drawn listens only once React has run its effects, for which it may need several turns on a busy
// machine. Vitest's clocks replace the global function.
const { setImmediate: nextTurn } = globalThis;
const { asyncWrapper } = getConfig();
configure({
  // The default of one second is too short for a busy machine.
  asyncUtilTimeout: 10_000,
  asyncWrapper: (run) =>
    asyncWrapper(async () => {
      const result = await run();
      for (let turn = 0; turn < 10; turn++) await new Promise<void>((resolve) => nextTurn(resolve));
      return result;
    }),
});

// Testing Library sets this only under global test hooks. With it, `testPlatform` waits for React to catch up.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
