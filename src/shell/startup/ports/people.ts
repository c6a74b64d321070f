import { nothingToStop, type Stop } from "./defaults";

export type ProfileLinkResult = { kind: "found"; userId: string } | { kind: "notFound" | "failed" };

/** Profiles. */
export interface PeoplePorts {
  startProfileLinkListener(): Stop;
  resolveProfileLink(userName: string): Promise<ProfileLinkResult>;
}

export const quietPeople: PeoplePorts = {
  startProfileLinkListener: nothingToStop,
  resolveProfileLink: async () => ({ kind: "failed" }),
};
