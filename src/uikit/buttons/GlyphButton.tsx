import { Pressable } from "../../foundation/trackedToolkit";
import type { IconComponent, IconProps } from "../icons/icon";

interface GlyphButtonProps extends IconProps {
  Icon: IconComponent;
  label: string;
  hitSlop?: number;
  disabled?: boolean;
  onPress(): unknown;
}

/** A bare icon that can be pressed, such as the one at the end of a field. */
export function GlyphButton({ Icon, color, size, label, hitSlop = 12, disabled, onPress }: GlyphButtonProps) {
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      hitSlop={hitSlop}
      disabled={disabled}
      onPress={onPress}
    >
      <Icon color={color} size={size} />
    </Pressable>
  );
}
