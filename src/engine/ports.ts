import type { ChatMessage } from "../chatdata/model/message";
import type { MediaDescriptor } from "../content/envelope/payloads";
import type { LiveLocationHooks } from "./protocol/deps";
import type { IncomingResult } from "./protocol/receive/incomingResult";
import type { RealtimeEventOf } from "./realtime/eventBus";

/** The chat engine needs these actions of the folders above it, grouped by topic. */
export interface EnginePorts {
  media: {
    shouldAutoDownload(media: MediaDescriptor): boolean;
    downloadMedia(message: ChatMessage): Promise<unknown>;
    downloadThumb(message: ChatMessage): Promise<unknown>;
    /** Deletes uploaded blobs on the server. */
    deleteMedia(blobIds: string[]): Promise<unknown>;
    /** Completes with true when the send queue holds that message and has taken the retry. */
    retryMediaItem(msgId: string): Promise<boolean>;
  };
  liveLocation: LiveLocationHooks & {
    applyPoint(event: RealtimeEventOf<"liveLocationPoint">, myDeviceId: string): void;
  };
  groupCalls: {
    refresh(conversationId: string): void;
    applyParticipants(event: RealtimeEventOf<"groupCallParticipants">): void;
  };
  callReactions: {
    activeCallId(): string | null;
    acceptCallReaction(
      event: RealtimeEventOf<"callReaction">,
      here: { callId: string | null; myUserId: string; myDeviceId: string },
    ): boolean;
    launch(reaction: { emoji: string; count: number; mine: boolean }): void;
  };
  reactions: {
    /** Tells the user, who has long gone on, that a reaction could not be sent. */
    takenBack(): void;
  };
  notifications: {
    noteBroughtByHub(messageId: string, result: IncomingResult): void;
  };
}

const nothing = () => undefined;
const nothingLater = async () => undefined;
const no = () => false;
const noLater = async () => false;

export const enginePorts: EnginePorts = {
  media: {
    shouldAutoDownload: no,
    downloadMedia: nothingLater,
    downloadThumb: nothingLater,
    deleteMedia: nothingLater,
    retryMediaItem: noLater,
  },
  liveLocation: {
    acceptStartKey: nothingLater,
    acceptRequestedKey: noLater,
    answerKeyRequest: nothingLater,
    rememberKeyIfEmpty: nothingLater,
    keyFor: nothingLater,
    applyPoint: nothing,
  },
  groupCalls: { refresh: nothing, applyParticipants: nothing },
  callReactions: { activeCallId: () => null, acceptCallReaction: no, launch: nothing },
  reactions: { takenBack: nothing },
  notifications: { noteBroughtByHub: nothing },
};

export function bindEnginePorts(ports: Partial<EnginePorts>): void {
  Object.assign(enginePorts, ports);
}
