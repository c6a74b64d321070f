export interface OngoingCallState {
  title: string;
  avatar?: string;
  video: boolean;
  /** 0 until the talk has begun. */
  talkStartedAt: number;
  /** Stands in the place of the talk's time until then. */
  statusText: string;
  micAvailable: boolean;
  muted: boolean;
  micLabel: string;
  channelName: string;
}

export type SoundName = "ringback" | "reaction";

/** What calls have asked of the device. Tests read it, in Node and in a page. */
export const callRecords = {
  ongoing: undefined as OngoingCallState | undefined,
  /** Every sound that was started, in order. */
  played: [] as SoundName[],
  sounding: new Set<{ name: SoundName }>(),
  wakeLocks: 0,
};
