import type { WebSocket } from "ws";
import type { HubEvents } from "../../src/wire/hub";
import { SECOND_MS } from "../core/time";
import { CLOSE_RECORD, eventRecord } from "./protocol";

/** A client parses a frame in one go, so a backlog comes in pieces that do not hold up its screen. */
const FRAME_LENGTH = 32 * 1024;
const DISMISS_DELAY_MS = SECOND_MS;
/**
 * This limit applies on top of the backlog. A client that does not read what it asks for, or what others keep sending it,
 * would otherwise fill the server's memory.
 */
const MAX_UNREAD_BYTES = 32 * 1024 * 1024;

/** The sending side of a device's socket, and what the device has asked to hear of. */
export class HubConnection {
  subscribed = false;
  watchedConversationId?: string;
  watchedUserId?: string;
  watchedCallId?: string;
  private unsent = "";
  private maxUnreadBytes = Number.POSITIVE_INFINITY;

  constructor(private readonly socket: WebSocket) {}

  /** Records that are written in the same turn share a frame. */
  write(record: string): void {
    if (this.unsent === "") process.nextTick(() => this.flush());
    this.unsent += record;
    if (this.unsent.length >= FRAME_LENGTH) this.flush();
  }

  emit<Name extends keyof HubEvents>(event: Name, ...args: HubEvents[Name]): void {
    this.write(eventRecord(event, ...args));
  }

  /** To be called once the backlog is written. */
  limitUnread(): void {
    this.maxUnreadBytes = this.socket.bufferedAmount + MAX_UNREAD_BYTES;
  }

  /** Closes the socket in good order, after which the client does not reconnect at once. */
  close(): void {
    this.write(CLOSE_RECORD);
    this.flush();
    this.socket.close();
    // Whoever has stopped reading does not answer, and all that is unread would stay in memory until then.
    if (this.socket.bufferedAmount > FRAME_LENGTH) this.cut();
  }

  /** Drops the socket like a network failure, after which the client reconnects at once. */
  cut(): void {
    this.socket.terminate();
  }

  /**
   * Makes the device read its update log, where it learns why its session has ended. Merely closing would not
   * tell it.
   */
  dismiss(): void {
    this.watchedConversationId = undefined;
    this.watchedUserId = undefined;
    this.watchedCallId = undefined;
    // A subscriber has just been told, by the entry about its end.
    if (!this.subscribed) this.emit("updatesAvailable");
    setTimeout(() => this.close(), DISMISS_DELAY_MS).unref();
  }

  private flush(): void {
    if (this.unsent !== "" && this.socket.readyState === this.socket.OPEN) this.socket.send(this.unsent);
    this.unsent = "";
    if (this.socket.bufferedAmount > this.maxUnreadBytes) this.cut();
  }
}
