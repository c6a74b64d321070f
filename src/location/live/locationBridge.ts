/*
 * Puts a thin layer over a native location module that may be absent, in which case queries answer
 * null or false and commands do nothing. Position and address lookups also turn a rejection into
 * null, while the start, update and stop calls let it through to the callers that sync the service
 * with the shares. Events travel the other way: one listener is wired once and hands each event to
 * whichever handler was registered last.
 */
import { DeviceEventEmitter } from "../../foundation/trackedToolkit";
import { registerBackgroundTask } from "../../platform/backgroundTasks";
import { os } from "../../platform/device";
import {
  GeoLocation,
  type GeoPosition,
  LIVE_LOCATION_TASK,
  type LiveLocationEvent,
} from "../../platform/location";
import type { GeoPoint } from "../geoPoint";

type LiveLocationHandler = (event: LiveLocationEvent) => Promise<void>;

const FIX_TIMEOUT_MS = 15_000;
const GOOD_ENOUGH_M = 50;

let currentHandler: LiveLocationHandler | undefined;

/** A device that cannot tell where it is has not failed: the screens have a state for that. */
const orNull = async <T>(answer: Promise<T> | undefined) => (await answer?.catch(() => null)) ?? null;

export function currentPosition(
  timeoutMs = FIX_TIMEOUT_MS,
  second = GOOD_ENOUGH_M,
): Promise<GeoPosition | null> {
  return orNull(GeoLocation.get()?.getCurrentPosition(timeoutMs, second));
}

export function lastKnownPosition(): Promise<GeoPosition | null> {
  return orNull(GeoLocation.get()?.getLastKnownPosition());
}

export async function isLocationEnabled(): Promise<boolean> {
  // Unlike the position lookups, a rejection here reaches the caller; only an absent module counts
  // as disabled.
  return (await GeoLocation.get()?.isLocationEnabled()) ?? false;
}

export async function reverseGeocode({ lat, lon }: GeoPoint, language: string): Promise<string | null> {
  const address = await orNull(GeoLocation.get()?.reverseGeocode(lat, lon, language));
  // An address of nothing but spaces trims to an empty string and becomes null too.
  return address?.trim() || null;
}

export async function startLiveSharingNative(
  untilMs: number,
  title: string,
  stopLabel: string,
  channelName: string,
): Promise<void> {
  await GeoLocation.get()?.startLiveSharing(untilMs, title, stopLabel, channelName);
}

/** Answers false when no service runs, which the caller then has to start. */
export async function updateLiveSharingNative(
  untilMs: number,
  title: string,
  stopLabel: string,
): Promise<boolean> {
  // The strict comparison turns the undefined of an absent module into false.
  return (await GeoLocation.get()?.updateLiveSharing(untilMs, title, stopLabel)) === true;
}

export async function stopLiveSharingNative(): Promise<void> {
  await GeoLocation.get()?.stopLiveSharing();
}

/** A later handler takes the place of the earlier one. */
export function registerLiveLocationHandler(handler: LiveLocationHandler): void {
  // This is read before the assignment below; read after it, it would be true even on the first
  // call, and no listener would be wired.
  const isWired = currentHandler !== undefined;
  currentHandler = handler;
  if (isWired) return;
  // Only the location service sends under this name.
  if (os === "android")
    registerBackgroundTask(LIVE_LOCATION_TASK, (data) => dispatch(data as LiveLocationEvent));
  else if (GeoLocation.get()) DeviceEventEmitter.addListener(LIVE_LOCATION_TASK, dispatch);
}

async function dispatch(event: LiveLocationEvent): Promise<void> {
  try {
    // The handler is looked up per event, so a replacement needs no new listener. Awaiting it
    // inside the try also catches its rejections, which end as a warning.
    await currentHandler?.(event);
  } catch (error) {
    console.warn("[live] событие не обработано:", event.type, error);
  }
}
