import type { ChatMessage } from "../chatdata/model/message";

/** What the bubbles need of the download service. */
export interface RenderingPorts {
  /** Starts or restarts the message's download, if the rules for automatic downloads say so. */
  ensureMediaShown(message: ChatMessage): void;
  downloadThumb(message: ChatMessage): Promise<unknown>;
}

export const renderingPorts: RenderingPorts = {
  ensureMediaShown: () => undefined,
  downloadThumb: async () => undefined,
};

export function bindRenderingPorts(ports: Partial<RenderingPorts>): void {
  Object.assign(renderingPorts, ports);
}
