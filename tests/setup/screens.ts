import "./layout";
import "./texts";
import { cleanup } from "@testing-library/react";
import { afterEach } from "vitest";

afterEach(cleanup);

// Testing Library sets this only under global test hooks. With it, `testPlatform` waits for React to catch up.
Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });
