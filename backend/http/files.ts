import type { Backend } from "../backend";
import { refuse } from "../core/refusal";
import { findUnexpired } from "../core/time";
import { CACHE_FOR_GOOD, type Exchange, readBody, send, sendJson } from "./exchange";

/** PUT /blob/<ticket> */
export async function receiveUpload(backend: Backend, { request, response, url }: Exchange): Promise<void> {
  const { uploadTickets, pictures } = backend.state;
  const [, , token = ""] = url.pathname.split("/");
  const ticket = findUnexpired(uploadTickets, token, backend.now());
  if (request.method !== "PUT" || !ticket) refuse("FORBIDDEN");

  const bytes = await readBody(request, ticket.size);
  // Spent only now, so that an upload which broke off can be tried again; of two at once, one wins.
  if (!uploadTickets.delete(token)) refuse("FORBIDDEN");
  await backend.blobs.write(ticket.fileName, bytes);
  const picture = pictures.get(ticket.fileName);
  if (picture) picture.uploaded = true;
  sendJson(response, 200, {});
}

/** GET /avatars/<owner id>/<file name>, open to all. */
export async function serveAvatar({ state, blobs }: Backend, { response, url }: Exchange): Promise<void> {
  const [, , ownerId, fileName = ""] = url.pathname.split("/");
  // Only a name that the server has made is in the table, so only such a name reaches the store.
  const picture = state.pictures.get(fileName);
  if (!picture?.uploaded || picture.ownerId !== ownerId) refuse("NOT_FOUND");
  const bytes = (await blobs.read(fileName)) ?? refuse("NOT_FOUND");
  send(response, 200, bytes, { "content-type": "image/jpeg", "cache-control": CACHE_FOR_GOOD });
}
