import type { ComponentType } from "react";
import { StyleSheet } from "../../foundation/trackedToolkit";
import { initialWindowMetrics, SafeAreaProvider } from "../../platform/safeArea";
import type { ActiveCallRef } from "../startup/ports/calls";

export interface CallScreens {
  ActiveCall: ComponentType;
  GroupActiveCall: ComponentType<{ call: ActiveCallRef }>;
}

/** A call covers the navigator instead of being one of its routes, so that nothing can navigate it away. */
export function ActiveCallLayer({ call, screens }: { call: ActiveCallRef; screens: CallScreens }) {
  const { ActiveCall, GroupActiveCall } = screens;
  return (
    <SafeAreaProvider initialMetrics={initialWindowMetrics} style={StyleSheet.absoluteFill}>
      {call.type === "groupCall" ? (
        <GroupActiveCall key={call.id} call={call} />
      ) : (
        <ActiveCall key={call.id} />
      )}
    </SafeAreaProvider>
  );
}
