import axios, { type AxiosInstance, type CreateAxiosDefaults, type InternalAxiosRequestConfig } from "axios";
import { adapter } from "./internal/network/adapter";

export type {
  AxiosError,
  AxiosInstance,
  AxiosRequestConfig,
  AxiosResponse,
  InternalAxiosRequestConfig,
} from "axios";
export { isAxiosError, isCancel } from "axios";

const failedRequests = new WeakMap<object, InternalAxiosRequestConfig>();

/** The request whose failure this is, for whoever has to send it again. It holds secrets: never log it. */
export function requestOf(error: unknown): InternalAxiosRequestConfig | undefined {
  return axios.isAxiosError(error) ? failedRequests.get(error) : undefined;
}

/**
 * Errors end up in the console and in crash reports, and a request holds tokens, passwords and PINs.
 * Hiding these members would not do: a browser's console shows hidden ones too.
 */
function failWithoutRequest(error: unknown): never {
  if (!axios.isAxiosError(error)) throw error;
  if (error.config) failedRequests.set(error, error.config);
  for (const holder of [error, error.response ?? {}]) {
    for (const member of ["config", "request", "cause"]) Reflect.deleteProperty(holder, member);
  }
  throw error;
}

/**
 * A list in the query repeats its name. That no answer came shows in a missing `error.response`;
 * the error's code differs from one runtime to the next.
 */
export function createHttp(defaults: CreateAxiosDefaults): AxiosInstance {
  const http = axios.create({ adapter, proxy: false, paramsSerializer: { indexes: null }, ...defaults });
  http.interceptors.response.use(undefined, failWithoutRequest);
  return http;
}

/** For requests that the app's interceptors must not touch. */
export const bareHttp = createHttp({});
