/*
 * Draws a chat's stored preview as one text, with an icon where the plain preview has an emoji.
 * `splitPreviewGlyph` cuts the string into parts, and each part gets its own colour.
 */
import { t } from "../../foundation/i18n/translate";
import { fontWeight } from "../../foundation/theme";
import { type StyleProp, StyleSheet, Text, type TextStyle, View } from "../../foundation/trackedToolkit";
import {
  IconAudio,
  IconCall,
  IconCamera,
  type IconComponent,
  IconFile,
  IconMic,
  IconUser,
  IconVideo,
} from "../../uikit/UiKit";
import { type PreviewGlyph, splitPreviewGlyph } from "./previewParts";

const ICON_SIZE = 15;

/**
 * The `Record` type demands an icon for each glyph, so a glyph added to the preview parts does not
 * compile until it has one here.
 */
const ICONS: Record<PreviewGlyph, IconComponent> = {
  photo: IconCamera,
  video: IconVideo,
  file: IconFile,
  audio: IconAudio,
  voice: IconMic,
  videoNote: IconVideo,
  contact: IconUser,
  groupCall: IconCall,
};

interface ChatPreviewTextProps {
  preview: string;
  color: string;
  leadColor: string;
  labelColor: string;
  style?: StyleProp<TextStyle>;
  numberOfLines?: number;
}

/**
 * "Вы: 📷 Фото · море" becomes the lead "Вы: ", the camera icon, the label "Фото" and the text " ·
 * море".
 */
export function ChatPreviewText(props: ChatPreviewTextProps) {
  const { preview, color, leadColor, labelColor, style, numberOfLines = 2 } = props;
  const { lead, glyph, label, text } = splitPreviewGlyph(preview, t("chats.youPrefix"));
  // Without a glyph there is no icon, and the label, which is then empty, is skipped with it.
  const Icon = glyph && ICONS[glyph];
  return (
    <Text numberOfLines={numberOfLines} style={[style, { color }]}>
      {lead ? <Text style={[styles.lead, { color: leadColor }]}>{lead}</Text> : null}
      {Icon && (
        <>
          <View style={styles.icon}>
            <Icon size={ICON_SIZE} color={labelColor} />
          </View>{" "}
          <Text style={{ color: labelColor }}>{label}</Text>
        </>
      )}
      {text}
    </Text>
  );
}

const styles = StyleSheet.create({
  lead: { fontWeight: fontWeight.semibold },
  // A view in a line of text stands on the baseline, which is too high for an icon.
  icon: { top: 2 },
});
