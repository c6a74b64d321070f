/** Names one device in lists, in maps and in the server's refusal of a stale device list. */
export function deviceAddress(userId: string, deviceId: string): string {
  return `${userId}:${deviceId}`;
}
