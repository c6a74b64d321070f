import { uuid } from "../../src/platform/random";
import type { TestBackend } from "../support/backend";
import { pause, soon } from "./clock";
import { type App, type FailCall, startApp } from "./phone";

/** A user presses a button so often before they give up. */
const MAX_PRESSES = 4;
const PAUSE_BETWEEN_PRESSES_MS = 3000;

export type Device = ReturnType<typeof newDevice>;

/** Gives the value, or fails with the claim if there is none. */
export function must<Value>(value: Value, claim: string): Exclude<Value, undefined | null | false> {
  if (value === undefined || value === null || value === false) throw new Error(`not so: ${claim}`);
  return value as Exclude<Value, undefined | null | false>;
}

/** A phone or a tablet in the hands of its user, who finds everything by the words on the screen. */
export function newDevice(
  backend: TestBackend,
  name: string,
  failCall: FailCall,
  /** Is given the app at each start, before any of its services run. */
  watch: (app: App) => void = () => {},
) {
  const storage = `${name}-${uuid()}`;
  let running: App | undefined;
  let stopServices = () => {};

  const app = () => must(running, `${name}'s app runs`);
  const chats = () => Object.values(app().useChatStore.getState().conversations);

  function kill(): void {
    running?.testPlatform.kill();
    stopServices();
    running = undefined;
  }

  async function start(): Promise<void> {
    kill();
    running = await startApp(storage, backend.origin, failCall);
    running.testPlatform.device.set({ localeIdentifier: "en-GB" });
    watch(running);
    stopServices = running.startAppServices();
    await soon(() => must(app().useAuthStore.getState().isInitialized, `${name}'s session is restored`));
  }

  function closeAlerts() {
    const { alerts } = app().testPlatform;
    const shown = [...alerts.shown];
    for (const { buttons } of shown) alerts.press(must(buttons[0], "an alert has a button").text);
    return shown;
  }

  /**
   * Presses a button as a user would: again when the app says that it has failed, unless the screen shows it done
   * all the same.
   */
  async function press(action: (app: App) => unknown, isDone?: (app: App) => unknown): Promise<void> {
    closeAlerts();
    for (let presses = 1; ; presses++) {
      try {
        await action(app());
        const [told] = closeAlerts();
        if (!told) return;
        throw new Error(`${name} is told "${told.title}: ${told.message}"`);
      } catch (error) {
        if (presses === MAX_PRESSES) throw error;
        await pause(PAUSE_BETWEEN_PRESSES_MS);
        if (isDone && (await isDone(app()))) return;
      }
    }
  }

  /** Waits until the chat is in the list. */
  const chat = (title: string) =>
    soon(() => {
      const titles = chats().map(({ id }) => app().chatTitleFor(id));
      return must(chats()[titles.indexOf(title)], `${name} has the chat "${title}" among [${titles}]`);
    });

  const messages = async (title: string) => app().chatDbLazy.getRecentMessages((await chat(title)).id, 1000);

  const message = (title: string, body: string) =>
    soon(async () => {
      const rows = await messages(title);
      const bodies = rows.map((row) => row.body);
      return must(rows[bodies.indexOf(body)], `${name} has "${body}" in "${title}" among [${bodies}]`);
    });

  return {
    ...{ name, backend, start, kill, press, chat, messages, message },
    isRunning: () => running !== undefined,
    get app() {
      return app();
    },
    get userId() {
      return must(app().useAuthStore.getState().user, `${name} is signed in`).id;
    },
  };
}
