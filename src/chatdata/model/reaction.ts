/** What one user has put on one message. */
export interface ReactionRow {
  conversationId: string;
  targetSenderId: string;
  targetMsgId: string;
  reactorId: string;
  /** Empty when every reaction was withdrawn: the row stays, so that a late older one cannot return. */
  emoji: string[];
  reactedAt: number;
}

/** An own reaction that shows here, and may not have reached anybody else. */
export interface UnsentReaction {
  row: ReactionRow;
  /** This is the reaction that everybody else sees. */
  before: ReactionRow | null;
}
