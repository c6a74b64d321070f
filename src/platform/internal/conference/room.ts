/*
 * Keeps a peer connection to every other member in step with the frames of the room's socket. A
 * frame adds, drops or feeds links, and the change event after it lets the owner read `describe`
 * and hand the outgoing media to `send`, which then also reaches links made by that frame.
 * Statistics flow the other way: the connections that are up, completed with the own voice, go to
 * the speaker watcher, whose choice ends up in the described state. `leave` closes the socket,
 * ends the watching and drops the links.
 */
import type { IceServer, RoomMember, RoomServerFrame } from "../../../wire/rooms";
import { now } from "../../clock";
import { type Voice, watchDominantSpeaker } from "./dominantSpeaker";
import { OwnVoice } from "./ownVoice";
import { type Outgoing, PeerLink } from "./peerLink";
import { keepRoomSocket, type RoomSocket } from "./roomSocket";
import { parseSignal } from "./signal";
import type { ConferenceState, StatsSource } from "./state";

/** Who is in the room, with a connection to each of them: a mesh. */
export class Room {
  ownId = "local";
  /**
   * Has the same keys as `members`: both are filled in `meet` and emptied in `drop`.
   */
  readonly links = new Map<string, PeerLink>();
  private readonly members = new Map<string, RoomMember>();
  private iceServers: IceServer[] = [];
  private server: NonNullable<ConferenceState["features/base/connection"]> = {};
  /**
   * Stays 0 until the first joined frame, by which `connectionState` tells waiting to enter from
   * being alone.
   */
  private joinedAt = 0;
  private refusal: string | undefined;
  private dominantSpeaker: string | undefined;
  private readonly ownVoice = new OwnVoice();
  private readonly socket: RoomSocket;
  private readonly stopListening: () => void;

  constructor(
    address: string,
    private readonly events: { onChange(): void; onOver(): void },
  ) {
    const noteServer = (server: Room["server"]) => {
      this.server = server;
      events.onChange();
    };
    this.socket = keepRoomSocket(address, {
      onOpen: () => noteServer({ timeEstablished: now() }),
      onLost: () => noteServer({ error: "connection.lost" }),
      onFrame: (frame) => {
        // Taken first, so that the owner's reaction already sees the new links.
        this.take(frame);
        events.onChange();
      },
      onRefused: () => {
        this.refusal = "conference.refused";
        events.onOver();
      },
    });
    this.stopListening = watchDominantSpeaker(
      () => this.voices(),
      (id) => {
        if (id === this.dominantSpeaker) return;
        this.dominantSpeaker = id;
        events.onChange();
      },
    );
  }

  send(outgoing: Outgoing): void {
    this.ownVoice.follow(outgoing.audio);
    for (const link of this.links.values()) link.send(outgoing);
  }

  endForAll(): void {
    this.socket.send({ type: "end" });
  }

  leave(): void {
    this.socket.close();
    this.stopListening();
    this.ownVoice.follow(undefined);
    this.dropAll();
  }

  describe(): ConferenceState {
    const { ownId, members, dominantSpeaker } = this;
    return {
      "features/base/connection": this.server,
      "features/base/conference": {
        conferenceTimestamp: this.joinedAt,
        error: this.refusal,
        conference: { getActivePeerConnection: () => this.activeConnection() },
      },
      "features/base/participants": { local: { id: ownId }, remote: members, dominantSpeaker },
      "features/testing": { connectionState: this.connectionState() },
    };
  }

  private take(frame: RoomServerFrame): void {
    switch (frame.type) {
      case "joined":
        // After a lost socket the others have dropped their ends of the old connections.
        this.dropAll();
        this.ownId = frame.id;
        this.iceServers = frame.iceServers;
        // Joining again after a lost socket keeps the first time.
        this.joinedAt ||= now();
        // The newcomer offers to everybody already there; they learn of it by peerJoined and wait
        // for that offer.
        for (const peer of frame.peers) this.meet(peer, true);
        break;
      case "peerJoined":
        this.meet(frame.peer, false);
        break;
      case "peerLeft":
        this.drop(frame.id);
        break;
      case "signal":
        this.links.get(frame.from)?.receive(parseSignal(frame.data));
        break;
      case "ended":
        this.events.onOver();
    }
  }

  private meet(peer: RoomMember, offers: boolean): void {
    this.members.set(peer.id, peer);
    const link = new PeerLink({
      offers,
      iceServers: this.iceServers,
      signal: (data) => this.socket.send({ type: "signal", to: peer.id, data }),
      onChange: this.events.onChange,
    });
    this.links.set(peer.id, link);
  }

  private drop(id: string): void {
    this.links.get(id)?.close();
    this.links.delete(id);
    this.members.delete(id);
  }

  private dropAll(): void {
    for (const id of [...this.members.keys()]) this.drop(id);
  }

  private voices(): Voice[] {
    const heard = [...this.links]
      .filter(([, link]) => link.isUp)
      .map(([id, { connection }]): Voice => ({ id, connection, statsType: "inbound-rtp" }));
    // Without a connection that is up there is no source for the own level either, so the list is
    // empty.
    const [first] = heard;
    if (!first) return [];
    // Every connection measures the own microphone.
    const connection = this.ownVoice.completing(first.connection);
    return [...heard, { id: this.ownId, connection, statsType: "media-source" }];
  }

  private activeConnection(): { peerconnection: StatsSource } | null {
    const [first] = this.links.values();
    // The dominant speaker can be this member, who has no link, or one who has left since. Then
    // the first link stands in, and with no link at all the result is null.
    const link = this.links.get(this.dominantSpeaker ?? "") ?? first;
    return link ? { peerconnection: this.ownVoice.completing(link.connection) } : null;
  }

  private connectionState(): string | undefined {
    const links = [...this.links.values()];
    // One link that is up outweighs broken ones: with one connected and one failed the state is
    // established. If all links are still connecting, the result is undefined.
    if (links.some((link) => link.isUp)) return "conference.connectionEstablished";
    if (links.some((link) => link.isBroken)) return "conference.connectionInterrupted";
    // Alone in the room there is no path for media that could be late.
    return this.joinedAt && links.length === 0 ? "conference.connectionEstablished" : undefined;
  }
}
