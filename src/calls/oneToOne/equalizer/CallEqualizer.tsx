import { themed } from "../../../foundation/theme";
import type { EqualizerProps } from "./bars";
import { CallSegmentEqualizer } from "./CallSegmentEqualizer";
import { RoundEqualizer } from "./RoundEqualizer";

/** Segments that stand still would show nothing, while the round drawing keeps its ring. */
function ConsoleEqualizer(props: EqualizerProps) {
  return props.mode === "static" ? <RoundEqualizer {...props} /> : <CallSegmentEqualizer {...props} />;
}

export const CallEqualizer = themed({ zuna: RoundEqualizer, console: ConsoleEqualizer }, "CallEqualizer");
