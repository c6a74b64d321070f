/*
 * Assembles the state, the store and one shared `Backend` object, then puts an HTTP server with
 * sockets in front of them. `openBackend` prepares everything that needs no network;
 * `startBackend` then listens, and starts the timers only once the port is bound. Requests,
 * sockets and timers all receive the same `Backend`, so they share its state and its clock.
 * Stopping goes from the outside in: timers first, then the connections, and the store last.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import type { Backend } from "./backend";
import { startCallTimers } from "./calls/timers";
import { randomToken } from "./core/secrets";
import { MINUTE_MS } from "./core/time";
import { blobsInMemory, blobsOnDisk } from "./files/blobStore";
import { startHousekeeping } from "./housekeeping";
import { handleRequest } from "./http/router";
import { acceptSockets } from "./http/sockets";
import { startLiveTimer } from "./location/sessions";
import { createTileCutter } from "./maps/tileCutter";
import { enterIdentityKeys } from "./messaging/identityKeys";
import { startMoodTimer } from "./moods/moods";
import { OPERATOR_PATH } from "./operator/operator";
import { type BackendOptions, DEFAULT_GUARDS } from "./settings";
import { emptyState } from "./state/state";
import { holdOutput } from "./state/storage/holdOutput";
import { openStore } from "./state/storage/store";

export { contentSecurityPolicy } from "./http/origins";

const LOOPBACK = "127.0.0.1";
/** Longer than any client keeps an idle connection: one that the server closes first can swallow a request. */
const KEEP_ALIVE_MS = 10 * MINUTE_MS;
/** Node's own five minutes would cut off a large upload on a slow line. */
const REQUEST_LIMIT_MS = 60 * MINUTE_MS;

export interface RunningBackend {
  origin: string;
  /** The path of the operator's page, with its key. */
  operatorPath: string;
  /** Closes every socket and the database. */
  stop(): Promise<void>;
}

function openBackend({
  dataDir,
  testEndpoints,
  guards,
  iceServers = [],
  mapStyles = {},
  log = () => undefined,
}: BackendOptions) {
  const state = emptyState();
  const store = openStore(state, dataDir, log);
  // Given `guards` override the defaults one by one. `sent` exists only with `testEndpoints`, and
  // the operator's key is drawn anew at each start, so a path to the operator's page from an
  // earlier run does not carry over.
  const backend: Backend = {
    state,
    blobs: dataDir ? blobsOnDisk(join(dataDir, "blobs")) : blobsInMemory(),
    guards: { ...DEFAULT_GUARDS, ...guards },
    connections: new Map(),
    hubTickets: new Map(),
    pushSockets: new Map(),
    rooms: new Map(),
    iceServers,
    mapStyles,
    tileCutter: createTileCutter(),
    sent: testEndpoints ? { codes: [], pushes: [] } : undefined,
    recentCodes: [],
    operatorKey: randomToken(),
    configVersion: Date.now(),
    // Reads the offset at each call, so a change to `clockOffsetMs` takes effect at once for
    // whoever asks `now()`: with 60,000, the backend lives one minute ahead.
    now: () => Date.now() + backend.state.clockOffsetMs,
    log,
  };
  enterIdentityKeys(backend);
  return { backend, store };
}

/** Started again on the same `dataDir`, it knows every token, queue and log of the last run. */
export async function startBackend(options: BackendOptions): Promise<RunningBackend> {
  const { port, host = LOOPBACK } = options;
  const { backend, store } = openBackend(options);
  const server = createServer(
    { keepAliveTimeout: KEEP_ALIVE_MS, requestTimeout: REQUEST_LIMIT_MS },
    (request, response) => {
      void handleRequest(backend, options, request, response);
    },
  );
  const dropSockets = acceptSockets(backend, options, server);
  // Registered before `listen`, so no connection can come in without passing through `holdOutput`.
  server.on("connection", (socket) => holdOutput(socket, store));
  // `once` rejects if the server emits an error first, as it does for a port in use. The store is
  // open by then and the caller gets no `stop`, so it has to be closed here.
  await once(server.listen(port, host), "listening").catch((error) => {
    store.close();
    throw error;
  });
  const stopHousekeeping = startHousekeeping(backend);
  const stopMoodTimer = startMoodTimer(backend);
  const stopCallTimers = startCallTimers(backend);
  const stopLiveTimer = startLiveTimer(backend);

  async function shutDown() {
    stopHousekeeping();
    stopMoodTimer();
    stopCallTimers();
    stopLiveTimer();
    // The server emits "close" only when its last connection has ended, and an idle one could hold
    // that back for the whole keep-alive time. `closeAllConnections` does not reach upgraded
    // sockets, so `dropSockets` must run before `closed` is awaited alone.
    const closed = once(server.close(), "close");
    server.closeAllConnections();
    await Promise.all([closed, dropSockets(), backend.tileCutter.stop()]);
    store.close();
  }

  let stopping: Promise<void> | undefined;
  const address = server.address() as AddressInfo;
  return {
    origin: `http://${host.includes(":") ? `[${host}]` : host}:${address.port}`,
    operatorPath: `${OPERATOR_PATH}?key=${backend.operatorKey}`,
    stop() {
      // A second call gets the promise of the first, so nothing is stopped or closed twice.
      stopping ??= shutDown();
      return stopping;
    },
  };
}
