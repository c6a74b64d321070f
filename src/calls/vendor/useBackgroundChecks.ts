/*
 * Keeps the battery exemption and the push test's status up to date for a screen. Both are read on
 * mount and at each return to the foreground, and a waiting test is also polled, because its
 * result arrives outside this hook.
 */
import { useEffect, useState } from "react";
import { bestEffort } from "../../foundation/async/bestEffort";
import { onForeground } from "../../foundation/onForeground";
import { type PushTestStatus, readPushTestStatus, startPushTest } from "../../notifications/push/pushTest";
import { setRepeating } from "../../platform/clock";
import { isIgnoringBatteryOptimizations } from "./vendorSetup";

const POLL_MS = 5000;

/** The battery exemption and the push test. Both change while the app is away, so they are read at every return. */
export function useBackgroundChecks() {
  // Counts as not exempt until the first read has answered.
  const [isExempt, setIsExempt] = useState(false);
  const [testStatus, setTestStatus] = useState<PushTestStatus>({ kind: "idle" });
  const [isStarting, setIsStarting] = useState(false);

  useEffect(() => {
    function read() {
      bestEffort(isIgnoringBatteryOptimizations().then(setIsExempt), "[vendor] статус батареи не прочитан:");
      void readPushTestStatus().then(setTestStatus);
    }
    read();
    return onForeground(read);
  }, []);

  useEffect(() => {
    // Depends on the kind alone, so a poll that finds the test still waiting keeps the same timer.
    // When the kind changes, React runs the returned function as cleanup.
    if (testStatus.kind === "waiting")
      return setRepeating(() => void readPushTestStatus().then(setTestStatus), POLL_MS);
  }, [testStatus.kind]);

  async function runPushTest() {
    setIsStarting(true);
    try {
      // A started test that is "waiting" sets the polling effect going. A failed start returns to
      // "idle" instead.
      setTestStatus(await startPushTest());
    } catch (error) {
      console.warn("[pushTest] проверка не началась:", error);
      setTestStatus({ kind: "idle" });
    } finally {
      setIsStarting(false);
    }
  }

  return { isExempt, testStatus, isStarting, runPushTest };
}
