export interface ScannerWords {
  prompt: string;
  cancel: string;
}

/** What a test has prepared for the next scans. Undefined is a user who closes the scanner. */
export const scriptedScans: (string | undefined)[] = [];
