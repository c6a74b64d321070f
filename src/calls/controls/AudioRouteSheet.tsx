/*
 * Slides a list of audio outputs up over a dimmed backdrop and hands the id of the pressed one to
 * the caller. One progress value drives both the opacity of the backdrop and the offset of the
 * sheet. The caller owns `visible`: a press on the backdrop only asks for closing through
 * `onClose`, and the sheet leaves once the caller turns the flag off.
 */
import { t } from "../../foundation/i18n/translate";
import { fontSize, fontWeight, makeStyles, motion, radius, spacing, useTheme } from "../../foundation/theme";
import { Animated, Pressable, ScrollView, StyleSheet, Text, View } from "../../foundation/trackedToolkit";
import { useSafeAreaInsets } from "../../platform/safeArea";
import { PAGE_COLUMN } from "../../uikit/frames/pageColumn";
import { between } from "../../uikit/motion/animate";
import { useOnOffTransition } from "../../uikit/motion/useOnOffTransition";
import { IconCheck, ListRow } from "../../uikit/UiKit";
import type { CallAudioDevice } from "../conference/snapshot";
import { AUDIO_ROUTE_LABEL, audioRouteIcon } from "./audioRoutes";
import { useOverlayBackKey } from "./useOverlayBackKey";

interface AudioRouteSheetProps {
  visible: boolean;
  /**
   * Ids serve as row keys and as the answer to `onSelect`, so they must differ within the list.
   */
  devices: readonly CallAudioDevice[];
  /** A choice does not close the sheet by itself. */
  onSelect(id: string): void;
  onClose(): void;
}

/**
 * Both the way the sheet travels and its `maxHeight`. The two belong together: at progress 0 the
 * sheet is lowered by 400, and a taller one would still show its top edge there.
 */
const HIDDEN_OFFSET = 400;

export function AudioRouteSheet({ visible, devices, onSelect, onClose }: AudioRouteSheetProps) {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const { progress, present } = useOnOffTransition(visible, motion.enter, motion.exit);
  useOverlayBackKey(visible, onClose);

  // `present` outlasts `visible`, so that the exit can play. Hooks must stay above this return, or
  // their number would change between renders.
  if (!present) return null;
  const slide = { transform: [{ translateY: between(progress, HIDDEN_OFFSET, 0) }] };
  // During the exit the window is still drawn but takes no touches, so a late press can neither
  // choose a route nor close a second time.
  return (
    <View style={[StyleSheet.absoluteFill, styles.window, !visible && styles.closing]}>
      <Animated.View style={[StyleSheet.absoluteFill, { opacity: progress }]}>
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={t("common.close")}
          onPress={() => onClose()}
          style={styles.backdrop}
        />
      </Animated.View>
      <Animated.View
        role="dialog"
        accessibilityLabel={t("call.soundTitle")}
        style={[styles.sheet, slide, { paddingBottom: bottom + spacing.md }]}
      >
        <Text style={styles.title}>{t("call.soundTitle")}</Text>
        {devices.length === 0 && <Text style={styles.empty}>{t("call.noAudioDevices")}</Text>}
        <ScrollView>
          {devices.map((device) => (
            <DeviceRow key={device.id} device={device} onPress={() => onSelect(device.id)} />
          ))}
        </ScrollView>
      </Animated.View>
    </View>
  );
}

/**
 * An empty name falls back to the label of the route as well, which `??` would not do.
 */
function DeviceRow({ device, onPress }: { device: CallAudioDevice; onPress(): void }) {
  const { colors } = useTheme();
  const { route, name, selected } = device;
  return (
    <ListRow
      variant="flat"
      title={name || AUDIO_ROUTE_LABEL[route]}
      titleColor={selected ? colors.brand : colors.ink}
      left={audioRouteIcon(route, selected ? colors.brand : colors.muted)}
      right={selected ? <IconCheck color={colors.brand} size={20} /> : undefined}
      selected={selected}
      onPress={onPress}
    />
  );
}

/**
 * `flex-end` rests the sheet on the lower edge, and the hidden overflow cuts off the part that is
 * slid below it.
 */
const useStyles = makeStyles(({ colors }) => ({
  window: { justifyContent: "flex-end", overflow: "hidden" },
  closing: { pointerEvents: "none" },
  backdrop: { flex: 1, backgroundColor: colors.overlay },
  sheet: {
    ...PAGE_COLUMN,
    maxHeight: HIDDEN_OFFSET,
    borderTopLeftRadius: radius.lg,
    borderTopRightRadius: radius.lg,
    backgroundColor: colors.surface,
  },
  title: {
    padding: spacing.lg,
    paddingBottom: spacing.sm,
    color: colors.ink,
    fontSize: fontSize.lg,
    fontWeight: fontWeight.semibold,
  },
  empty: { padding: spacing.lg, color: colors.muted, fontSize: fontSize.md },
}));
