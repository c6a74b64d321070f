/** The profile of the phone that stands beside the first. It is in the address, so a reload keeps it. */
export const BESIDE_PARAMETER = "beside";

/** The desk's address, as it is meant for one of its phones. `null` is the main profile. */
export function phoneAddress(desk: string, wantedProfile: string | null): string {
  const address = new URL(desk);
  address.searchParams.delete(BESIDE_PARAMETER);
  address.searchParams.set("profile", wantedProfile || "main");
  return address.href;
}

/** The profile to offer to somebody who has this one open and wants another. */
export function companionOf(profile: string): string {
  return profile === "second" ? "main" : "second";
}
