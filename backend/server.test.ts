/*
 * Tests the server from outside, over HTTP and raw sockets: its API errors, the hosts and origins
 * it answers, the limits of the hub's socket, the pages it serves, and how the process starts,
 * saves and outlives failures. The tests get a backend from backendPerTest, set up with the page
 * folder made at the top, and the last group starts further servers where it needs other settings
 * or a data folder. The server runs in this same process, which is why tests can fake its clock
 * and timers and measure its memory.
 */
import { once } from "node:events";
import { cpSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { request } from "node:http";
import { connect } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { json } from "node:stream/consumers";
import { afterAll, describe, expect, it, onTestFinished, vi } from "vitest";
import { WebSocket } from "ws";
import { startTestBackend } from "../tests/support/backend";
import { backendPerTest, PASSWORD, type Person, signIn, signUp } from "../tests/support/wireClient";
import { MINUTE_MS, SECOND_MS } from "./core/time";
import { startBackend } from "./server";

const folder = mkdtempSync(join(tmpdir(), "zuna-pages-"));
const pages = join(folder, "dist");
mkdirSync(join(pages, "assets"), { recursive: true });
// Each file holds its own name as content. "dist-secret" lies beside "dist" and begins with the
// same letters, so a check that only compares the start of the path would serve it.
for (const file of ["dist/index.html", "dist/assets/olm-1a2b.wasm", "dist-secret"])
  writeFileSync(join(folder, file), file);
afterAll(() => rmSync(folder, { recursive: true }));

const backend = backendPerTest({
  pages,
  allowedOrigins: ["https://friend.example"],
  outsideAddresses: ["https://maps.example/style.json?key=1", "*"],
  buildValues: { TERMS_URL: "https://example.com/terms" },
});

const get = (path: string, headers = {}) => fetch(backend.origin + path, { headers });
const post = (path: string, body: string, headers = {}) =>
  fetch(backend.origin + path, { method: "POST", body, headers });
const bearer = ({ tokens }: Person) => ({ authorization: `Bearer ${tokens.accessToken}` });

describe("the API", () => {
  // "constructor" would be found by a plain lookup in an object, since it is inherited. "null" is
  // valid JSON, yet no record. The long body has 65,537 bytes, one more than 64 KiB, and comes
  // without a token.
  it.each([
    ["an unknown method", "/api/auth.nothing", "{}", 404, "NOT_FOUND"],
    ["a name that every object has", "/api/constructor", "{}", 404, "NOT_FOUND"],
    ["broken JSON", "/api/auth.signIn", "{", 400, "INPUT_INVALID"],
    ["a body that is no record", "/api/auth.signIn", "null", 400, "INPUT_INVALID"],
    ["a wrong type", "/api/auth.signIn", '{"login":1,"password":"","deviceId":"d"}', 400, "INPUT_INVALID"],
    ["a stranger's body over 64 KiB", "/api/auth.signIn", " ".repeat(2 ** 16 + 1), 413, "INPUT_INVALID"],
    ["a missing token", "/api/auth.logOut", "", 401, "UNAUTHORIZED"],
  ])("refuses %s", async (_, path, body, status, error) => {
    const response = await post(path, body);
    expect([response.status, (await response.json()).error]).toEqual([status, error]);
    // Refusals carry the version too, so a client learns of a new configuration even from a failed
    // call.
    expect(response.headers.get("x-config-version")).toMatch(/^\d+$/);
  });

  it("answers 304 to the same account only", async () => {
    const [alice, boris] = await Promise.all([signUp(backend, "alice"), signUp(backend, "boris")]);
    const path = "/api/contacts.getContacts";
    // Both people send alice's tag. Neither has added a contact, so a tag made from the content
    // alone could match for boris as well.
    const cached = { "if-none-match": (await get(path, bearer(alice))).headers.get("etag") };
    const answers = await Promise.all(
      [alice, boris].map((person) => get(path, { ...bearer(person), ...cached })),
    );
    expect(answers.map(({ status }) => status)).toEqual([304, 200]);
  });

  it("turns an old build away from calls and hub, under a new configuration version", async () => {
    const versionOf = ({ headers }: Response) => Number(headers.get("x-config-version"));
    const before = await get("/api/health");
    // The limit itself is still allowed: build 9 is refused and build 10 is served.
    await backend.control("config", { refuseBelow: 10, update: { storeUrl: "https://example.com" } });

    const refused = await get("/api/help.getConfig", { "x-app-build": "9" });
    expect(await refused.json()).toEqual({
      error: "UPGRADE_REQUIRED",
      minBuild: 10,
      storeUrl: "https://example.com",
    });
    expect(versionOf(refused)).toBeGreaterThan(versionOf(before));
    expect((await post("/hub/app/negotiate", "", { "x-app-build": "9" })).status).toBe(426);
    expect((await get("/api/help.getConfig", { "x-app-build": "10" })).status).toBe(200);
  });
});

describe("who may call", () => {
  const FRIEND = "https://friend.example";

  // A host among the headers replaces the one that request() would take from the URL, so the
  // server is reached here under another name. resume() throws the body away and gives back the
  // response, whose status and headers stay readable.
  async function answerTo(path: string, headers: Record<string, string>) {
    const [response] = await once(request(backend.origin + path, { headers }).end(), "response");
    return response.resume();
  }

  it.each([
    ["another name of this machine", { host: "localhost:1", origin: "http://localhost:1" }, 200],
    ["an origin that the settings name", { origin: FRIEND }, 200],
    ["the host of such an origin", { host: "friend.example", origin: FRIEND }, 200],
    ["a foreign origin", { origin: "http://elsewhere.example" }, 403],
    ["another port of this machine", { origin: "http://127.0.0.1:1" }, 403],
    ["a sandboxed page", { origin: "null" }, 403],
    ["a foreign name that points here", { host: "elsewhere.example" }, 503],
    ["a name that only begins like an address", { host: "127.0.0.1.example" }, 503],
  ])("%s", async (_, headers: Record<string, string>, status) => {
    const answer = await answerTo("/api/health", headers);
    expect(answer.statusCode).toBe(status);
    // The header is due only when the friend's page calls across origins. With the host
    // friend.example the same origin is the server's own, and no header is sent.
    expect(answer.headers["access-control-allow-origin"]).toBe(
      !headers.host && headers.origin === FRIEND ? FRIEND : undefined,
    );

    // The same rules must hold for an upgrade. An opened socket counts as 200; otherwise once()
    // rejects with the socket's error, whose text names the HTTP status.
    const socket = new WebSocket(`${backend.origin.replace("http", "ws")}/push?token=t`, { headers });
    const outcome = await once(socket, "open").then(() => 200, String);
    expect(String(outcome)).toContain(status);
  });

  // The claimed protocol contradicts the settings in both rows, and the answer must not follow it:
  // friend.example stays https although http is claimed, and localhost stays http although https
  // is claimed.
  it.each([
    ["friend.example", "http", FRIEND],
    ["localhost:1", "https", "http://localhost:1"],
  ])(
    "who asks %s is given addresses as the settings know it, and not as %s",
    async (host, claimed, origin) => {
      const headers = { host, "x-forwarded-proto": claimed };
      const asked = request(`${backend.origin}/api/help.getConfig`, { headers }).end();
      const [answer] = await once(asked, "response");
      // Only the origin is filled in here; {userName} has no dollar sign and is expected
      // literally.
      expect(await json(answer)).toMatchObject({ profileLinkUrl: `${origin}/u/{userName}` });
    },
  );

  it("leaves the test endpoints to the server's own origin", async () => {
    expect((await answerTo("/test/codes", { origin: FRIEND })).statusCode).toBe(404);
    expect((await answerTo("/test/codes", { host: "friend.example" })).statusCode).toBe(404);
  });
});

describe("the hub's socket", () => {
  const open = (ticket: string) =>
    new WebSocket(`${backend.origin.replace("http", "ws")}/hub/app?id=${ticket}`);
  // The separator \x1e ends each record of the hub's JSON protocol, so one frame can hold the
  // handshake and further records behind it.
  const HANDSHAKE = '{"protocol":"json","version":1}\x1e';

  // Stops before the handshake, so that each test decides when to send it and what comes with it.
  async function openFor(person: Person) {
    const { connectionToken } = await (await post("/hub/app/negotiate", "", bearer(person))).json();
    const socket = open(connectionToken);
    await once(socket, "open");
    return { socket, connectionToken };
  }

  it("opens once for a ticket, and nonsense closes it and nothing else", async () => {
    const alice = await signUp(backend, "alice");
    const { socket, connectionToken } = await openFor(alice);
    await expect(once(open(connectionToken), "open")).rejects.toThrow("404");

    socket.send(`${HANDSHAKE}nonsense\x1e`);
    await once(socket, "close");
    // A new connection that gets its answer shows that the server and alice's session have
    // outlived the nonsense.
    await (await alice.connect()).invoke("Ping");
  });

  // The pings come to 1.1 million characters in 100,000 records. The nested lists are a single
  // record, so a limit on the number of records alone would not catch them.
  it.each([
    ["empty records", "\x1e".repeat(100_000)],
    ["pings", '{"type":6}\x1e'.repeat(100_000)],
    ["one ping with lists in lists", `{"type":6,"lists":${"[".repeat(100_000)}${"]".repeat(100_000)}}\x1e`],
  ])("is cut when a frame holds far more than a client has to send, were it only %s", async (_, records) => {
    const { socket } = await openFor(await signUp(backend, "alice"));
    socket.send(HANDSHAKE + records);
    await once(socket, "close");
  });

  it("is cut when it asks for more after seconds of work in one frame, but not for a long backlog", async () => {
    const { socket } = await openFor(await signUp(backend, "alice"));
    let now = performance.now();
    // Every look at the clock now finds it 1.5 seconds further on, so that handling one record
    // seems to take seconds. The handshake goes alone and is awaited, and then two pings in one
    // frame are enough to be cut.
    vi.spyOn(performance, "now").mockImplementation(() => (now += 1.5 * SECOND_MS));
    onTestFinished(() => void vi.restoreAllMocks());
    socket.send(HANDSHAKE);
    await once(socket, "message");
    socket.send('{"type":6}\x1e'.repeat(2));
    await once(socket, "close");
  });

  it("lets others in between the frames that a client sends all at once", async () => {
    const [alice, boris] = await Promise.all([signUp(backend, "alice"), signUp(backend, "boris")]);
    const hub = await boris.connect();
    const { socket } = await openFor(alice);
    let answers = 0;
    const answered = new Promise<void>((resolve) => {
      socket.on("message", (frame) => {
        // One frame may carry several answers. Splitting at the mark gives one part more than
        // there are marks: two answers make three parts.
        answers += frame.toString().split('"type":3').length - 1;
        if (answers > 0) resolve();
      });
    });
    socket.send(HANDSHAKE);
    const ping = JSON.stringify({ type: 1, target: "Ping", arguments: [], invocationId: "1" });
    for (let n = 0; n < 500; n++) socket.send(`${ping}\x1e`);
    // The first answer shows that alice's backlog is being worked on. Boris's ping must then come
    // back before half of her 500 are answered, or she has kept him waiting.
    await answered;
    await hub.invoke("Ping");
    expect(answers).toBeLessThan(250);
  });

  it("that waited out the end of its session does not get into the next one", async () => {
    const alice = await signUp(backend, "alice");
    const { socket } = await openFor(alice);
    await alice.call("auth.logOut");
    // Signing in on the same device id puts a new session where the old one was, so finding the
    // device is not enough to let the waiting socket in.
    await signIn(backend, "alice", alice.deviceId);

    socket.send(HANDSHAKE);
    const outcomes = ["message", "close"].map((event) => once(socket, event).then(() => event));
    // A message would mean that the handshake was accepted, so the close has to come first.
    expect(await Promise.race(outcomes)).toBe("close");
  });

  it("is cut when it asks for far more than it reads", async () => {
    const alice = await signUp(backend, "alice");
    const { conversationId } = await alice.call("chat.createGroup", {
      randomId: "r",
      title: "g",
      userIds: [],
    });
    for (let n = 0; n < 80; n++) {
      // Padding both ids to 128 characters makes the 80 pins hold 80 × 256 = 20,480 characters of
      // ids, so that a short request can bring a long answer.
      const target = { senderId: `${n}`.padEnd(128), msgId: `${n}`.padEnd(128) };
      await alice.call("chat.updatePinnedMessage", { conversationId, target, scope: "self", pinned: true });
    }
    const { socket } = await openFor(alice);
    const askForPage = JSON.stringify({
      type: 1,
      target: "Subscribe",
      arguments: ["1", 100],
      invocationId: "1",
    });
    socket.send(HANDSHAKE + `${askForPage}\x1e`.repeat(4000));
    await once(socket, "close");
  });
});

describe("the pages", () => {
  /** On one line, all at once. */
  function ask(...paths: string[]) {
    const { host, hostname, port } = new URL(backend.origin);
    // Nothing reads from this socket unless the caller does, so an answer backs up towards the
    // server.
    const socket = connect(Number(port), hostname);
    onTestFinished(() => void socket.destroy());
    socket.write(paths.map((path) => `GET ${path} HTTP/1.1\r\nHost: ${host}\r\n\r\n`).join(""));
    return socket;
  }

  // The page has to be checked again on each use, while a file under assets may be kept for
  // 31,536,000 seconds, which is 365 days.
  it.each([
    ["/?profile=anna", "text/html; charset=utf-8", "no-cache"],
    ["/assets/olm-1a2b.wasm", "application/wasm", "public, max-age=31536000, immutable"],
  ])("serve %s", async (path, type, caching) => {
    const { headers } = await get(path);
    expect([headers.get("content-type"), headers.get("cache-control")]).toEqual([type, caching]);
  });

  // The encoded slashes keep fetch from resolving the dots itself, so they reach the server as
  // written. "/assets" is a folder, %00 is a NUL character, and %zz is no valid escape and makes
  // decodeURIComponent throw; each must end as a plain 404.
  it.each([
    "/..%2fdist-secret",
    "/assets/%2e%2e%2f%2e%2e%2fdist-secret",
    "/assets",
    "/%00",
    "/%zz",
    "/gone.js",
  ])("have nothing at %s", async (path) => expect((await get(path)).status).toBe(404));

  it("take the room of one script however many ask for it and never read it", async () => {
    const bytes = 32 * 2 ** 20;
    writeFileSync(join(pages, "assets/entry-3c4d.js"), Buffer.alloc(bytes));
    // Taken after the file is written, so that the test's own buffer is already counted. Five
    // separate copies would add 160 MiB, and the limit is 64 MiB.
    const { arrayBuffers } = process.memoryUsage();
    const strangers = Array.from({ length: 5 }, () => ask("/assets/entry-3c4d.js"));
    await Promise.all(strangers.map((socket) => once(socket, "readable")));
    expect(process.memoryUsage().arrayBuffers - arrayBuffers).toBeLessThan(2 * bytes);
  });

  it("may reach the outside addresses of the settings, but take no scripts from there", async () => {
    const policy = (await get("/")).headers.get("content-security-policy")?.split("; ");
    // The directive must match as a whole. Of the first address only the origin is left, once for
    // https and once for wss, and the "*" of the settings adds nothing.
    expect(policy).toContain("connect-src 'self' blob: data: https://maps.example wss://maps.example");
    expect(policy).toContain("script-src 'self' 'wasm-unsafe-eval'");
  });

  it("get the build values, with the public key of the notices", async () => {
    const page = {};
    // The parameter named globalThis hides the real one, so what the script sets lands in the page
    // object and not in the test process.
    new Function("globalThis", await (await get("/build-values.js")).text())(page);
    expect(page).toEqual({
      BUILD_VALUES: {
        TERMS_URL: "https://example.com/terms",
        SERVICE_SIGNING_KEYS: expect.stringMatching(/^[A-Za-z0-9+/]{43}$/),
      },
    });
  });
});

describe("the process", () => {
  it("says so when the port is taken", async () => {
    const port = Number(new URL(backend.origin).port);
    await expect(startBackend({ port })).rejects.toMatchObject({ code: "EADDRINUSE" });
  });

  it("has no test endpoints unless asked", async () => {
    // Port 0 lets the system choose a free one.
    const plain = await startBackend({ port: 0 });
    onTestFinished(plain.stop);
    expect((await fetch(`${plain.origin}/test/codes`)).status).toBe(404);
  });

  it("gives a body a minute to arrive, so that half-sent ones do not fill the memory, and an upload its time", async () => {
    const alice = await signUp(backend, "alice");
    const { uploadUrl } = await alice.call("account.uploadProfilePhoto", { sizeFull: 4, sizeSmall: 1 });
    // Faked only now, so that signing up and asking for the upload address still ran on real
    // timers.
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    onTestFinished(() => void vi.useRealTimers());
    const { host, hostname, port } = new URL(backend.origin);
    // One is being read, and the other has its refusal already.
    const calls = ["auth.signIn", "an.unknownCall"].map((name) => {
      const socket = connect(Number(port), hostname).resume();
      // Four bytes are announced and two are sent, so the body stays unfinished.
      socket.write(`POST /api/${name} HTTP/1.1\r\nHost: ${host}\r\nContent-Length: 4\r\n\r\n{}`);
      return new Promise((cut) => socket.on("close", cut));
    });
    const upload = request(uploadUrl, { method: "PUT", headers: { "content-length": 4 } });
    const uploaded = once(upload, "response");
    await new Promise((sent) => upload.write("{}", sent));
    // Only the server's own timers for the bodies wait here.
    await vi.waitUntil(() => vi.getTimerCount() === calls.length);
    vi.advanceTimersByTime(MINUTE_MS);
    await Promise.all(calls);

    // The missing two bytes still complete the upload after the minute has passed.
    upload.end("{}");
    expect(await uploaded).toMatchObject([{ statusCode: 200 }]);
  });

  it.each([
    ["a phone that waits for pushes", "/push?token=any"],
    ["a member of a call", "/rooms/any?jwt=forged"],
  ])("hangs up on whoever passes for %s and begins a long frame", async (_, path) => {
    const { host, hostname, port } = new URL(backend.origin);
    const socket = connect(Number(port), hostname).resume();
    const request = [`GET ${path} HTTP/1.1`, `Host: ${host}`, "Connection: Upgrade", "Upgrade: websocket"];
    const greeting = ["Sec-WebSocket-Version: 13", `Sec-WebSocket-Key: ${"A".repeat(22)}==`];
    // The two empty strings at the end make the blank line that closes the headers.
    socket.write([...request, ...greeting, "", ""].join("\r\n"));
    // The frame announces 20 MiB in a length of eight bytes, written as 16 hex digits, and none of
    // its content follows. The server has to hang up without waiting for it.
    const lengthInHex = (20 * 2 ** 20).toString(16).padStart(16, "0");
    socket.write(Buffer.from(`82ff${lengthInHex}00000000`, "hex"));
    await once(socket, "close", { signal: AbortSignal.timeout(10_000) });
  });

  it("has on disk what it has answered, without waiting to be stopped", async () => {
    const dataDir = mkdtempSync(join(folder, "data-"));
    const saving = await startTestBackend({ dataDir });
    onTestFinished(saving.stop);
    await signUp(saving, "alice");

    // The copy is what a kill at this moment would leave.
    cpSync(dataDir, `${dataDir}-copy`, { recursive: true });
    const revived = await startTestBackend({ dataDir: `${dataDir}-copy` });
    onTestFinished(revived.stop);
    await signIn(revived, "alice", "another-phone");
  });

  it("outlives a request that crashes, and keeps secrets out of its log and its file", async () => {
    const lines: string[] = [];
    const dataDir = mkdtempSync(join(folder, "data-"));
    // Where the pictures' folder should be stands a file.
    writeFileSync(join(dataDir, "blobs"), "");
    const logged = await startTestBackend({ dataDir, logRequests: true, log: (line) => lines.push(line) });
    onTestFinished(logged.stop);

    const alice = await signUp(logged, "alice");
    const { uploadUrl } = await alice.call("account.uploadProfilePhoto", { sizeFull: 1, sizeSmall: 1 });
    const crashed = await fetch(uploadUrl, { method: "PUT", body: "x" });
    expect([crashed.status, await crashed.json()]).toEqual([500, { error: "INTERNAL" }]);
    await alice.connect();
    // Stopped before the file is read, so that the search covers what is written on stopping too.
    await logged.stop();

    // In latin1 each byte becomes one character, so text inside the binary file can be found.
    const written = lines.join("\n") + readFileSync(join(dataDir, "state.db"), "latin1");
    // Proves that requests were logged at all; with an empty log the search below would pass for
    // nothing.
    expect(written).toContain("POST /api/auth.signUp 200");
    for (const secret of [PASSWORD, ...Object.values(alice.tokens), uploadUrl.split("/").at(-1)!]) {
      expect(written).not.toContain(secret);
    }
  });
});
