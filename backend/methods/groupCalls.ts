/*
 * Runs the calls of a group: starting, joining, ringing members, leaving, muting and ending. A
 * group has at most one entry in runningGroupCalls, so a request to create a call joins the one
 * that is already there. Handlers first find the call through the caller's access to it, then
 * check the role or seat they need, and only then change anything. Creating and joining both
 * answer through joinResult, which adds what the device needs to enter the room.
 */
import type { GroupCallJoinResult, GroupCallMethods, GroupCallRing } from "../../src/wire/phone";
import type { Caller } from "../backend";
import { membershipOf } from "../chats/conversations";
import { groupMembership, requireOpen } from "../chats/groups";
import { type Check, flag, id, list, object, oneOf, optional, record } from "../core/checks";
import { countNews } from "../core/flood";
import { refuse } from "../core/refusal";
import { callInGroup, isModerator, ownSeat, requireModerator, runningCall } from "../groupCalls/access";
import { membersToRing, ring, stopRinging } from "../groupCalls/invites";
import { beginCall, draftCall, dropParticipant, endCall, joinCall } from "../groupCalls/lifecycle";
import { describeCall, describeRunning } from "../groupCalls/views";
import { pushToDevice } from "../push/pushes";
import { putOut } from "../rooms/rooms";
import { roomFor } from "../rooms/roomToken";
import { addressOf, findDevice } from "../sessions/devices";
import type { Conversation } from "../state/conversation";
import type { GroupCall } from "../state/groupCall";
import { withPts } from "../updates/log";
import type { Service } from "./method";

const ofCall = object({ callId: id });

const ringOfSome = object({ type: oneOf("ringUsers"), userIds: list(id) });
/**
 * Looks at the type first, because only ringUsers carries ids. For the other two the result is
 * built anew from the type alone, so { type: "ringAll", userIds: [...] } comes out as { type:
 * "ringAll" }. An unknown type fails in oneOf.
 */
const ringChoice: Check<GroupCallRing> = (value) =>
  record(value).type === "ringUsers"
    ? ringOfSome(value)
    : { type: oneOf("ringAll", "ringNone")(record(value).type) };

/**
 * Only turns the choice into ids. With ringAll these include the caller's own, and ids from
 * ringUsers need not belong to the group; membersToRing gets the group along with them to settle
 * who is rung.
 */
function namedBy(choice: GroupCallRing, group: Conversation): Iterable<string> {
  if (choice.type === "ringUsers") return choice.userIds;
  return choice.type === "ringAll" ? group.members.keys() : [];
}

/**
 * Meant to be called once the caller has joined, since it describes the call as it stands. The
 * origin in the type is needed by roomFor.
 */
function joinResult(
  caller: Caller & { origin: string },
  call: GroupCall,
  isCreated = false,
): GroupCallJoinResult {
  const { backend, account } = caller;
  return {
    type: isCreated ? "phone.groupCallCreated" : "phone.groupCallJoined",
    call: describeRunning(call, account.id),
    ...roomFor(caller, call.id),
    isModerator: isModerator(backend, call, account.id),
    ...withPts(caller),
  };
}

export const groupCallMethods: Service<keyof GroupCallMethods> = {
  "phone.createGroupCall": {
    verb: "POST",
    input: object({ conversationId: id, randomId: id, video: flag, ring: ringChoice }),
    run(caller, input) {
      const { backend, account, device } = caller;
      const group = groupMembership(caller, input.conversationId).conversation;
      requireOpen(group);
      // Comes before the look for a running call, so a request for video does not join one either.
      if (input.video) refuse("GROUP_CALL_VIDEO_UNSUPPORTED");

      const running = backend.state.runningGroupCalls.get(group.id);
      if (running) {
        joinCall(backend, running, addressOf(device));
        // Tells a retry from a second request. If the creator sends randomId "r1" twice, both
        // answers say groupCallCreated; another member, or the creator with "r2", gets
        // groupCallJoined. Nobody is rung on this path.
        const isRepeated = running.creatorId === account.id && running.randomId === input.randomId;
        return joinResult(caller, running, isRepeated);
      }

      const call = draftCall(caller, group, input.randomId);
      const members = membersToRing(call, group, namedBy(input.ring, group));
      // The draft and the list of members are settled before the request is counted, so an error
      // there costs the caller nothing. A refusal here comes before beginCall, so no call begins
      // and nobody is rung.
      countNews(caller);
      beginCall(backend, call, group);
      ring(caller, call, group, members);
      return joinResult(caller, call, true);
    },
  },
  "phone.joinGroupCall": {
    verb: "POST",
    input: ofCall,
    run(caller, { callId }) {
      const { call } = runningCall(caller, callId);
      // The address names the device as well as the user, because a seat in the call belongs to
      // one device.
      joinCall(caller.backend, call, addressOf(caller.device));
      return joinResult(caller, call);
    },
  },
  "phone.pingGroupCall": {
    verb: "POST",
    input: ofCall,
    run(caller, { callId }) {
      // Relies on ownSeat returning the live seat, since the new time is written straight onto it.
      ownSeat(caller, runningCall(caller, callId).call).seenAt = caller.backend.now();
      return {};
    },
  },
  "phone.leaveGroupCall": {
    verb: "POST",
    input: ofCall,
    run(caller, { callId }) {
      const { backend, account, device } = caller;
      const { call } = callInGroup(caller, callId);
      // A device that was replaced must not take its successor out of the call.
      if (call.participants.get(account.id)?.deviceId === device.id) {
        putOut(backend, call.id, account.id);
        dropParticipant(backend, call, account.id);
      }
      // A device that does not hold the seat gets the same answer, with nothing changed.
      return withPts(caller);
    },
  },
  "phone.inviteToGroupCall": {
    verb: "POST",
    input: object({ callId: id, userIds: list(id) }),
    run(caller, { callId, userIds }) {
      const { call, group } = runningCall(caller, callId);
      // Being in the group is not enough to ring others; the caller has to be in the call.
      if (!call.participants.has(caller.account.id)) refuse("GROUP_CALL_NOT_JOINED");
      ring(caller, call, group, membersToRing(call, group, userIds));
      return withPts(caller);
    },
  },
  "phone.discardGroupCallInvite": {
    verb: "POST",
    input: ofCall,
    run(caller, { callId }) {
      // Stops the ringing for the caller's own account only. The call and the others who are being
      // rung are left alone.
      stopRinging(caller.backend, callInGroup(caller, callId).call, caller.account.id, "declined");
      return withPts(caller);
    },
  },
  "phone.discardGroupCall": {
    verb: "POST",
    input: ofCall,
    run(caller, { callId }) {
      const { call } = callInGroup(caller, callId);
      // Ending the call takes it from everyone, so it needs a moderator, while leaving needs no
      // such right.
      requireModerator(caller, call);
      endCall(caller.backend, call);
      return withPts(caller);
    },
  },
  "phone.muteGroupCallParticipant": {
    verb: "POST",
    input: object({ callId: id, userId: id }),
    run(caller, { callId, userId }) {
      const { call } = runningCall(caller, callId);
      requireModerator(caller, call);
      // The participant record tells which device the user is in the call with, and only that
      // device gets the push.
      const { deviceId } = call.participants.get(userId) ?? refuse("GROUP_CALL_NOT_JOINED");
      const device = findDevice(caller.backend, { userId, deviceId });
      // Muting is a message to the device; nothing in the call's own state changes here. If the
      // device is no longer found, the request still succeeds.
      if (device) pushToDevice(caller.backend, device, { type: "group_call_mute", callId });
      return {};
    },
  },
  "phone.getGroupCall": {
    verb: "GET",
    input: object({ conversationId: optional(id), callId: optional(id) }),
    run(caller, input) {
      const { backend, account } = caller;
      // With both ids given, callId wins and conversationId is ignored.
      if (input.callId) return describeCall(callInGroup(caller, input.callId).call, account.id);
      // Both ids are optional in the input, so this one is checked again by hand. A request with
      // neither fails here.
      const conversationId = membershipOf(caller, id(input.conversationId)).conversation.id;
      const call = backend.state.runningGroupCalls.get(conversationId);
      // No running call is an ordinary answer, not a refusal.
      return call ? describeRunning(call, account.id) : { type: "groupCallNone", conversationId };
    },
  },
};
