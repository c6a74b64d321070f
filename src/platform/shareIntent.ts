import { defineNativeModule } from "./internal/nativeModules";

/** Missing here: other apps cannot share into a page. */
export const ShareIntent = defineNativeModule<{
  consumePendingShare(): Promise<{
    text?: string;
    items?: { uri: string; mime: string; size?: number; fileName?: string }[];
  } | null>;
  clearShared(): Promise<void>;
}>("ShareIntent", null);
