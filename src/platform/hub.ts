import {
  type HttpTransportType,
  type HubConnection,
  type IHttpConnectionOptions,
  HubConnectionBuilder as LibraryBuilder,
} from "@microsoft/signalr";
import { hubDoubles } from "./internal/network/hubDoubles";
import { HubHttpClient } from "./internal/network/hubHttpClient";
import { socketClass } from "./internal/network/socket";

export type { HubConnection, ILogger, IRetryPolicy, RetryContext } from "@microsoft/signalr";
export { HubConnectionState, LogLevel } from "@microsoft/signalr";

/**
 * The library's builder, on this layer's network. A browser's socket carries no headers: there they
 * arrive with the negotiation, and the token as `access_token`.
 */
export class HubConnectionBuilder extends LibraryBuilder {
  override withUrl(url: string, options: IHttpConnectionOptions | HttpTransportType = {}): LibraryBuilder {
    const network = { httpClient: new HubHttpClient(), WebSocket: socketClass() };
    return super.withUrl(url, {
      ...network,
      ...(typeof options === "object" ? options : { transport: options }),
    });
  }

  override build(): HubConnection {
    return hubDoubles.shift() ?? super.build();
  }
}
