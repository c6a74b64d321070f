/** What the sender of a history tells the server about the uploaded archive. The server cannot open the key. */
export interface TransferEnvelope {
  size: number;
  iv: string;
  sha256: string;
  /** The archive's key, sealed to the receiving device. */
  wrappedKey: string;
}

export interface ReadyTransfer extends TransferEnvelope {
  downloadUrl: string;
}
