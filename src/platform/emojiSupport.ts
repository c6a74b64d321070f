import { defineNativeModule } from "./internal/nativeModules";

/** Missing here: every emoji counts as one that can be drawn. */
export const EmojiSupport = defineNativeModule<{
  filterRenderable?(glyphs: string[]): Promise<string[]>;
}>("EmojiSupport", null);
