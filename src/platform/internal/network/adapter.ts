import axios, { type AxiosAdapter, type InternalAxiosRequestConfig } from "axios";
import { unlessFailing } from "../failures";
import { whileAlive } from "../lifetime";
import { isNode } from "../runtime";
import { routed } from "./routes";
import { answerByScript, scripts, unreachable } from "./scripted";

async function sendOverNetwork(config: InternalAxiosRequestConfig) {
  // The adapter is chosen by name, because axios would otherwise take the XMLHttpRequest of a component test's
  // page.
  const request = axios.getAdapter(isNode ? "http" : "xhr");
  const asked = axios.getUri(config);
  const url = routed(asked);
  if (url === null) throw unreachable(config);
  if (url === asked) return request(config);
  // Callers send `config` again to retry, so they get back their own and not the rerouted one.
  try {
    return { ...(await request({ ...config, url, baseURL: undefined, params: undefined })), config };
  } catch (error) {
    if (axios.isAxiosError(error)) {
      error.config = config;
      if (error.response) error.response.config = config;
    }
    throw error;
  }
}

const send: AxiosAdapter = (config) =>
  scripts.http ? answerByScript(scripts.http, config) : sendOverNetwork(config);

export const adapter: AxiosAdapter = (config) =>
  whileAlive(() =>
    unlessFailing(
      `server ${config.url}`,
      () => send(config),
      () => answerByScript(() => ({ status: 503 }), config),
      () => Promise.reject(unreachable(config)),
    ),
  );
