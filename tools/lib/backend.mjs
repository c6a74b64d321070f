import { once } from "node:events";
import { createServer } from "node:net";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { fail, must, root, run } from "./commands.mjs";
import { printLogLine } from "./terminal.mjs";

/** The browser keeps a phone's storage by origin, so the port must be the same at every start. */
export const appPort = Number(process.env.PORT ?? 4600);

const BUNDLE_DIR = ".build/backend";

/** The page can read these, so nothing else of the environment may join them. */
const BUILD_VALUE_NAMES = [
  "API_BASE_URL",
  "API_FALLBACK_URLS",
  "APP_STORE_ID",
  "APPMETRICA_API_KEY",
  "GOOGLE_WEB_CLIENT_ID",
  "GOOGLE_IOS_CLIENT_ID",
  "SERVICE_SIGNING_KEYS",
  "TERMS_URL",
  "CONSENT_URL",
  "PRIVACY_URL",
  "DIAGNOSTICS_MENU",
  "COPYRIGHT_CONTACT_EMAIL",
];

function buildValuesFromEnvironment() {
  return Object.fromEntries(Object.entries(process.env).filter(([name]) => BUILD_VALUE_NAMES.includes(name)));
}

const listsIn = (...names) => names.flatMap((name) => process.env[name]?.split(",") ?? []);

/** The backend would leave out a wrong one, and only the phones behind that name would miss it. */
function allowedOriginsFromEnvironment() {
  const origins = listsIn("ALLOWED_ORIGINS").filter((entry) => entry.trim());
  const wrong = origins.find((entry) => !URL.canParse(entry) || !/^\s*https?:/i.test(entry));
  return wrong
    ? fail(`ALLOWED_ORIGINS needs origins such as https://laptop.local, and not ${wrong}`)
    : origins;
}

function iceServersFromEnvironment() {
  const advice = 'ICE_SERVERS must be a JSON list such as [{"urls":"stun:stun.example.org"}].';
  try {
    const servers = JSON.parse(process.env.ICE_SERVERS || "[]");
    return servers.every(({ urls }) => urls) ? servers : fail(advice);
  } catch {
    return fail(advice);
  }
}

/** Asked before anything is built: the port's holder may be another Zuna, which serves from the same folder. */
export async function requireFreePort() {
  const probe = createServer();
  await once(probe.listen(appPort, "127.0.0.1"), "listening").catch(({ code }) =>
    fail(
      code === "EADDRINUSE"
        ? `Port ${appPort} is in use: stop what runs there, or set PORT to another. A second Zuna needs a folder of its own.`
        : `Port ${appPort} cannot be opened (${code}): set PORT to another.`,
    ),
  );
  await once(probe.close(), "close");
}

/** Node 20 does not run TypeScript, so the backend is bundled first. */
export async function launchBackend({ port, pages }) {
  await must(
    run("vite", ["build", "--ssr", "backend/server.ts", "--outDir", BUNDLE_DIR, "--logLevel", "warn"]),
  );
  const { startBackend, contentSecurityPolicy } = await import(
    pathToFileURL(join(root, BUNDLE_DIR, "server.js")).href
  );
  const options = {
    port,
    pages,
    dataDir: join(root, ".data"),
    buildValues: buildValuesFromEnvironment(),
    allowedOrigins: allowedOriginsFromEnvironment(),
    outsideAddresses: listsIn("OUTSIDE_ADDRESSES"),
    mapStyles: { light: process.env.MAP_STYLE_URL, dark: process.env.MAP_STYLE_DARK_URL },
    iceServers: iceServersFromEnvironment(),
    testEndpoints: process.env.TEST_ENDPOINTS === "1",
    logRequests: process.env.LOG_REQUESTS === "1",
    log: printLogLine,
  };
  const running = await startBackend(options).catch(({ message }) => fail(message));
  return { ...running, policyWith: (scriptNonce) => contentSecurityPolicy(options, scriptNonce) };
}

/** Ctrl-C can arrive twice, from the terminal and from npm; the second must not cut the saving short. */
export function stopOnSignal(stop) {
  let isStopping = false;
  for (const signal of ["SIGINT", "SIGTERM", "SIGHUP"]) {
    process.on(signal, () => {
      if (isStopping) return;
      isStopping = true;
      void stop().then(() => process.exit(0));
    });
  }
}
