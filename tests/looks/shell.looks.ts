import { scenes } from "./stage/scenes";

const FAR_BUILD = 1_000_000_000;

scenes("shell", async ({ page, backend, app, signUp, press, shoot }) => {
  async function demand(update: object) {
    await backend.control("config", { update });
    await app.evaluate((app) => app.reloadAppConfig());
  }

  await signUp();
  await shoot("tabs", "tabs.chats");
  await press("tabs.calls");
  await shoot("calls", "tabs.calls");

  // Signing up has put this offer off already.
  await app.evaluate((app) => app.openRoute("PinSetup", { mode: "onboarding" }));
  await shoot("pinOffer", "pin.setup.later");
  await press("pin.setup.later");

  // Only a phone whose role is not known yet gets here, and the local backend always tells it.
  await app.evaluate((app) => app.openRoute("PrimarySwitch"));
  await shoot("makePrimary", "primarySwitch.makePrimaryTitle");
  await press("common.cancel");

  // A start that has stalled cannot be had on demand from the backend.
  await app.evaluate(({ useBootstrapStore }) => {
    useBootstrapStore.setState({
      phase: "running",
      steps: {
        migrations: { status: "done", required: true },
        config: { status: "failed", required: true, error: "" },
        keys: { status: "skipped", required: true },
        chats: { status: "running", required: true },
        avatars: { status: "pending", required: false },
      },
    });
    useBootstrapStore.getState().markStalled();
  });
  await shoot("bootstrap", page.getByRole("progressbar"));
  await page.getByRole("dialog").getByRole("button").last().click();

  await demand({ recommendedBuild: FAR_BUILD });
  await shoot("softUpdate", "update.softHint");
  await press("update.later");
  await demand({ minBuild: FAR_BUILD });
  await shoot("forcedUpdate", "update.forcedTitle");
});
