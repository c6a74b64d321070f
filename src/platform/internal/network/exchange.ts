import axios from "axios";
import { PlatformError } from "../../nativeModule";
import { unlessFailing } from "../failures";
import type { FileSource } from "../files/disk";
import { arrivalsOf } from "../files/pieces";
import { isNode } from "../runtime";
import type { Bytes } from "../seal";
import { routed } from "./routes";
import type { Script } from "./scripted";

export interface Outgoing {
  method: "GET" | "PUT";
  url: string;
  headers: Record<string, string>;
  file?: FileSource;
  signal: AbortSignal;
  onSent(bytes: number): void;
}

export interface Incoming {
  status: number;
  /** 0 when unknown. */
  length: number;
  /** A piece is good only until the next is asked for. */
  body: AsyncIterable<Bytes> | Iterable<Bytes>;
}

export interface ScriptedTransfer extends Pick<Outgoing, "method" | "url" | "headers"> {
  /** The bytes of an upload. */
  data?: Bytes;
}

/** Set by tests, to answer in the place of a server. */
export const transferScript: { current?: Script<ScriptedTransfer> } = {};

const unreachable = () => new PlatformError("NETWORK", "Network request failed");

async function exchangeByScript(script: Script<ScriptedTransfer>, outgoing: Outgoing): Promise<Incoming> {
  const { method, url, headers, file } = outgoing;
  const answer = await script({ method, url, headers, data: await file?.read(0, file.size) });
  if (answer === "network") throw unreachable();
  if (answer === "timeout") throw new PlatformError("TIMEOUT", "the transfer timed out");
  const { status, data = "" } = answer;
  const text = () => (typeof data === "string" ? data : JSON.stringify(data));
  const bytes = data instanceof Uint8Array ? new Uint8Array(data) : new TextEncoder().encode(text());
  return { status, length: bytes.length, body: [bytes] };
}

async function uploadBody(file: FileSource): Promise<Blob | Buffer> {
  return isNode ? Buffer.from((await file.read(0, file.size)).buffer) : file.blob();
}

/** axios would copy the stream into small pieces, which costs more than the download does. */
async function fetchAnswer(url: string, request: RequestInit): Promise<Incoming> {
  const { status, headers, body } = await fetch(url, request);
  return { status, length: Number(headers.get("content-length")) || 0, body: body ? arrivalsOf(body) : [] };
}

async function exchangeOverNetwork({ method, url, headers, file, signal, onSent }: Outgoing) {
  const target = routed(url);
  if (target === null) throw unreachable();
  if (!isNode && !file) return fetchAnswer(target, { method, headers, signal });
  const response = await axios.request<Incoming["body"] | null>({
    // In a browser only XMLHttpRequest tells how far an upload is.
    adapter: isNode ? "http" : "xhr",
    proxy: false,
    method,
    url: target,
    headers: { Accept: "*/*", ...(file && { "Content-Type": "application/octet-stream" }), ...headers },
    data: file && (await uploadBody(file)),
    onUploadProgress: file && (({ loaded }) => onSent(loaded)),
    responseType: file ? "text" : "stream",
    maxBodyLength: Number.POSITIVE_INFINITY,
    validateStatus: () => true,
    signal,
  });
  const length = Number(response.headers["content-length"]) || 0;
  return { status: response.status, length, body: (!file && response.data) || [] };
}

/** Resolves when the answer begins; its body is still on the way. */
export function exchange(outgoing: Outgoing): Promise<Incoming> {
  const script = transferScript.current;
  return unlessFailing(
    `transfer ${outgoing.method} ${outgoing.url}`,
    () => (script ? exchangeByScript(script, outgoing) : exchangeOverNetwork(outgoing)),
    () => ({ status: 503, length: 0, body: [] }),
    () => Promise.reject(unreachable()),
  );
}
