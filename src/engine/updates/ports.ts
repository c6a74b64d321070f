/*
 * Lets the update log reach stores and services that it does not import. All callers share the one
 * object `updatesPorts`, which starts with functions that do nothing, so an update that comes
 * before the binding passes without an error and without an effect. `bindUpdatesPorts` then puts
 * the real topics into that same object, so whoever imported it earlier sees them too.
 */
import type { PinnedMessage } from "../../chatdata/conversations/pinnedMessage";
import type { MessageTarget, PinScope } from "../../wire/chat";
import type { PhoneCall } from "../../wire/phone";
import type { ServiceNotice } from "../../wire/service";
import type { UpdateOf } from "../../wire/updates";

export interface PinChange extends MessageTarget {
  scope: PinScope;
  /** Null: unpinned. */
  pin: PinnedMessage | null;
}

/** The update log reports changes to these stores and services of the folders above, grouped by topic. */
export interface UpdatesPorts {
  contacts: {
    refresh(): Promise<unknown>;
    markBlockedStale(): void;
  };
  pins: {
    apply(conversationId: string, change: PinChange): void;
    invalidateAll(): Promise<void>;
  };
  serviceChat: {
    apply(message: ServiceNotice): Promise<void>;
    applyRemoteRead(maxSeq: number): void;
  };
  devices: {
    /** Whether the list was ever read. */
    isLoaded(): boolean;
    /** Shows no loading state. */
    refreshSilently(): Promise<unknown>;
    /** Never fails, and repeats by itself what could not be read. */
    refreshPrimarySwitch(): Promise<void>;
  };
  moodPhotos: {
    refresh(): Promise<unknown>;
  };
  payments: {
    refreshPhonePayment(): void;
    emitPaymentSignal(product: string): void;
  };
  liveLocation: {
    refresh(conversationId: string): void;
    forget(): void;
  };
  calls: {
    apply(call: PhoneCall): void;
  };
  groupCalls: {
    refresh(conversationId: string): void;
    /** Keeps the summaries of ended calls. */
    clearLiveCalls(): void;
    /**
     * Undefined when no invite rings.
     */
    ringingInvite(): { callId: string; conversationId: string } | undefined;
    applyInvite(invite: UpdateOf<"updateGroupCallInvite">): void;
    endInvite(callId: string): void;
    dismissInvite(callId: string, reason: string): void;
  };
}

/**
 * This also serves as `ringingInvite`, where undefined is the answer that nothing rings.
 */
const nothing = () => undefined;
const nothingLater = async () => undefined;
/**
 * An unbound device list thus counts as never read.
 */
const no = () => false;

export const updatesPorts: UpdatesPorts = {
  contacts: { refresh: nothingLater, markBlockedStale: nothing },
  pins: { apply: nothing, invalidateAll: nothingLater },
  serviceChat: { apply: nothingLater, applyRemoteRead: nothing },
  devices: { isLoaded: no, refreshSilently: nothingLater, refreshPrimarySwitch: nothingLater },
  moodPhotos: { refresh: nothingLater },
  payments: { refreshPhonePayment: nothing, emitPaymentSignal: nothing },
  liveLocation: { refresh: nothing, forget: nothing },
  calls: { apply: nothing },
  groupCalls: {
    refresh: nothing,
    clearLiveCalls: nothing,
    ringingInvite: nothing,
    applyInvite: nothing,
    endInvite: nothing,
    dismissInvite: nothing,
  },
};

/**
 * Replaces whole topics, as `Object.assign` does not merge what lies inside them: binding `pins`
 * needs both of its functions, and leaves `calls` as it was. A topic or function that was copied
 * out before the call stays the old one, so callers should go through `updatesPorts` each time.
 */
export function bindUpdatesPorts(ports: Partial<UpdatesPorts>): void {
  Object.assign(updatesPorts, ports);
}
