import type { HubConnection } from "@microsoft/signalr";

/** Connections that tests have handed in; each is what one `build()` gives. */
export const hubDoubles: HubConnection[] = [];
