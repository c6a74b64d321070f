import type { ChatMessage, MessageRef } from "../../chatdata/model/message";
import { create, type StoreApi, useStore } from "../../platform/store";
import type { PendingAttachment } from "../composer/pendingAttachment";

/** Every menu, sheet and layer of a thread, and what it is opened for. */
interface Subjects {
  messageMenu: { message: ChatMessage; anchorY: number };
  reactionPicker: ChatMessage;
  reactors: readonly { emoji: string; userId: string }[];
  pinScope: MessageRef;
  readers: ChatMessage;
  report: ChatMessage;
  gallery: MessageRef;
  photoEditor: PendingAttachment;
  attach: undefined;
  videoNote: undefined;
  contactPick: undefined;
  chatMenu: undefined;
  mute: undefined;
  streak: undefined;
  groupCallStart: undefined;
}

type OverlayName = keyof Subjects;

interface OverlayState {
  /** One at a time: opening another closes it. */
  shown?: OverlayName;
  /** A subject outlives the closing, so that its overlay does not fade out empty. */
  subjects: Partial<Subjects>;
  open<Name extends OverlayName>(name: Name, subject?: Subjects[Name]): void;
}

export type OverlayStore = StoreApi<OverlayState>;

/** These hide the messages altogether. */
const COVERING: ReadonlySet<OverlayName | undefined> = new Set([
  "gallery",
  "photoEditor",
  "contactPick",
  "videoNote",
]);

export function createOverlayStore(): OverlayStore {
  return create<OverlayState>()((set, get) => ({
    subjects: {},
    open: (name, subject) => set({ shown: name, subjects: { ...get().subjects, [name]: subject } }),
  }));
}

export function useOverlay<Name extends OverlayName>(overlays: OverlayStore, name: Name) {
  const visible = useStore(overlays, (state) => state.shown === name);
  const subject = useStore(overlays, (state) => state.subjects[name]);

  function close(): void {
    if (overlays.getState().shown === name) overlays.setState({ shown: undefined });
  }

  /** Returns a function that closes the overlay and then runs the action. */
  function closing<Args extends unknown[]>(action: (...args: Args) => unknown) {
    return (...args: Args): void => {
      close();
      action(...args);
    };
  }

  return { visible, subject, close, closing };
}

export function useListCovered(overlays: OverlayStore): boolean {
  return useStore(overlays, (state) => COVERING.has(state.shown));
}
