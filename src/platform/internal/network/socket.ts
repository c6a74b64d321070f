import { setTimer } from "../../clock";
import { PlatformError } from "../../nativeModule";
import { isAlive, onKill } from "../lifetime";
import { nodeRequire } from "../node";
import { isNode } from "../runtime";
import { cutOnReroute, routed } from "./routes";

/** One lost answer keeps nobody offline for longer. Chromium would wait four minutes for a socket to open. */
export const OPENING_TIMEOUT_MS = 15_000;

type Socket = WebSocket & { terminate?(): void };
type SocketClass = new (url: string, ...rest: unknown[]) => Socket;

function reachable(url: string): string {
  const target = isAlive() ? routed(url) : null;
  if (target === null) throw new PlatformError("NETWORK", "Network request failed");
  return target;
}

/** The runtime's WebSocket, made to follow the routes. Node 20 has none of its own. */
export function socketClass(): SocketClass {
  const Base: SocketClass = isNode ? nodeRequire()("ws") : WebSocket;
  return class extends Base {
    constructor(url: string, ...rest: unknown[]) {
      super(reachable(url), ...rest);
      const cut = () => (this.terminate ? this.terminate() : this.close());
      const stopWaiting = setTimer(cut, OPENING_TIMEOUT_MS);
      this.addEventListener("open", stopWaiting);
      const watches = [cutOnReroute(url, cut), onKill(cut), stopWaiting];
      this.addEventListener("close", () => watches.forEach((stop) => stop()));
      // A failure is followed by "close", which is what users of a socket act on. In Node one that
      // nobody listens for would be thrown.
      this.addEventListener("error", () => {});
    }
  };
}
