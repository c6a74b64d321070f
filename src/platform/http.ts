import axios, { type AxiosInstance, type CreateAxiosDefaults } from "axios";
import { adapter } from "./internal/network/adapter";

export type {
  AxiosError,
  AxiosInstance,
  AxiosRequestConfig,
  AxiosResponse,
  InternalAxiosRequestConfig,
} from "axios";
export { isAxiosError, isCancel } from "axios";

/**
 * A list in the query repeats its name. That no answer came shows in a missing `error.response`;
 * the error's code differs from one runtime to the next.
 */
export function createHttp(defaults: CreateAxiosDefaults): AxiosInstance {
  return axios.create({ adapter, proxy: false, paramsSerializer: { indexes: null }, ...defaults });
}

/** For requests that no interceptor may touch. */
export const bareHttp = createHttp({});
