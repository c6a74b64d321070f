import type { ComponentType } from "react";
import type { StickerRef } from "../content/envelope/payloads";

/** What a thread needs of other features. While an optional member is absent, nothing offers it. */
export interface ThreadPorts {
  StickerPanel?: ComponentType<{ onPick(sticker: StickerRef): void }>;
}

export const threadPorts: ThreadPorts = {};

/** Before the first render only: some members are hooks. */
export function bindThreadPorts(ports: Partial<ThreadPorts>): void {
  Object.assign(threadPorts, ports);
}
