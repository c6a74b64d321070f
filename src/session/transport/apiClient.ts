import { trackError } from "../../foundation/diagnostics/analytics";
import { getErrorCode, getErrorParams, getStatus } from "../../foundation/errors/apiError";
import { errorMessageOf } from "../../foundation/errors/errorMessage";
import {
  type AxiosResponse,
  createHttp,
  type InternalAxiosRequestConfig,
  isAxiosError,
  isCancel,
  requestOf,
} from "../../platform/http";
import { CONFIG_VERSION_HEADER, HARDWARE_HEADER } from "../../wire/constants";
import { ApiErrorCode } from "../../wire/errors";
import { currentStay, type Stay } from "../account/stay";
import { parseUpgradeRequired } from "../config/updateDecision";
import { useUpdateStore } from "../config/updateStore";
import { getHardwareId, needsHardwareId } from "../device/hardwareId";
import { serverClock } from "../serverClock";
import { logApiCall, stampRequest } from "./callLog";
import { clientHeaders } from "./clientHeaders";
import { getApiBaseUrl, reportNetworkFailure, whenEndpointReady } from "./endpointStore";
import { apiHooks } from "./hooks";
import { cacheAnswer, cachedAnswer, isConditionalGet, isGet } from "./httpCache";
import { isRefreshRunning, refreshAfterUnauthorized } from "./refreshGate";
import { readAccessToken } from "./tokenStorage";

const REQUEST_TIMEOUT_MS = 15_000;

/** These members carry over to a re-send. Each flag allows one kind of second attempt only once. */
interface ApiRequest extends InternalAxiosRequestConfig {
  /** The stay in which the first attempt began. */
  _stay?: Stay;
  _retry?: boolean;
  _endpointRetry?: boolean;
  _skipConditional?: boolean;
  _noteServerTime?: ReturnType<typeof serverClock.ask>;
}

export const apiClient = createHttp({
  timeout: REQUEST_TIMEOUT_MS,
  headers: { "Content-Type": "application/json" },
  validateStatus: (status) => (status >= 200 && status < 300) || status === 304,
});

const resend = (request: ApiRequest): Promise<AxiosResponse> => apiClient.request(request);

/** On a sign-in call a 401 means wrong credentials, not an expired token. */
function skipsTokenRefresh(path: string): boolean {
  return path.includes("/api/auth.") && !path.includes("/api/auth.resetAuthorizations");
}

async function prepare(request: ApiRequest): Promise<ApiRequest> {
  request._stay ??= currentStay();
  await whenEndpointReady();
  request.baseURL = getApiBaseUrl();
  const { headers } = request;
  // A re-sent request brings along the headers of its last attempt, which may be those of an ended session.
  headers.delete(["Authorization", "If-None-Match"]);

  const token = await readAccessToken();
  // Nobody lends their token to what another account has asked for.
  if (token && !request._stay.isOver) headers.set("Authorization", `Bearer ${token}`);
  headers.set(clientHeaders());
  const hardwareId = needsHardwareId(request.url ?? "") && (await getHardwareId());
  if (hardwareId) headers.set(HARDWARE_HEADER, hardwareId);
  const cached = !request._skipConditional && cachedAnswer(request);
  if (cached) headers.set("If-None-Match", cached.etag);
  request._noteServerTime = serverClock.ask();
  return request;
}

async function applyEtag(response: AxiosResponse): Promise<AxiosResponse> {
  const request: ApiRequest = response.config;
  if (!isConditionalGet(request)) return response;
  if (response.status !== 304) {
    const { etag } = response.headers;
    // The cache was emptied at the sign-out, and is the next account's by now.
    if (typeof etag === "string" && !request._stay?.isOver)
      cacheAnswer(request, { etag, data: response.data });
    return response;
  }
  const cached = cachedAnswer(request);
  if (cached) return { ...response, data: cached.data };
  if (request._skipConditional) throw new Error(`${request.url} answered 304 to a request without an ETag`);
  return resend({ ...request, _skipConditional: true });
}

async function retryOnOtherOrigin(request: ApiRequest, error: unknown): Promise<AxiosResponse> {
  const switched = reportNetworkFailure();
  // Anything but a read may have reached the server, and must not be done twice.
  if (!isGet(request) || request._endpointRetry || !(await switched)) throw error;
  return resend({ ...request, _endpointRetry: true });
}

async function retryWithNewToken(request: ApiRequest, error: unknown): Promise<AxiosResponse> {
  if (request._retry || request._stay?.isOver || skipsTokenRefresh(request.url ?? "")) throw error;
  // A call that only waited for another call's refresh may still start a refresh of its own later.
  const startsRefresh = !isRefreshRunning();
  await refreshAfterUnauthorized();
  return resend({ ...request, _retry: startsRefresh });
}

/**
 * A late refusal that was meant for the previous account must not sign out, or wipe, the one that has signed
 * in since.
 */
async function isTokenReplaced({ headers }: ApiRequest): Promise<boolean> {
  const token = await readAccessToken().catch(() => null);
  return token !== null && headers.get("Authorization") !== `Bearer ${token}`;
}

function noteForbidden(error: unknown): void {
  const code = getErrorCode(error);
  if (code === ApiErrorCode.SessionRevoked) {
    console.warn("[auth] сессия устройства отозвана сервером — выхожу из аккаунта");
    apiHooks.authFailure?.(getErrorParams(error).reason);
  } else if (code === ApiErrorCode.DevicePending) {
    console.warn("[auth] устройство в карантине (DEVICE_PENDING) — показываю только заявку");
    apiHooks.deviceRole?.("pending");
  }
}

async function recover(error: unknown): Promise<AxiosResponse> {
  const request = requestOf(error);
  if (!request || isCancel(error)) throw error;
  const status = getStatus(error);
  if (status === undefined) return retryOnOtherOrigin(request, error);
  if (status === 403 && !(await isTokenReplaced(request))) noteForbidden(error);
  if (status === 401) return retryWithNewToken(request, error);
  throw error;
}

function observeHeaders(request: ApiRequest | undefined, response: AxiosResponse | undefined): void {
  const version: unknown = response?.headers[CONFIG_VERSION_HEADER];
  if (version !== undefined) apiHooks.configVersion?.(version);
  // This header has no fractions of a second.
  request?._noteServerTime?.(Date.parse(response?.headers.date), 999);
}

function reportSuccess(response: AxiosResponse): AxiosResponse {
  logApiCall(response.config, response.status);
  observeHeaders(response.config, response);
  return response;
}

function reportFailure(error: unknown): never {
  const request = requestOf(error);
  const response = isAxiosError(error) ? error.response : undefined;
  observeHeaders(request, response);
  const upgradeSignal = parseUpgradeRequired(response?.status, response?.data);
  if (upgradeSignal) useUpdateStore.getState().noteUpgradeRequired(upgradeSignal);

  const detail = getErrorCode(error) ?? errorMessageOf(error);
  if (request) logApiCall(request, response?.status, detail);
  trackError(`api:${request?.url ?? "unknown"}`, `${response?.status ?? 0} ${detail}`.trim());
  throw error;
}

/** The interceptors give every call its origin and token, so this must run once before the first call. */
export function installApiInterceptors(): () => void {
  const { request, response } = apiClient.interceptors;
  const preparation = request.use((attempt) => prepare(stampRequest(attempt)));
  const answerSteps = [response.use(applyEtag, recover), response.use(reportSuccess, reportFailure)];
  return () => {
    request.eject(preparation);
    for (const step of answerSteps) response.eject(step);
  };
}
