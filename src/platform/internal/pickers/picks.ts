export interface PickedAsset {
  uri?: string;
  type?: string;
  fileName?: string;
  fileSize?: number;
  width?: number;
  height?: number;
  /** Seconds. */
  duration?: number;
}

export interface PickResult {
  didCancel?: boolean;
  errorCode?: string;
  errorMessage?: string;
  assets?: PickedAsset[];
}

export interface PickedDocument {
  /** Only `keepLocalCopy` can read it. */
  uri: string;
  name: string | null;
  type: string | null;
  size: number | null;
}

/** What a test has prepared for the next calls of each picker. In Node a picker without any is cancelled. */
export const preparedPicks = {
  media: [] as PickResult[],
  photo: [] as PickResult[],
  video: [] as PickResult[],
  document: [] as (PickedDocument | "cancel" | Error)[],
};
