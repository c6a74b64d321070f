/*
 * Maps each kind of bubble to its component and to the few layout facts that a row needs around
 * it. bubbleKindOf yields such a kind, so an album or a veil is looked up in the same way as a
 * plain content kind. The components share KindBubbleProps, so one lookup is enough to render any
 * of them without a switch. Because the table is a Record over BubbleKind, a new member of that
 * union does not compile until it has an entry here.
 */
import type { ComponentType } from "react";
import { LiveLocationBubble } from "../../location/live/LiveLocationBubble";
import { LocationBubble } from "../../location/map/LocationBubble";
import { ContactBubble } from "../contact/ContactBubble";
import { AudioBubble } from "../media/AudioBubble";
import { MediaCollageBubble } from "../media/album/MediaCollageBubble";
import { FileBubble } from "../media/FileBubble";
import { PhotoBubble } from "../media/PhotoBubble";
import { VideoBubble } from "../media/VideoBubble";
import { VideoNoteBubble } from "../media/VideoNoteBubble";
import { StickerBubble } from "../stickers/StickerBubble";
import type { BubbleKind } from "./bubbleKind";
import type { KindBubbleProps } from "./bubbleProps";
import { GroupCallBubble } from "./GroupCallBubble";
import { JumboEmoji } from "./JumboEmoji";
import { ReportVeilBubble } from "./ReportVeilBubble";
import { TextBubble } from "./TextBubble";
import { Tombstone } from "./Tombstone";

/**
 * The header value has to agree with the component. TextBubble draws the header prop itself, so
 * text says "inside"; Tombstone ignores that prop and says "none". If text said "above" and still
 * got the prop, its header could appear twice.
 */
export interface KindBubble {
  Bubble: ComponentType<KindBubbleProps>;
  /** Where the sender's name, the forward label and the reply quote go. */
  header: "inside" | "above" | "nameAbove" | "none";
  /** "capped" takes at most 80 % of the row; "own" knows its width by itself. */
  width: "capped" | "own";
  /** Drawn on a neutral card, whoever sent it. */
  neutral?: true;
}

/** The one place that says which component draws which kind of message. */
export const KIND_BUBBLES: Record<BubbleKind, KindBubble> = {
  text: { Bubble: TextBubble, header: "inside", width: "capped" },
  emoji: { Bubble: JumboEmoji, header: "above", width: "capped" },
  tombstone: { Bubble: Tombstone, header: "none", width: "capped" },
  veil: { Bubble: ReportVeilBubble, header: "nameAbove", width: "capped" },
  album: { Bubble: MediaCollageBubble, header: "nameAbove", width: "capped" },
  photo: { Bubble: PhotoBubble, header: "above", width: "capped" },
  video: { Bubble: VideoBubble, header: "above", width: "capped" },
  file: { Bubble: FileBubble, header: "above", width: "capped" },
  audio: { Bubble: AudioBubble, header: "above", width: "capped" },
  voice: { Bubble: AudioBubble, header: "above", width: "capped" },
  contact: { Bubble: ContactBubble, header: "above", width: "capped" },
  videoNote: { Bubble: VideoNoteBubble, header: "above", width: "own" },
  sticker: { Bubble: StickerBubble, header: "above", width: "own" },
  location: { Bubble: LocationBubble, header: "above", width: "own", neutral: true },
  live_location: { Bubble: LiveLocationBubble, header: "above", width: "own", neutral: true },
  group_call: { Bubble: GroupCallBubble, header: "above", width: "own", neutral: true },
};
