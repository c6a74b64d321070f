import { AbortError, HttpClient, type HttpRequest, HttpResponse } from "@microsoft/signalr";
import { bareHttp, isCancel } from "../../http";

/** Sends the hub's negotiation the way that every other request goes. The hub judges the status itself. */
export class HubHttpClient extends HttpClient {
  constructor(private readonly onUnauthorized?: () => void) {
    super();
  }

  async send({ method, url, headers, content, timeout, abortSignal }: HttpRequest): Promise<HttpResponse> {
    const abort = new AbortController();
    if (abortSignal?.aborted) abort.abort();
    if (abortSignal) abortSignal.onabort = () => abort.abort();
    try {
      const { status, statusText, data } = await bareHttp.request<unknown>({
        method,
        url,
        headers: { "Content-Type": "text/plain;charset=UTF-8", ...headers },
        data: content || undefined,
        timeout,
        signal: abort.signal,
        responseType: "text",
        validateStatus: () => true,
      });
      if (status === 401) this.onUnauthorized?.();
      return new HttpResponse(status, statusText, typeof data === "string" ? data : JSON.stringify(data));
    } catch (error) {
      // No answer came. Every runtime words that differently, and the hub client passes on only the text, so it
      // gets a fixed one.
      throw isCancel(error) ? new AbortError() : new Error("Network request failed", { cause: error });
    }
  }
}
