import { importBook, importedBook } from "./contacts/importedBook";

export type Permission =
  | "CAMERA"
  | "RECORD_AUDIO"
  | "READ_CONTACTS"
  | "ACCESS_FINE_LOCATION"
  | "ACCESS_COARSE_LOCATION"
  | "LOCATION_WHEN_IN_USE"
  | "LOCATION_ALWAYS";

/** "denied" can still be asked for, "blocked" cannot. */
export type PermissionStatus = "unavailable" | "denied" | "limited" | "granted" | "blocked";

const STATUS_OF_STATE = { prompt: "denied", denied: "blocked", granted: "granted" } as const;

const isMedia = (permission: Permission) => permission === "CAMERA" || permission === "RECORD_AUDIO";
const isLocation = (permission: Permission) => permission.includes("LOCATION");

export async function checkInBrowser(permission: Permission): Promise<PermissionStatus> {
  if (permission === "READ_CONTACTS") return (await importedBook()) ? "granted" : "denied";
  if (isLocation(permission)) return navigator.geolocation ? query("geolocation") : "unavailable";
  const isCamera = permission === "CAMERA";
  const [devices = [], status] = await Promise.all([
    navigator.mediaDevices?.enumerateDevices(),
    query(isCamera ? "camera" : "microphone"),
  ]);
  return devices.some(({ kind }) => kind === (isCamera ? "videoinput" : "audioinput"))
    ? status
    : "unavailable";
}

async function query(name: PermissionName): Promise<PermissionStatus> {
  return STATUS_OF_STATE[(await navigator.permissions.query({ name })).state];
}

/**
 * Camera and microphone share one prompt, and so do the permissions for location.
 * Answers with those that were allowed, which a browser that allows "this time only" would not tell later.
 */
export async function promptInBrowser(wanted: readonly Permission[]): Promise<Permission[]> {
  const allowed: Permission[] = [];
  if (wanted.some(isMedia) && (await promptForMedia(wanted))) allowed.push(...wanted.filter(isMedia));
  if (wanted.some(isLocation) && (await promptForLocation())) allowed.push(...wanted.filter(isLocation));
  if (wanted.includes("READ_CONTACTS") && (await importBook())) allowed.push("READ_CONTACTS");
  return allowed;
}

function promptForMedia(wanted: readonly Permission[]): Promise<boolean> {
  const constraints = { video: wanted.includes("CAMERA"), audio: wanted.includes("RECORD_AUDIO") };
  return navigator.mediaDevices.getUserMedia(constraints).then(
    (stream) => {
      for (const track of stream.getTracks()) track.stop();
      return true;
    },
    () => false,
  );
}

/** The answer is all that is wanted: the search for a position may time out at once. */
function promptForLocation(): Promise<boolean> {
  return new Promise((resolve) => {
    navigator.geolocation.getCurrentPosition(
      () => resolve(true),
      (error) => resolve(error.code !== error.PERMISSION_DENIED),
      { timeout: 1, maximumAge: Number.POSITIVE_INFINITY },
    );
  });
}
