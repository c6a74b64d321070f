import { setTimer } from "../../clock";
import { isAlive } from "../lifetime";
import { socketClass } from "../network/socket";

const FIRST_RETRY_MS = 1000;
const LAST_RETRY_MS = 30_000;
/** Only what is not acknowledged comes again, and the service never lets that grow to this many. */
const MAX_REMEMBERED_IDS = 1000;

interface Frame {
  id: string | number;
  data?: Record<string, string>;
}

function parseFrame(text: unknown): Frame | undefined {
  try {
    const { id, data } = JSON.parse(String(text));
    if (typeof id !== "string" && typeof id !== "number") return undefined;
    const texts = Object.entries(data ?? {}).filter(
      (pair): pair is [string, string] => typeof pair[1] === "string",
    );
    return { id, data: Object.fromEntries(texts) };
  } catch {
    return undefined;
  }
}

/** Keeps a line to the push service until the returned function is called. `deliver` never rejects. */
export function keepPushSocket(url: string, deliver: (data: Frame["data"]) => Promise<void>): () => void {
  const deliveries = new Map<Frame["id"], Promise<void>>();
  let retryMs = FIRST_RETRY_MS;
  let stop = () => {};

  // A push is acknowledged only once it has been dealt with, so one that a crash interrupts comes again.
  async function receive(socket: WebSocket, { id, data }: Frame): Promise<void> {
    if (!deliveries.has(id)) deliveries.set(id, deliver(data));
    const [oldest] = deliveries.keys();
    if (oldest !== undefined && deliveries.size > MAX_REMEMBERED_IDS) deliveries.delete(oldest);
    await deliveries.get(id);
    if (socket.readyState === socket.OPEN) socket.send(JSON.stringify({ ack: id }));
  }

  function retry(): void {
    if (!isAlive()) return;
    stop = setTimer(connect, retryMs);
    retryMs = Math.min(retryMs * 2, LAST_RETRY_MS);
  }

  function connect(): void {
    let socket: WebSocket;
    try {
      socket = new (socketClass())(url);
    } catch {
      retry();
      return;
    }
    socket.onopen = () => {
      retryMs = FIRST_RETRY_MS;
    };
    socket.onmessage = (event) => {
      const frame = parseFrame(event.data);
      if (frame) void receive(socket, frame);
    };
    socket.onclose = retry;
    stop = () => {
      socket.onclose = null;
      socket.onmessage = null;
      socket.close();
    };
  }

  connect();
  return () => stop();
}
