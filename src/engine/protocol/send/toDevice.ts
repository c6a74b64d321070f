import type { DeviceAddress } from "../../../wire/records";
import { type ProtocolContext, type Route, requireHub, routeTo } from "../context";

/** Key traffic for one device: no franking and no row. Completes with false when that device is unknown. */
export async function sendToDevice(
  context: ProtocolContext,
  { conversationId, epoch }: Route,
  { userId, deviceId }: DeviceAddress,
  plaintext: string,
): Promise<boolean> {
  requireHub(context, epoch);
  const ciphertext = await context.e2ee.encryptForDevice(userId, deviceId, plaintext);
  if (!ciphertext) return false;
  await requireHub(context, epoch).sendRoomKeys(conversationId, [ciphertext]);
  return true;
}

export async function sendAddressedKeyEnvelope(
  context: ProtocolContext,
  conversationId: string,
  userId: string,
  deviceId: string,
  plaintext: string,
): Promise<void> {
  const sent = await sendToDevice(context, routeTo(context, conversationId), { userId, deviceId }, plaintext);
  if (!sent) throw new Error(`устройство ${deviceId} пользователя ${userId} не найдено`);
}

export async function sendHealRequest(
  context: ProtocolContext,
  route: Route,
  device: DeviceAddress,
  plaintext: string,
): Promise<void> {
  const sent = await sendToDevice(context, route, device, plaintext);
  if (!sent) throw new Error(`устройства ${device.userId}:${device.deviceId} нет в списке`);
}
