import axios, { type AxiosAdapter, type InternalAxiosRequestConfig } from "axios";
import { whileAlive } from "../lifetime";
import { isNode } from "../runtime";
import { routed } from "./routes";
import { answerByScript, scripts, unreachable } from "./scripted";

async function sendOverNetwork(config: InternalAxiosRequestConfig) {
  // The adapter is chosen by name, because axios would otherwise take the XMLHttpRequest of a component test's
  // page.
  const send = axios.getAdapter(isNode ? "http" : "xhr");
  const asked = axios.getUri(config);
  const url = routed(asked);
  if (url === null) throw unreachable(config);
  if (url === asked) return send(config);
  // Callers send `config` again to retry, so they get back their own and not the rerouted one.
  try {
    return { ...(await send({ ...config, url, baseURL: undefined, params: undefined })), config };
  } catch (error) {
    if (axios.isAxiosError(error)) {
      error.config = config;
      if (error.response) error.response.config = config;
    }
    throw error;
  }
}

export const adapter: AxiosAdapter = (config) =>
  whileAlive(() => (scripts.http ? answerByScript(scripts.http, config) : sendOverNetwork(config)));
