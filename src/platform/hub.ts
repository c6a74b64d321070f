import {
  type HttpTransportType,
  type HubConnection,
  type IHttpConnectionOptions,
  HubConnectionBuilder as LibraryBuilder,
} from "@microsoft/signalr";
import { unlessFailing } from "./internal/failures";
import { hubDoubles } from "./internal/network/hubDoubles";
import { HubHttpClient } from "./internal/network/hubHttpClient";
import { cutConnections } from "./internal/network/routes";
import { OPENING_TIMEOUT_MS, socketClass } from "./internal/network/socket";

export type { HubConnection, ILogger, IRetryPolicy, RetryContext } from "@microsoft/signalr";
export { HubConnectionState, LogLevel } from "@microsoft/signalr";

export interface HubOptions extends IHttpConnectionOptions {
  /** The server has refused the token. The connection itself tells only that it could not start. */
  onUnauthorized?(): void;
}

/**
 * The library's builder, on this layer's network. A browser's socket carries no headers: there they
 * arrive with the negotiation, and the token as `access_token`.
 */
export class HubConnectionBuilder extends LibraryBuilder {
  override withUrl(url: string, options: HubOptions | HttpTransportType = {}): LibraryBuilder {
    const { onUnauthorized, ...given } = typeof options === "object" ? options : { transport: options };
    const network = {
      httpClient: new HubHttpClient(onUnauthorized),
      WebSocket: socketClass(),
      timeout: OPENING_TIMEOUT_MS,
    };
    return super.withUrl(url, { ...network, ...given });
  }

  override build(): HubConnection {
    return hubDoubles.shift() ?? failingByTest(super.build());
  }
}

/** A lost answer takes the connection with it. */
function failingByTest(connection: HubConnection): HubConnection {
  const invoke = connection.invoke.bind(connection);
  connection.invoke = (name, ...args) =>
    unlessFailing(
      `hub ${name}`,
      () => invoke(name, ...args),
      () => Promise.reject(new Error(`${name} failed. Refused: {"error":"INTERNAL"}`)),
      () => {
        cutConnections();
        return Promise.reject(
          new Error("Invocation canceled due to the underlying connection being closed."),
        );
      },
    );
  return connection;
}
