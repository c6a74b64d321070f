/*
 * Trades an authenticated HTTP request for a short-lived random ticket, and later trades the
 * ticket back for the caller it was issued to. The two steps share backend.hubTickets, where
 * negotiate files the caller and redeemTicket takes it out again.
 */
import { randomUUID } from "node:crypto";
import type { Backend, Caller } from "../backend";
import { randomToken } from "../core/secrets";
import { findUnexpired, MINUTE_MS } from "../core/time";
import { requireSupportedBuild } from "../http/api";
import { type Exchange, sendJson } from "../http/exchange";
import { authenticate, requireLiveSession } from "../sessions/authenticate";

const TICKET_LIFE_MS = MINUTE_MS;

/** A browser sends no headers with a WebSocket, so the device is judged here and given a ticket for one. */
export function negotiate(backend: Backend, { request, response }: Exchange): void {
  requireSupportedBuild(backend, request);
  const caller = authenticate(backend, request.headers.authorization);
  requireLiveSession(caller, 401);

  const connectionToken = randomToken();
  backend.hubTickets.set(connectionToken, { caller, expiresAt: backend.now() + TICKET_LIFE_MS });
  sendJson(response, 200, {
    negotiateVersion: 1,
    connectionId: randomUUID(),
    connectionToken,
    availableTransports: [{ transport: "WebSockets", transferFormats: ["Text", "Binary"] }],
  });
}

export function redeemTicket({ hubTickets, now }: Backend, connectionToken: string): Caller | undefined {
  const ticket = findUnexpired(hubTickets, connectionToken, now());
  // Deleted whether or not it was still valid, so a ticket works once at most: a second attempt
  // with the same token finds nothing.
  hubTickets.delete(connectionToken);
  return ticket?.caller;
}
