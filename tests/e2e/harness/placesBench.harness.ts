import "./fullPhone.harness";
import { useChatStore } from "../../../src/chatdata/chatData";
import { sendLocationMessage } from "../../../src/engine/chatEngine";
import type { GeoPoint } from "../../../src/location/geoPoint";
import { mapStyleUrl } from "../../../src/location/map/mapProvider";

export async function sendPlaces(places: GeoPoint[]): Promise<void> {
  const chat = Object.values(useChatStore.getState().conversations)[0]!;
  for (const place of places) await sendLocationMessage(chat.id, chat.peerUserId, place);
}

/** Times the library alone, in a box of the size that the screen's map has. */
export async function bareMapMs({ lat, lon }: GeoPoint): Promise<number> {
  const { createMap } = await import("../../../src/platform/internal/maps/library");
  const container = document.body.appendChild(document.createElement("div"));
  container.style.cssText = "position: fixed; inset: 56px 0 0";
  const startedAt = performance.now();
  const map = createMap({ container, style: mapStyleUrl(false), center: [lon, lat], zoom: 9 });
  await map.once("idle");
  // The app's map is timed until the next frame is painted, and so is this one.
  await new Promise((painted) => requestAnimationFrame(() => setTimeout(painted)));
  const ms = performance.now() - startedAt;
  map.remove();
  container.remove();
  return ms;
}
