/*
 * Draws the list of formatting actions, one row each with a sample glyph and a label, and hands
 * the tapped action to `onPick`. It changes no text and does not close itself; both are left to
 * the owner. The glyph is hidden from screen readers, as the label already says the same.
 */
import { fontSize, makeStyles, spacing, useTheme } from "../../../foundation/theme";
import { ScrollView, Text, View } from "../../../foundation/trackedToolkit";
import { inlineStyles } from "../../../rendering/richText/inlineStyle";
import { IconLink } from "../../../uikit/UiKit";
import { Shelf, ShelfRow } from "../shelves/Shelf";
import { FORMAT_ACTIONS, type FormatAction, formatLabel } from "./formatActions";

/**
 * No entry for "link", which is drawn as an icon.
 */
const LETTERS = { bold: "B", italic: "I", strike: "S", underline: "U" } as const;

export function FormatMenu({ onPick }: { onPick(action: FormatAction): void }) {
  const styles = useStyles();
  return (
    <Shelf>
      <ScrollView keyboardShouldPersistTaps="always">
        {FORMAT_ACTIONS.map((action) => (
          <ShelfRow key={action.id} onPress={() => onPick(action)}>
            <View aria-hidden style={styles.glyph}>
              <FormatGlyph id={action.id} />
            </View>
            <Text style={styles.text}>{formatLabel(action)}</Text>
          </ShelfRow>
        ))}
      </ScrollView>
    </Shelf>
  );
}

function FormatGlyph({ id }: Pick<FormatAction, "id">) {
  const { colors } = useTheme();
  const styles = useStyles();
  // This return also narrows `id` to the inline styles, the only keys that `LETTERS` has.
  if (id === "link") return <IconLink color={colors.brand} size={20} />;
  return <Text style={[styles.text, inlineStyles[id]]}>{LETTERS[id]}</Text>;
}

/**
 * The fixed glyph width keeps the labels in one column, however wide each letter is.
 */
const useStyles = makeStyles(({ colors }) => ({
  glyph: { width: spacing.xl, alignItems: "center" },
  text: { color: colors.ink, fontSize: fontSize.md },
}));
