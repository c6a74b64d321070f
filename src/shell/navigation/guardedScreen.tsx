import type { ReactElement } from "react";
import { CrashBoundary } from "../../uikit/frames/CrashBoundary";
import { WayOut } from "./WayOut";

/** The layout of every screen: one that crashes takes none of the others with it. */
export const guardedScreen = ({ children }: { children: ReactElement }) => (
  <CrashBoundary wayOut={<WayOut />}>{children}</CrashBoundary>
);
