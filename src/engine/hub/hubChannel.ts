/*
 * Runs one hub connection at a time and replaces it when it fails. `connect` builds a connection
 * and puts it in `current`; the handlers and the code after the awaited start compare themselves
 * with `current`, so a superseded connection changes nothing. A failed start and a close both lead
 * through `scheduleRetry` and its timer back to `connect`. The channel's phase goes to the
 * connection store under `path`, and a demand to upgrade the app halts the retries until it is
 * withdrawn.
 */
import { useConnectionStore } from "../../chatdata/connection/connectionStore";
import { diagLog } from "../../foundation/diagnostics/diagLog";
import { errorMessageOf } from "../../foundation/errors/errorMessage";
import { announceConnection } from "../../foundation/onReturn";
import { setTimer } from "../../platform/clock";
import type { HubConnection } from "../../platform/hub";
import { upgradeSignalFromHubError } from "../../session/config/updateDecision";
import { useUpdateStore } from "../../session/config/updateStore";
import { reportNetworkFailure } from "../../session/transport/endpointStore";
import { buildConnection, isOpen } from "./hubConnection";
import { isNetworkFailure } from "./hubErrors";

export const HUB_RETRY_BASE_MS = 5000;
export const HUB_RETRY_MAX_MS = 60000;

interface HubChannelCallbacks {
  /** For every new connection, before it starts. */
  registerEvents(connection: HubConnection): void;
  /** After every start and every automatic reconnect. */
  onConnected(): void;
  onReconnecting?(): void;
  /** The automatic reconnect gave up, or the server closed the connection. */
  onClosed?(): void;
}

export interface HubChannel {
  /** Completes when the attempt is over, successful or not; at once when one is under way or has succeeded. */
  start(): Promise<void>;
  stop(): Promise<void>;
  /** Runs a pending retry at once. */
  nudge(): void;
  isConnected(): boolean;
  connection(): HubConnection | null;
}

/** Keeps one connection up from `start` to `stop`, and goes on retrying where the hub client would give up. */
export function createHubChannel(
  path: string,
  callbacks: HubChannelCallbacks,
  baseUrl: string,
  tag = "[hub]",
): HubChannel {
  // Set by `start` and cleared by `stop`. `connect` and `scheduleRetry` check it, so a late
  // failure cannot revive a stopped channel.
  let started = false;
  /** Connecting, connected or reconnecting. Whatever any other connection reports is ignored. */
  let current: HubConnection | null = null;
  let retries = 0;
  // Set exactly while a retry is pending: `scheduleRetry` and `nudge` read it as that flag, so it
  // must be cleared whenever the timer fires or is cancelled.
  let cancelRetry: (() => void) | undefined;
  let stopUpgradeWatch: (() => void) | undefined;

  const note = (text: string, cause?: unknown) =>
    diagLog("hub", cause ? `${tag} ${text}: ${errorMessageOf(cause)}` : `${tag} ${text}`);
  const showConnecting = () => useConnectionStore.getState().setChannelPhase(path, "connecting");

  // The phase is set first, so that whoever is told of the connection already finds the channel
  // online in the store.
  function goOnline() {
    useConnectionStore.getState().setChannelPhase(path, "online");
    callbacks.onConnected();
    announceConnection();
  }

  function build(): HubConnection {
    const connection = buildConnection(baseUrl + path, tag);
    // The events are registered before `connect` starts the connection, so a message that arrives
    // right after the start finds its handler.
    callbacks.registerEvents(connection);
    connection.onreconnecting((error) => {
      // `current` stays set while the hub client reconnects by itself, which keeps `connect` from
      // building a second connection beside it.
      if (connection !== current) return;
      note("разрыв, переподключаюсь", error);
      showConnecting();
      callbacks.onReconnecting?.();
    });
    connection.onreconnected((id) => {
      if (connection !== current) return;
      note(`переподключён id=${id ?? "?"}`);
      goOnline();
    });
    connection.onclose((error) => {
      if (connection !== current) return;
      // Must be cleared before the retry, because `connect` does nothing while `current` is set.
      current = null;
      note("закрыт", error);
      noteUpgradeDemand(error);
      showConnecting();
      callbacks.onClosed?.();
      scheduleRetry();
    });
    return connection;
  }

  async function connect(): Promise<void> {
    if (!started || current) return;
    dropRetry();
    showConnecting();
    const connection = build();
    // Assigned before the await: a second `start` then returns at once, and `stop` can find the
    // connection that is still starting.
    current = connection;
    try {
      await connection.start();
    } catch (error) {
      if (connection === current) handleFailedStart(error);
      else note("попытка подключения вытеснена", error);
      return;
    }
    // `stop` was called during the start, yet the connection came up. It no longer belongs to the
    // channel, so it is closed here.
    if (connection !== current) {
      await connection.stop().catch((error) => note("попытка подключения вытеснена", error));
      return;
    }
    retries = 0;
    note(`подключён id=${connection.connectionId ?? "?"}`);
    goOnline();
  }

  function handleFailedStart(error: unknown) {
    current = null;
    console.warn(`${tag} канал не поднялся:`, error);
    // Comes before `scheduleRetry`, which reads the upgrade signal from the same store to decide
    // whether to retry.
    noteUpgradeDemand(error);
    if (isNetworkFailure(error)) void reportNetworkFailure();
    scheduleRetry();
  }

  function scheduleRetry() {
    if (!started || cancelRetry) return;
    // No timer is set here; `connectWhenUpgradeClears` connects once the signal is gone.
    if (useUpdateStore.getState().upgradeSignal) {
      note("повтор не планируется: нужно обновление приложения");
      return;
    }
    // Doubles with each failure in a row: 5, 10, 20 and 40 s, then 60 s, since the next step of 80
    // s exceeds the maximum.
    const delayMs = Math.min(HUB_RETRY_BASE_MS * 2 ** retries, HUB_RETRY_MAX_MS);
    retries += 1;
    note(`повтор через ${delayMs / 1000} с (попытка ${retries})`);
    cancelRetry = setTimer(retry, delayMs);
  }

  function retry() {
    dropRetry();
    void connect();
  }

  function dropRetry() {
    cancelRetry?.();
    cancelRetry = undefined;
  }

  function noteUpgradeDemand(error: unknown) {
    const signal = upgradeSignalFromHubError(error);
    if (!signal) return;
    note("426 UPGRADE_REQUIRED — нужен экран обновления");
    useUpdateStore.getState().noteUpgradeRequired(signal);
  }

  function connectWhenUpgradeClears(): () => void {
    return useUpdateStore.subscribe((state, previous) => {
      // Acts on the change from a signal to none, not on other updates of the store, and leaves an
      // existing connection alone.
      if (!previous.upgradeSignal || state.upgradeSignal || current) return;
      retries = 0;
      void connect();
    });
  }

  return {
    start() {
      started = true;
      stopUpgradeWatch ??= connectWhenUpgradeClears();
      return connect();
    },

    async stop() {
      const connection = current;
      started = false;
      // Cleared before the connection is stopped, so that its `onclose` finds itself superseded
      // and neither calls back nor plans a retry.
      current = null;
      retries = 0;
      dropRetry();
      stopUpgradeWatch?.();
      stopUpgradeWatch = undefined;
      useConnectionStore.getState().forgetChannel(path);
      await connection?.stop().catch((error) => console.warn(`${tag} канал не закрылся штатно:`, error));
    },

    nudge() {
      // Without a pending retry there is nothing to hurry. `retries` is kept, so if this attempt
      // fails too, the next pause still grows.
      if (!cancelRetry) return;
      note("повтор подключения подтолкнут");
      retry();
    },

    isConnected: () => isOpen(current),
    // May still be connecting or reconnecting; `isConnected` tells whether it is open.
    connection: () => current,
  };
}
