import { type ReactNode, useEffect, useState } from "react";
import { bestEffort } from "../../foundation/async/bestEffort";
import { StageBump } from "../../uikit/UiKit";
import { noteStageSeen } from "./stageSeen";

interface StreakStageBumpProps {
  conversationId: string;
  stage: number;
  /** With a scale of 1 the stage is recorded, but nothing plays. */
  scale?: number;
  enabled: boolean;
  children: ReactNode;
}

/** Makes its children pop once, when the streak reaches a stage that the user has not seen. */
export function StreakStageBump({ conversationId, stage, scale, enabled, children }: StreakStageBumpProps) {
  const isNew = useStreakStageSeen(conversationId, stage, enabled);
  return (
    <StageBump play={isNew && scale !== 1} scale={scale}>
      {children}
    </StageBump>
  );
}

export function useStreakStageSeen(conversationId: string, stage: number, enabled: boolean): boolean {
  const [isNew, setNew] = useState(false);
  useEffect(() => {
    setNew(false);
    if (!enabled) return;
    let isCurrent = true;
    bestEffort(noteStageSeen(conversationId, stage).then((reached) => isCurrent && reached && setNew(true)));
    return () => {
      isCurrent = false;
    };
  }, [conversationId, stage, enabled]);
  return isNew;
}
