/** What the protocol remembers of the server's answers about conversations. */
export function createConversationNotes() {
  return {
    /** The server's list has just been merged, so the next connect need not fetch it. */
    skipNextMerge: false,
    /** By conversation: when the server was asked and last said that the user is no participant. */
    refusedAt: new Map<string, number>(),
    /** By group: when the user was added to it, the last time if there were several. */
    joinedAt: new Map<string, number>(),
    /** By conversation: how many updates have come. An answer that one has overtaken is out of date. */
    updateCounts: new Map<string, number>(),
  };
}
