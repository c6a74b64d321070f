/*
 * Runs the app's HTTP client, hub, transfers, avatar cache and pushes, mostly against real servers
 * on the local machine. `serve` starts such a server and routes the made-up `API` origin to it;
 * setting that route to null later makes the server unreachable. The avatar tests script the
 * answers to transfers instead. Where time matters, only `setTimeout` and `clearTimeout` are
 * faked, so that real sockets go on working while a test moves the clock.
 */
import { once } from "node:events";
import { createServer, type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import { buffer } from "node:stream/consumers";
import { afterEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { type WebSocket, WebSocketServer } from "ws";
import { pngBomb } from "../../tests/support/pictures";
import { later } from "../../tests/support/scriptedPhone";
import { AvatarCache } from "./avatarCache";
import { cacheDir, readText } from "./files";
import { type AxiosError, createHttp, requestOf } from "./http";
import { HubConnectionBuilder, LogLevel } from "./hub";
import { Messaging } from "./push";
import { testPlatform } from "./testing";
import { transfer } from "./transfers";

const API = "https://api.test";
/**
 * For waits that depend on several real round trips, which can outlast the default limit of
 * `vi.waitFor`.
 */
const PATIENT = { timeout: 10_000 };

/** Starts a server and leads `API` to it. */
async function serve(listener: RequestListener = () => {}) {
  // Port 0 lets the system pick a free one, so test files can run side by side. The default
  // listener never answers a request.
  const server = createServer(listener).listen(0, "127.0.0.1");
  const sockets = new WebSocketServer({ server });
  await once(server, "listening");
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  testPlatform.network.route(API, origin);
  // WebSockets are terminated separately, because `closeAllConnections` leaves upgraded
  // connections open.
  onTestFinished(() => {
    for (const socket of sockets.clients) socket.terminate();
    server.close().closeAllConnections();
  });
  return { origin, sockets };
}

afterEach(() => {
  testPlatform.reset();
  vi.useRealTimers();
});

it("sends lists as repeated names, and hands back a failed request that can be sent again", async () => {
  // The body repeats the url that arrived, so the test can read how the parameters were written:
  // the list as `id=1&id=2`, and `after`, being null, not at all.
  await serve((request, response) => response.writeHead(401).end(request.url));
  const http = createHttp({ baseURL: `${API}/api` });
  // Turns the rejection into a value to inspect. A request that unexpectedly succeeds gives a
  // response instead, and the checks on it then fail.
  const failure = (request: Promise<unknown>) => request.catch((error) => error) as Promise<AxiosError>;

  const refused = await failure(http.get("/users", { params: { id: [1, 2], after: null } }));
  expect(refused.response).toMatchObject({ status: 401, data: "/api/users?id=1&id=2" });

  testPlatform.network.route(API, null);
  // The request taken from the first error is sent again, now without a server, so it ends with a
  // network error and no response.
  const unanswered = await failure(http.request(requestOf(refused)!));
  expect([unanswered.code, unanswered.response]).toEqual(["ERR_NETWORK", undefined]);
});

describe("the hub", () => {
  const build = () =>
    new HubConnectionBuilder()
      .withUrl(`${API}/hub`, { accessTokenFactory: () => "token" })
      .configureLogging(LogLevel.None)
      .build();

  // WebSockets are the only transport offered, so the client has no other to fall back on when the
  // socket fails.
  const availableTransports = [{ transport: "WebSockets", transferFormats: ["Text"] }];
  const negotiate: RequestListener = (_, response) =>
    response.end(JSON.stringify({ connectionId: "1", availableTransports }));

  it("connects along its route, and breaks when the server goes out of reach", async () => {
    const { sockets } = await serve(negotiate);
    sockets.on("connection", (socket) => socket.once("message", () => socket.send("{}\u001e")));
    const hub = build();
    await hub.start();
    // Registered before the route is cut, so that the closing cannot be missed.
    const closed = new Promise((resolve) => hub.onclose(resolve));
    testPlatform.network.route(API, null);
    expect(await closed).toBeInstanceOf(Error);
  });

  // The server falls silent at one of two points: it leaves the negotiation request open, or it
  // negotiates and then leaves the socket's upgrade undecided.
  it.each(["negotiation", "socket"])("waits 15 s for the answer to its %s", async (lost) => {
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    const arrived = later();
    const { sockets } = await serve(lost === "negotiation" ? () => arrived.resolve() : negotiate);
    // The unused second parameter matters: with two parameters `ws` waits for the callback to be
    // called, and here it never is. With one, the return value would decide at once.
    sockets.options.verifyClient = (_, _answer) => arrived.resolve();
    // The expectation is attached before the clock moves, so the rejection has a handler when it
    // comes.
    const started = expect(build().start()).rejects.toThrow();
    // The clock moves only after the request has reached the server, when the client is surely
    // waiting for the answer.
    await arrived.promise;
    vi.advanceTimersByTime(15_000);
    await started;
  });

  it("names the status of a refused negotiation, by which callers tell it from a dead network", async () => {
    await serve((_, response) => response.writeHead(401).end());
    // The same call is made against a server that refuses and then against none. The status may
    // appear in the message only in the first case.
    await expect(build().start()).rejects.toThrow("Status code '401'");
    testPlatform.network.route(API, null);
    await expect(build().start()).rejects.not.toThrow("Status code");
  });
});

describe("a transfer", () => {
  const path = `${cacheDir}/blob`;
  const download = { method: "GET", url: `${API}/blob`, toPath: path } as const;

  it("uploads the file as it is, and resolves with any status", async () => {
    let received = "";
    await serve((request, response) => {
      // The body is read to its end before answering, so `received` is complete when the transfer
      // resolves. A 413 is still a result, not an error.
      void buffer(request).then((body) => {
        received = body.toString();
        response.writeHead(413).end();
      });
    });
    testPlatform.files.put(path, "ciphertext");
    const { done } = transfer({ method: "PUT", url: `${API}/blob`, fromPath: path });
    expect([await done, received]).toEqual([{ status: 413 }, "ciphertext"]);
  });

  it("outlasts its idle limit for as long as bytes move", async () => {
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    let sendByte = () => {};
    await serve((_, response) => {
      sendByte = () => response.write("x");
      response.writeHead(200, { "Content-Length": 5 }).write("x");
    });
    // Each report moves the clock by 59 s, one less than the limit, and then asks for the next
    // byte. Two reports already make 118 s, so the download finishes only if every arrival
    // restarts the idle timer.
    const onProgress = vi.fn((done: number, total: number) => {
      vi.advanceTimersByTime(59_000);
      // The server writes the first byte itself and this adds the others, stopping at the
      // announced five.
      if (done < total) sendByte();
    });
    expect(await transfer({ ...download, idleTimeoutMs: 60_000, onProgress }).done).toEqual({ status: 200 });
    expect(onProgress).toHaveBeenLastCalledWith(5, 5);
    expect(await readText(path)).toBe("xxxxx");
  });

  // Four of eight announced bytes arrive, and the progress they cause sets off the end under test.
  // That guarantees that the transfer is under way when it is broken.
  it.each(["TIMEOUT", "CANCELLED", "NETWORK"] as const)("that ends half-way fails with %s", async (code) => {
    vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
    let breakLine = () => {};
    await serve((_, response) => {
      breakLine = () => response.destroy();
      response.writeHead(200, { "Content-Length": 8 }).write("half");
    });
    const ends = {
      TIMEOUT: () => vi.advanceTimersByTime(60_000),
      // `running` is declared further down, which works because this runs on progress, after the
      // assignment.
      CANCELLED: () => running.cancel(),
      NETWORK: () => breakLine(),
    };
    const running = transfer({ ...download, idleTimeoutMs: 60_000, onProgress: () => void ends[code]() });
    await expect(running.done).rejects.toMatchObject({ code });
    // The part received stays on disk, which is what lets a later transfer continue it.
    expect(await readText(path)).toBe("half");
  });

  // The file already holds the 5 bytes of "half ", so the request asks for "bytes=5-". A 206
  // brings 4 more to append, while a 200 brings all 9, which must replace the old ones and not
  // follow them.
  it.each([
    ["goes on where the last one broke off", 206, "rest"],
    ["begins anew with a server that knows no ranges", 200, "half rest"],
  ])("%s", async (_, status, body) => {
    await serve(({ headers }, response) => {
      response.writeHead(status, { "Content-Length": body.length }).end(body);
      expect(headers.range).toBe("bytes=5-");
    });
    testPlatform.files.put(path, "half ");
    const onProgress = vi.fn();
    expect(await transfer({ ...download, isContinued: true, onProgress }).done).toEqual({ status });
    // Progress counts the bytes already there: 5 + 4 of the continued download are reported as 9
    // of 9.
    expect(onProgress).toHaveBeenLastCalledWith(9, 9);
    expect(await readText(path)).toBe("half rest");
  });
});

describe("the avatar cache", () => {
  const { ensureFile, avatarsDir } = AvatarCache.get()!;
  const still = pngBomb(8);
  // A PNG starts with a signature of 8 bytes and an IHDR chunk of 25: length 4, type 4, data 13
  // and checksum 4.
  const HEADER_END = 33;
  const animationChunk = Buffer.from("\0\0\0\x08acTL\0\0\0\x02\0\0\0\0\xf3\x8d\x93\x70", "latin1");
  // The animation chunk goes directly behind the header, as it has to stand before the image data
  // to count.
  const animatedPng = Buffer.concat([
    still.subarray(0, HEADER_END),
    animationChunk,
    still.subarray(HEADER_END),
  ]);
  const animatedWebp = Buffer.from("RIFF\x16\0\0\0WEBPVP8X\x0a\0\0\0\x02\0\0\0\x07\0\0\x07\0\0", "latin1");

  it("downloads a key once, into a file whose name cannot leave the folder", async () => {
    const server = vi.fn(() => ({ status: 200, data: pngBomb(8) }));
    testPlatform.transfers.answer(server);
    const ensure = () => ensureFile!(`${API}/a`, "../u:1");
    // Two calls at once must share one download, and a third, made afterwards, must find the
    // stored file.
    const uris = [...(await Promise.all([ensure(), ensure()])), await ensure()];
    // The slash and the colon of "../u:1" become underscores. The dots may stay, since without a
    // slash they are just part of a name.
    expect(new Set(uris)).toEqual(new Set([`file://${avatarsDir}/.._u_1.jpg`]));
    expect(server).toHaveBeenCalledOnce();
  });

  // Each refusal has its own words, so a case cannot pass because the file was turned down for
  // another reason.
  it.each([
    ["a download that failed", { status: 404, data: "not found" }, "404"],
    ["what is no picture", { status: 200, data: "<svg/>" }, "no picture"],
    ["a picture larger than any that the app makes", { status: 200, data: pngBomb(1032) }, "too large"],
    ["an animated GIF", { status: 200, data: Buffer.from("GIF89a\x08\0\x08\0\0\0\0", "latin1") }, "animated"],
    ["an animated PNG", { status: 200, data: animatedPng }, "animated"],
    ["an animated WebP", { status: 200, data: animatedWebp }, "animated"],
  ])("keeps nothing of %s", async (_, answer, message) => {
    testPlatform.transfers.answer(() => answer);
    await expect(ensureFile!(`${API}/a`, "u")).rejects.toThrow(message);
    // Neither a refused file nor a partial one is left behind, so a later attempt starts afresh.
    expect(testPlatform.files.tree()).toEqual([]);
  });
});

describe("pushes", () => {
  // Asking for a token is what opens the push socket, and the token is sent in its url.
  async function connect() {
    const { sockets } = await serve();
    testPlatform.build.set("API_BASE_URL", API);
    // The wait begins before the token is requested, since the socket may connect before
    // `getToken` resolves.
    const connected = once(sockets, "connection");
    const token = await Messaging.getToken();
    const [socket, request] = await connected;
    expect(request.url).toBe(`/push?token=${token}`);
    return { sockets, token, socket: socket as WebSocket };
  }

  it("are handled once however often they come, and acknowledged only afterwards", async () => {
    const { socket } = await connect();
    const events: string[] = [];
    socket.on("message", (frame) => events.push(String(frame)));
    const frame = JSON.stringify({ id: "p1", data: { type: "call" } });
    // The unreadable frame comes first, to show that it does not stop those behind it. The same
    // push then comes twice.
    for (const text of ["not a frame", frame, frame]) socket.send(text);
    // Frames keep their order, so once the pong is back the client has received all that was sent
    // before the ping.
    const roundTrip = () => {
      socket.ping();
      return once(socket, "pong");
    };
    // No handler exists yet, so the pushes have arrived and must wait for one.
    await roundTrip();

    onTestFinished(
      Messaging.onMessage(async ({ data }) => {
        // An acknowledgement sent too early would reach the server during this round trip and be
        // listed before "handled call".
        await roundTrip();
        events.push(`handled ${data?.type}`);
      }),
    );
    // The repeated push is acknowledged again, or the server would go on sending it, but it is
    // handled only once.
    await vi.waitFor(() => expect(events).toEqual(["handled call", '{"ack":"p1"}', '{"ack":"p1"}']), PATIENT);
  });

  it("come over a new socket when the old one breaks, until the token is deleted", async () => {
    const { sockets, socket, token } = await connect();
    socket.terminate();
    // The client needs a turn of the event loop to notice the break, so this still listens in time
    // for the new socket.
    const [second] = await once(sockets, "connection");
    // The wait for the closing starts before the deletion that causes it.
    await Promise.all([once(second, "close"), Messaging.deleteToken()]);
    expect(await Messaging.getToken()).not.toBe(token);
  });

  it("that nobody has taken are gone with their token, and never reach the next user", async () => {
    const { socket } = await connect();
    socket.send(JSON.stringify({ id: "p1", data: { type: "call" } }));
    socket.ping();
    // Makes sure that the push has arrived and is waiting when the token is deleted. Otherwise the
    // test could pass without one.
    await once(socket, "pong");
    await Messaging.deleteToken();
    const handler = vi.fn(async () => {});
    onTestFinished(Messaging.onMessage(handler));
    // Gives waiting pushes a turn to be delivered before the handler is checked.
    await Promise.resolve();
    expect(handler).not.toHaveBeenCalled();
  });
});
