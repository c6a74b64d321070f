import type { DeviceAddress } from "../../../wire/records";
import type { Period } from "../period";

/** Key traffic for one device: no franking and no row. Completes with false when that device is unknown. */
export async function sendToDevice(
  period: Period,
  conversationId: string,
  { userId, deviceId }: DeviceAddress,
  plaintext: string,
  inNewSession = false,
): Promise<boolean> {
  period.requireRunning();
  const ciphertext = await period.e2ee.encryptForDevice(userId, deviceId, plaintext, inNewSession);
  if (!ciphertext) return false;
  await period.hub.sendRoomKeys(conversationId, [ciphertext]);
  return true;
}

export async function sendAddressedKeyEnvelope(
  period: Period,
  conversationId: string,
  userId: string,
  deviceId: string,
  plaintext: string,
): Promise<void> {
  const sent = await sendToDevice(period, conversationId, { userId, deviceId }, plaintext);
  if (!sent) throw new Error(`устройство ${deviceId} пользователя ${userId} не найдено`);
}

/** The request must be readable even where the last session with the device is one that it has dropped. */
export async function sendHealRequest(
  period: Period,
  conversationId: string,
  device: DeviceAddress,
  plaintext: string,
): Promise<void> {
  const sent = await sendToDevice(period, conversationId, device, plaintext, true);
  if (!sent) throw new Error(`устройства ${device.userId}:${device.deviceId} нет в списке`);
}
