import "./layout";
import "./texts";
import { cleanup, configure } from "@testing-library/react";
import { afterEach } from "vitest";

afterEach(cleanup);
// The default of one second is too short for a busy machine.
configure({ asyncUtilTimeout: 10_000 });

// Testing Library sets this only under global test hooks. With it, `testPlatform` waits for React to catch up.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
