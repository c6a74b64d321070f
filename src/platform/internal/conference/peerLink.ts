/*
 * Sets up and keeps one WebRTC connection to another member. The newcomer's side creates both
 * lines and offers; the other side takes them from the offer, puts its tracks on them and answers.
 * Descriptions, candidates and changes of track run as steps in one queue, while mute flags are
 * sent and taken at once. Signals leave through the callback in the options and come in through
 * `receive`.
 */
import type { IceServer } from "../../../wire/rooms";
import { createSerialQueue } from "../../serialQueue";
import type { Signal } from "./signal";
import type { MediaKind } from "./state";
import { KitTrack } from "./tracks";

const KINDS = ["audio", "video"] as const;

export interface Outgoing {
  audio: MediaStreamTrack | undefined;
  video: MediaStreamTrack | undefined;
  audioMuted: boolean;
}

interface LinkOptions {
  /** The newcomer offers, so two offers never cross. */
  offers: boolean;
  iceServers: IceServer[];
  signal(data: Signal): void;
  onChange(): void;
}

/**
 * The connection to one other member. It has a line for sound and one for the picture from the start,
 * so a camera that comes on later is only put on its line, and nothing is negotiated again.
 */
export class PeerLink {
  readonly connection: RTCPeerConnection;
  readonly tracks: Partial<Record<MediaKind, KitTrack>> = {};
  /** As the other side reports it. */
  readonly muted: Record<MediaKind, boolean> = { audio: true, video: true };
  private outgoing: Outgoing | undefined;
  private readonly inTurn = createSerialQueue();

  constructor(private readonly options: LinkOptions) {
    const { offers, iceServers, signal, onChange } = options;
    const connection = new RTCPeerConnection({ iceServers, bundlePolicy: "max-bundle" });
    this.connection = connection;
    // The null that ends the gathering of candidates is not passed on.
    connection.onicecandidate = ({ candidate }) => candidate && signal({ candidate: candidate.toJSON() });
    connection.ontrack = ({ track }) => {
      const kind = track.kind === "audio" ? "audio" : "video";
      this.tracks[kind]?.stop();
      this.tracks[kind] = new KitTrack(track);
    };
    connection.onconnectionstatechange = () => {
      // Only the side that made the first offer restarts a failed path, so here too no two offers
      // cross.
      if (offers && connection.connectionState === "failed")
        this.step(() => this.offer({ iceRestart: true }));
      onChange();
    };
    if (!offers) return;
    for (const kind of KINDS) connection.addTransceiver(kind);
    this.step(() => this.offer());
  }

  get isUp(): boolean {
    return this.connection.connectionState === "connected";
  }

  get isBroken(): boolean {
    return ["disconnected", "failed", "closed"].includes(this.connection.connectionState);
  }

  send(outgoing: Outgoing): void {
    const before = this.outgoing;
    // On the first call `before` is undefined. With no tracks yet `isSame` is true, but the flags
    // still go out, because undefined differs from either value of `audioMuted`.
    const isSame = KINDS.every((kind) => before?.[kind] === outgoing[kind]);
    if (isSame && before?.audioMuted === outgoing.audioMuted) return;
    this.outgoing = outgoing;
    this.options.signal({ audioMuted: outgoing.audioMuted, videoMuted: !outgoing.video });
    if (!isSame) this.step(() => this.attachTracks());
  }

  receive({ sdp, candidate, audioMuted, videoMuted }: Signal): void {
    this.muted.audio = audioMuted ?? this.muted.audio;
    this.muted.video = videoMuted ?? this.muted.video;
    if (sdp) this.step(() => this.takeDescription(sdp));
    if (candidate) this.step(() => this.takeCandidate(candidate));
  }

  close(): void {
    this.connection.close();
    for (const kind of KINDS) this.tracks[kind]?.stop();
  }

  /** A step that fails, as on a broken description, costs this connection and no other. */
  private step(work: () => Promise<void>): void {
    const isClosed = () => this.connection.signalingState === "closed";
    // Closed is checked when the turn comes, not when the step is queued, so steps left over after
    // `close` do nothing.
    this.inTurn(async () => (isClosed() ? undefined : work())).catch((error) => {
      if (isClosed()) return;
      console.warn("[conference] a connection is given up:", error);
      // Closing from this side fires no connectionstatechange, so `onChange` has to be called by
      // hand afterwards.
      this.close();
      this.options.onChange();
    });
  }

  private async offer(options?: RTCOfferOptions): Promise<void> {
    await this.describe(await this.connection.createOffer(options));
  }

  private async takeDescription(sdp: RTCSessionDescriptionInit): Promise<void> {
    await this.connection.setRemoteDescription(sdp);
    if (sdp.type !== "offer") return;
    // Lines that come from an offer start as receive-only. Without this the answer would settle on
    // that, and a later track could not be sent without a new negotiation.
    for (const line of this.connection.getTransceivers()) line.direction = "sendrecv";
    await this.attachTracks();
    await this.describe(await this.connection.createAnswer());
  }

  /** Sent before it is applied, so that it arrives ahead of the candidates that applying it brings. */
  private async describe(sdp: RTCSessionDescriptionInit): Promise<void> {
    this.options.signal({ sdp: { type: sdp.type, sdp: sdp.sdp } });
    await this.connection.setLocalDescription(sdp);
  }

  private async takeCandidate(candidate: RTCIceCandidateInit): Promise<void> {
    // A failure caught here stays with the one candidate; let through, it would make `step` close
    // the connection.
    try {
      await this.connection.addIceCandidate(candidate);
    } catch (error) {
      console.warn("[conference] a candidate is ignored:", error);
    }
  }

  private async attachTracks(): Promise<void> {
    for (const kind of KINDS) {
      // Found by the receiver's track, which is there even while the sender has none. Before the
      // offer has arrived there is no line to find, and `takeDescription` calls this again.
      const line = this.connection.getTransceivers().find(({ receiver }) => receiver.track.kind === kind);
      const track = this.outgoing?.[kind] ?? null;
      if (line && line.sender.track !== track) await line.sender.replaceTrack(track);
    }
  }
}
