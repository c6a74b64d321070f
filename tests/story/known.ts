/** The cases that do not come right yet, each with what is wrong. */
export const KNOWN: Record<string, string> = {
  "server e2ee.claimKeys, refused": "a live location that could not be announced leaves a failed bubble",
  "server e2ee.claimKeys, unanswered": "a live location that could not be announced leaves a failed bubble",
  "credentials write com.dozezer.refresh": "a tablet that could not keep its session shows another code",
  "keyValues remove e2ee.*.session": "the notice of a contact's new keys is lost",
  "database INSERT outgoing_media": "a photo that never entered the queue cannot be sent again",
  "database UPDATE messages":
    "a message whose outcome could not be stored is on its way until the next start",
};
