/*
 * Answers axios requests from a script function instead of a server. The axios config is first
 * turned into a plain request, the script's answer is raced against the caller's abort, and the
 * result becomes either a response or the kind of AxiosError that real traffic would give. Callers
 * therefore go through their usual success and failure paths.
 */
import axios, { AxiosError, AxiosHeaders, type AxiosResponse, type InternalAxiosRequestConfig } from "axios";

export interface ScriptedRequest {
  /** In upper case. */
  method: string;
  /** The whole address, with its query. */
  url: string;
  path: string;
  params: Record<string, unknown>;
  /** With names in lower case. */
  headers: Record<string, string>;
  /** A JSON body is parsed. */
  data: unknown;
  timeout: number | undefined;
}

export type ScriptedAnswer =
  { status: number; data?: unknown; headers?: Record<string, string> } | "network" | "timeout";

export type Script<Request> = (request: Request) => ScriptedAnswer | Promise<ScriptedAnswer>;

/** Set by tests, to answer in the place of a server. */
export const scripts: { http?: Script<ScriptedRequest> } = {};

export const unreachable = (config: InternalAxiosRequestConfig) =>
  new AxiosError("Network Error", AxiosError.ERR_NETWORK, config, {});

/**
 * getUri joins the base address and the query into url, while path leaves the query out:
 * /items?page=2 gives the path /items. The localhost base only lets a relative address be parsed.
 */
function describe(config: InternalAxiosRequestConfig): ScriptedRequest {
  const url = axios.getUri(config);
  const headers = Object.fromEntries(
    Object.entries(config.headers.toJSON(true)).map(([name, value]) => [name.toLowerCase(), String(value)]),
  );
  const isJson = typeof config.data === "string" && headers["content-type"]?.includes("json");
  return {
    method: (config.method ?? "get").toUpperCase(),
    url,
    path: new URL(url, "http://localhost").pathname,
    params: config.params ?? {},
    headers,
    data: isJson ? JSON.parse(config.data) : config.data,
    timeout: config.timeout,
  };
}

/**
 * Never resolves, so in the race it can only win by an abort. Without a signal it stays pending
 * and the script alone decides.
 */
function cancellation(config: InternalAxiosRequestConfig): Promise<never> {
  return new Promise((_, reject) => {
    config.signal?.addEventListener?.("abort", () => reject(new axios.CanceledError()));
  });
}

export async function answerByScript(
  script: Script<ScriptedRequest>,
  config: InternalAxiosRequestConfig,
): Promise<AxiosResponse> {
  const answer = await Promise.race([script(describe(config)), cancellation(config)]);
  if (answer === "network") throw unreachable(config);
  if (answer === "timeout") {
    throw new AxiosError(`timeout of ${config.timeout}ms exceeded`, AxiosError.ECONNABORTED, config, {});
  }
  const { status, data = "", headers = {} } = answer;
  // Code that reads a header as a plain property, such as headers["content-length"], finds it only
  // under the lower-case name.
  const lowerCased = Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value]);
  const response = {
    status,
    statusText: "",
    data,
    headers: new AxiosHeaders(Object.fromEntries(lowerCased)),
    config,
  };
  // A config with no validateStatus accepts every status. Otherwise a refused 404 becomes
  // ERR_BAD_REQUEST and a refused 503 ERR_BAD_RESPONSE, both with the response attached so that
  // callers can still read its status and data.
  if (config.validateStatus?.(status) ?? true) return response;
  const code = status < 500 ? AxiosError.ERR_BAD_REQUEST : AxiosError.ERR_BAD_RESPONSE;
  throw new AxiosError(`Request failed with status code ${status}`, code, config, {}, response);
}
